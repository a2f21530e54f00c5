/*
 * Keeps what a document knows about one rendered sound: its place, its track, the path of the file
 * and the preview ID it is found by. AudioSourceFiles::Collect makes such records for a save, and
 * after a load Reopen matches them with the sounds before it opens a file.
 */
#pragma once
#include <Audio/PreviewID.h>
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Project/Setting.h>
#include <Sonarium/AudioSource.h>
#include <UlvoFoundation/Object.h>
#include <vector>

namespace CV {
class AudioSourceItem : public ISerializeable { // a rendered file, as documents have it
    ULVO_OBJECT(AudioSourceItem, ISerializeable, AudioSourceItem)
public:
    static constexpr Guid kInterfaceID{"1032BAC6-112E-437C-B8AC-213F9AEC887B"};
    // Takes the stored fields only; the open file and the renderable have to be set afterwards.
    static InterfaceRef<AudioSourceItem> Create(const TickTime& inStart, const TickTime& inEnd, UInt32 inTrackID,
                                                const UTF16String& inFilePath, const UTF16String& inPreviewID);
    CV_SETTING(TickTime, Start)
    CV_SETTING(TickTime, End)
    CV_SETTING(UInt32, TrackID)
    CV_SETTING(UTF16String, FilePath)
    CV_SETTING(UTF16String, PreviewID)
    static constexpr StoredClass kStored{"AudioPreviewItem", kAudioSourceItemClassID, 3}; // under this name
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;
    // Clone copies these references too, so a clone shares the open file with its source.
    CV_SETTING(SN::IAudioSourceFileRef,
               PreviewFile) // these two are not stored: the open file, and what it was rendered from
    CV_SETTING(IAudioRenderableRef, Renderable)
    InterfaceRef<AudioSourceItem> Clone() const { return MakeObject<AudioSourceItem>(*this); }
};
using AudioSourceItems = std::vector<InterfaceRef<AudioSourceItem>>;
}
