#pragma once
#include <UlvoFoundation/Types.h>
#include <UlvoFoundation/Unknown.h>
#include <map>
#include <qelcore/String.h>
#include <qelmediatypes/TickTime.h>
#include <utility>
#include <vector>

namespace qelcaptioning {
using qelcore::UTF16String;
using qelmediatypes::TickTime;

/// Bytes. The captions of one frame are groups of three: 0xFC plus a kind, and two bytes of data with their parity
/// bits. The kinds are 0 and 1 for the two fields of CEA-608, 2 for CEA-708 data, and 3 for the start of a CEA-708
/// packet.
using BinaryData = std::vector<Ulvo::UInt8>;

/// What a caption file holds.
struct FileData {
    UTF16String mFileFormat;
    UTF16String mUUID;
    UTF16String mProgram;
    UTF16String mCreationDate;
    UTF16String mCreationTime;

    /// The ancillary data packets, in the order of the file.
    std::vector<std::pair<TickTime, BinaryData>> mPackets;
};

/// Captions by time, for each of the two standards. Frames that say nothing have no entry.
struct Data {
    std::map<TickTime, BinaryData> m608;
    std::map<TickTime, BinaryData> m708;

    /// The form in which projects hold captions, such as "1 6:0=fc9420fc9420 7:8475667200=ff0221".
    UTF16String SerializeOutToString() const;

    /// Replaces the value. An empty text gives no captions; a damaged one throws qelcore::Exception and changes
    /// nothing.
    void SerializeInFromString(const UTF16String& inText);

    bool operator==(const Data&) const = default;
};

/// One of the streams of captions that a viewer can choose from.
struct DecodeStream {
    bool mIs708 = false;
    Ulvo::SInt32 mNumber = 1; // CEA-608: caption channel 1 to 4; CEA-708: service 1 to 63
};

/// The codes from which a display decodes one stream.
struct CaptioningModel {
    TickTime mStart;
    TickTime mEnd;
    DecodeStream mStream;
    std::map<TickTime, BinaryData> mData;
};
using CaptioningModelRef = Ulvo::ObjectPtr<CaptioningModel>;

/// Reads an MCC file, whole or not at all. Answers false, and leaves outFileData alone, for a file that can't be read,
/// is larger than 256 MiB, or has a line that does not fit.
bool ImportCaptionFile(const UTF16String& inPath, FileData& outFileData);

/// Replaces outData by the captions in the packets. Packets of other kinds give nothing, and checksums are not tested.
void ConvertFileDataToCaptionData(const FileData& inFileData, Data& outData);

/// Makes a model of the entries from inStart up to, not including, inEnd. For CEA-608 it holds only the field that
/// carries the channel.
void GetModelFromData(const Data& inData, const TickTime& inStart, const TickTime& inEnd, const DecodeStream& inStream,
                      CaptioningModelRef& outModel);

/// Step to the nearest entry after or before ioTime; begin with kTime_Min or kTime_Max. Without such an entry they
/// answer false and change nothing.
bool GetNext608Data(const Data& inData, TickTime& ioTime, BinaryData& outData);
bool GetPrevious608Data(const Data& inData, TickTime& ioTime, BinaryData& outData);
bool GetNext708Data(const Data& inData, TickTime& ioTime, BinaryData& outData);
bool GetPrevious708Data(const Data& inData, TickTime& ioTime, BinaryData& outData);
}
