/*
 * Makes records of rendered files and moves their five stored values through a document part.
 * Create fills the same five, so the preview file and renderable stay empty until someone sets
 * them, as a validating Reopen does.
 */
#include <Audio/AudioSourceItem.h>
#include <CV/Core/StoredPart.h>
#include <Core/CreatableClass.h>

namespace CV {

CV_CREATABLE_CLASS(AudioSourceItem)

AudioSourceItemRef AudioSourceItem::Create(const TickTime& inStart, const TickTime& inEnd, UInt32 inTrackID,
                                           const UTF16String& inFilePath, const UTF16String& inPreviewID)
{
    const auto item = MakeObject<AudioSourceItem>();
    item->SetStart(inStart);
    item->SetEnd(inEnd);
    item->SetTrackID(inTrackID);
    item->SetFilePath(inFilePath);
    item->SetPreviewID(inPreviewID);
    return item;
}

void AudioSourceItem::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(1, "AudioSourceItem");
    // These names belong to the document's format; a changed one would no longer match stored
    // documents.
    ioPart.Value("Start", mStart);
    ioPart.Value("End", mEnd);
    ioPart.Value("TrackID", mTrackID);
    ioPart.Value("FilePath", mFilePath);
    ioPart.Value("PreviewID", mPreviewID);
}

}
