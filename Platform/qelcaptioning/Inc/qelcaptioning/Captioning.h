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

using BinaryData =
    std::vector<Ulvo::UInt8>; // the captions of one frame: groups of three bytes, its kind and two of data

struct FileData { // what a caption file holds
    UTF16String mFileFormat;
    UTF16String mUUID;
    UTF16String mProgram;
    UTF16String mCreationDate;
    UTF16String mCreationTime;
    std::vector<std::pair<TickTime, BinaryData>> mPackets; // ancillary data packets in the order of the file
};

struct Data { // a value; copies are independent
    std::map<TickTime, BinaryData> m608;
    std::map<TickTime, BinaryData> m708;
    UTF16String SerializeOutToString() const;
    void SerializeInFromString(const UTF16String& inText);
    bool operator==(const Data&) const = default;
};

struct DecodeStream {
    bool mIs708 = false;
    Ulvo::SInt32 mNumber = 1; // CEA-608: caption channel 1 to 4; CEA-708: service 1 to 63
};
struct CaptioningModel { // the codes from which a display decodes one stream
    TickTime mStart;
    TickTime mEnd;
    DecodeStream mStream;
    std::map<TickTime, BinaryData> mData;
};
using CaptioningModelRef = Ulvo::ObjectPtr<CaptioningModel>;

bool ImportCaptionFile(const UTF16String& inPath, FileData& outFileData);
void ConvertFileDataToCaptionData(const FileData& inFileData, Data& outData);
void GetModelFromData(const Data& inData, const TickTime& inStart, const TickTime& inEnd, const DecodeStream& inStream,
                      CaptioningModelRef& outModel);
bool GetNext608Data(const Data& inData, TickTime& ioTime, BinaryData& outData);
bool GetPrevious608Data(const Data& inData, TickTime& ioTime, BinaryData& outData);
bool GetNext708Data(const Data& inData, TickTime& ioTime, BinaryData& outData);
bool GetPrevious708Data(const Data& inData, TickTime& ioTime, BinaryData& outData);
}
