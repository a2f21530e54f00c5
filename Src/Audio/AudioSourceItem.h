#pragma once
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/Types.h>
#include <CV/Project/Setting.h>
#include <Sonarium/AudioSource.h>
#include <UlvoFoundation/Object.h>
#include <vector>

namespace CV {

/// What a document says about a file of rendered sound: where on the timeline it belongs, where it lies, and the
/// preview ID that it was rendered for. When that ID is no longer the owner's, the file is out of date.
class AudioSourceItem : public ISerializeable {
    ULVO_OBJECT(AudioSourceItem, ISerializeable, AudioSourceItem)
public:
    static constexpr Guid kInterfaceID{"1032BAC6-112E-437C-B8AC-213F9AEC887B"};
    static InterfaceRef<AudioSourceItem> Create(const TickTime& inStart, const TickTime& inEnd, UInt32 inTrackID,
                                                const UTF16String& inFilePath, const UTF16String& inPreviewID);
    InterfaceRef<AudioSourceItem> Clone() const { return MakeObject<AudioSourceItem>(*this); }

    CV_SETTING(TickTime, Start)
    CV_SETTING(TickTime, End)
    CV_SETTING(UInt32, TrackID) // for a camera, the index of its track
    CV_SETTING(UTF16String, FilePath)
    CV_SETTING(UTF16String, PreviewID)

    // Not stored: the open file and what it was rendered from, once a load has validated the record.
    CV_SETTING(SN::IAudioSourceFileRef, PreviewFile)
    CV_SETTING(IAudioRenderableRef, Renderable)

    static constexpr StoredClass kStored{"AudioPreviewItem", kAudioSourceItemClassID, 3};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;
};
using AudioSourceItemRef = InterfaceRef<AudioSourceItem>;
using AudioSourceItems = std::vector<AudioSourceItemRef>;

}
