#pragma once
#include <CV/Core/Types.h>
#include <qelcaptioning/Captioning.h>

namespace CV {

/// Closed captions as CEA-608 and CEA-708 codes, with the texts that describe the file they came from. Any thread may
/// use it. Its changes are not undone and send no message.
class ICaptioning : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"FC89B530-66AE-4F52-B291-6ADDA8374616"};

    /// The codes of one stream from inStart up to, not including, inEnd.
    virtual void GetModelFromData(const TickTime& inStart, const TickTime& inEnd,
                                  const qelcaptioning::DecodeStream& inStream,
                                  qelcaptioning::CaptioningModelRef& outModel) = 0;

    /// Step to the nearest frame with captions after or before ioTime; begin with kTime_Min or kTime_Max. Without such
    /// a frame they answer false and change nothing.
    virtual bool GetNext608Data(TickTime& ioTime, qelcaptioning::BinaryData& outData) = 0;
    virtual bool GetPrevious608Data(TickTime& ioTime, qelcaptioning::BinaryData& outData) = 0;
    virtual bool GetNext708Data(TickTime& ioTime, qelcaptioning::BinaryData& outData) = 0;
    virtual bool GetPrevious708Data(TickTime& ioTime, qelcaptioning::BinaryData& outData) = 0;

    virtual void SetData(const qelcaptioning::Data& inData) = 0;

/// A text from the header of the file: makes GetName and SetName.
#define CV_CAPTION_TEXT(Name)                                                                                          \
    virtual UTF16String Get##Name() const = 0;                                                                         \
    virtual void Set##Name(const UTF16String& in##Name) = 0;
    CV_CAPTION_TEXT(FileFormat)
    CV_CAPTION_TEXT(UUID)
    CV_CAPTION_TEXT(Program)
    CV_CAPTION_TEXT(CreationDate)
    CV_CAPTION_TEXT(CreationTime)
#undef CV_CAPTION_TEXT

    virtual ICaptioningRef Clone() const = 0;
};

/// Makes an object without captions. Empty before the library is started.
ICaptioningRef CreateCaptioning();

/// Reads an MCC file, whole or not at all. Empty when it can't be read.
ICaptioningRef ImportCaptionFile(const UTF16String& inPath);

/// Gives a sequence its captions, without undo, and makes its project dirty. Documents and copies of the sequence get
/// the captions as they are now: after changing them, set them again. It always answers true.
bool SetCaptioningForSequence(const ISequenceRef& inSequence, const ICaptioningRef& inCaptioning);

/// The same object each time, until the captions are set or cleared. Empty when the sequence has none, or its stored
/// ones are damaged.
ICaptioningRef GetCaptioningFromSequence(const ISequenceRef& inSequence);

/// Removes the captions, without undo, and makes the sequence's project dirty. It always answers true.
bool ClearCaptioningFromSequence(const ISequenceRef& inSequence);

bool SequenceContainsCaptionData(const ISequenceRef& inSequence);
}
