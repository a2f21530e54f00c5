/*
 * Holds captions as an object that can be cloned, stored in a document and stepped through by
 * time. CreateCaptioning gets an empty one from the class factory, and ImportCaptionFile fills one
 * from a caption file. The accessors, the caption steps and Serialize reach mValues only under
 * mSection, so each call sees one state; a series of calls is not one step, and another thread may
 * change values in between. The caption data is stored as a single string, next to the five texts.
 */
#include <CV/Captioning/ICaptioning.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <Core/CreatableClass.h>
#include <Core/Node.h>
#include <UlvoFoundation/ClassFactory.h>
#include <UlvoFoundation/CriticalSection.h>
#include <Utils/MakeCopy.h>
#include <qelcore/Error.h>

namespace CV {

/// Caption data and the texts of its file, behind one lock. It is no child of its sequence, but a property.
class Captioning : public ICaptioning,
                   public ISerializeable,
                   public NodeWithNoChildren,
                   public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(Captioning, ICaptioning, ISerializeable, NodeWithNoChildren, Captioning,
                     Ulvo::IWeakReferenceCapable)
    using Lock = Ulvo::CriticalSectionLock;

public:
    static constexpr Guid kInterfaceID{"3971D54A-5298-40C7-890F-5B9B3B37A517"};
    static constexpr StoredClass kStored{"Captioning", kCaptioningClassID, 1};
    Captioning() : NodeWithNoChildren("Captioning") {}

    // Locks the source only. This object's own mValues are written without a lock, so the copy
    // must be finished before another thread can reach it.
    void CopyInit(const Captioning& inSource)
    {
        PropertiesImpl::CopyInit(inSource);
        const Lock lock(inSource.mSection);
        mValues = inSource.mValues;
    }
    ICaptioningRef Clone() const override { return MakeCopy(*this); }

    void GetModelFromData(const TickTime& inStart, const TickTime& inEnd, const qelcaptioning::DecodeStream& inStream,
                          qelcaptioning::CaptioningModelRef& outModel) override
    {
        const Lock lock(mSection);
        qelcaptioning::GetModelFromData(mValues.mData, inStart, inEnd, inStream, outModel);
    }

    void SetData(const qelcaptioning::Data& inData) override
    {
        // Copied before the lock and swapped under it, so other threads wait only for the swap. As
        // data is declared before lock, the lock is released first and the former captions are
        // destroyed after that.
        qelcaptioning::Data data = inData;
        const Lock lock(mSection);
        std::swap(mValues.mData, data);
    }

// Name is both the override and the qelcaptioning function that it calls, so the two must be
// spelled alike. The lock is held for the whole search, so that SetData cannot exchange the data
// in the middle of it.
#define CV_CAPTION_STEP(Name)                                                                                          \
    bool Name(TickTime& ioTime, qelcaptioning::BinaryData& outData) override                                           \
    {                                                                                                                  \
        const Lock lock(mSection);                                                                                     \
        return qelcaptioning::Name(mValues.mData, ioTime, outData);                                                    \
    }
    CV_CAPTION_STEP(GetNext608Data)
    CV_CAPTION_STEP(GetPrevious608Data)
    CV_CAPTION_STEP(GetNext708Data)
    CV_CAPTION_STEP(GetPrevious708Data)
#undef CV_CAPTION_STEP

#define CV_CAPTION_TEXT(Name)                                                                                          \
    UTF16String Get##Name() const override                                                                             \
    {                                                                                                                  \
        const Lock lock(mSection);                                                                                     \
        return mValues.m##Name;                                                                                        \
    }                                                                                                                  \
    void Set##Name(const UTF16String& in##Name) override                                                               \
    {                                                                                                                  \
        const Lock lock(mSection);                                                                                     \
        mValues.m##Name = in##Name;                                                                                    \
    }
    CV_CAPTION_TEXT(FileFormat)
    CV_CAPTION_TEXT(UUID)
    CV_CAPTION_TEXT(Program)
    CV_CAPTION_TEXT(CreationDate)
    CV_CAPTION_TEXT(CreationTime)
#undef CV_CAPTION_TEXT

    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    // In one struct, so that CopyInit takes everything by one assignment. A member added here is
    // copied at once, but is stored only if Serialize gets a line for it.
    struct Values {
        UTF16String mFileFormat, mUUID, mProgram, mCreationDate, mCreationTime;
        qelcaptioning::Data mData;
    };
    // Mutable because const getters, and CopyInit with its const source, have to lock it too.
    mutable Ulvo::CriticalSection mSection;
    Values mValues;
};

CV_CREATABLE_CLASS(Captioning)

void Captioning::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(1, kStored.mName);
    Node::Serialize(ioPart);
    const Lock lock(mSection);
    ioPart.Value("CaptionFileFormat", mValues.mFileFormat);
    ioPart.Value("CaptionUUID", mValues.mUUID);
    ioPart.Value("CaptionProgram", mValues.mProgram);
    ioPart.Value("CaptionCR8Date", mValues.mCreationDate);
    ioPart.Value("CaptionCR8Time", mValues.mCreationTime);
    // When writing, the data is turned into a string first; when reading, the string starts empty
    // and is filled by the next line.
    UTF16String text = ioPart.IsWriting() ? mValues.mData.SerializeOutToString() : UTF16String();
    ioPart.Value("CaptionDataMap", text);
    if (ioPart.IsWriting()) return;
    try {
        // The caller gets a parser's exception as exIllegalData. The five texts have been read by
        // then, so after a failure the object is only partly filled.
        mValues.mData.SerializeInFromString(text);
    } catch (const qelcore::Exception&) {
        throw exIllegalData(u"The stored captions are damaged.");
    }
}

// The class must be in the factory already, so RegisterClasses has to run first.
ICaptioningRef CreateCaptioning() { return ICaptioningRef(Ulvo::CreateClassInstanceRef(kCaptioningClassID)); }

ICaptioningRef ImportCaptionFile(const UTF16String& inPath)
{
    qelcaptioning::FileData fileData;
    // A file that cannot be imported gives an empty reference, which callers must test for.
    if (!qelcaptioning::ImportCaptionFile(inPath, fileData)) return {};
    qelcaptioning::Data data;
    qelcaptioning::ConvertFileDataToCaptionData(fileData, data);

    const ICaptioningRef captioning = CreateCaptioning();
    if (!captioning) return {};
    // Nobody else has the object yet, so filling it in separate locked calls shows no half-filled
    // state.
    captioning->SetData(data);
    captioning->SetFileFormat(fileData.mFileFormat);
    captioning->SetUUID(fileData.mUUID);
    captioning->SetProgram(fileData.mProgram);
    captioning->SetCreationDate(fileData.mCreationDate);
    captioning->SetCreationTime(fileData.mCreationTime);
    return captioning;
}

}
