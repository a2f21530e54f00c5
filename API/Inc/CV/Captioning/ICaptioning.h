#pragma once
#include <CV/Core/Types.h>
#include <qelcaptioning/Captioning.h>

namespace CV {
class ICaptioning
    : public UlvoUnknown { // captions, and the texts of the file they came from. Any thread; no undo, no messages
public:
    static constexpr Guid kInterfaceID{"FC89B530-66AE-4F52-B291-6ADDA8374616"};
    virtual void GetModelFromData(const TickTime& inStart, const TickTime& inEnd,
                                  const qelcaptioning::DecodeStream& inStream,
                                  qelcaptioning::CaptioningModelRef& outModel) = 0;
    virtual bool GetNext608Data(TickTime& ioTime, qelcaptioning::BinaryData& outData) = 0;
    virtual bool GetPrevious608Data(TickTime& ioTime, qelcaptioning::BinaryData& outData) = 0;
    virtual bool GetNext708Data(TickTime& ioTime, qelcaptioning::BinaryData& outData) = 0;
    virtual bool GetPrevious708Data(TickTime& ioTime, qelcaptioning::BinaryData& outData) = 0;
    virtual void SetData(const qelcaptioning::Data& inData) = 0;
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
ICaptioningRef CreateCaptioning();
ICaptioningRef ImportCaptionFile(const UTF16String& inPath); // empty when it can't be read
bool SetCaptioningForSequence(const ISequenceRef& inSequence, const ICaptioningRef& inCaptioning);
ICaptioningRef GetCaptioningFromSequence(const ISequenceRef& inSequence); // always the same object; empty: none
bool ClearCaptioningFromSequence(const ISequenceRef& inSequence);
bool SequenceContainsCaptionData(const ISequenceRef& inSequence);
}
