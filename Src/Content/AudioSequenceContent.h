#pragma once
#include <Audio/AudioSourceFiles.h>
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Audio/IAudioTrackGroup.h>
#include <CV/Core/ClassIDs.h>
#include <Content/AudioSequenceShim.h>
#include <Content/SequenceContent.h>
#include <UlvoMessaging/Station.h>
#include <mutex>

namespace CV {

/// The sound of a sequence. It is mixed live, or played from a rendered file where there is a complete one: one file of
/// the mix, or for a multicam content one for each clip track. Files are found by how the sequence sounds, so all its
/// contents share them. The operations of IAudioRenderable may be called by the thread that prepares a render.
class AudioSequenceContent : public SequenceContent,
                             public IAudioRenderable,
                             public IAudioContent,
                             public Ulvo::Listener {
    ULVO_OBJECT(AudioSequenceContent, SequenceContent, IAudioRenderable, IAudioContent)
public:
    /// Without a factory, files are found but never made.
    explicit AudioSequenceContent(const ISourceFactoryRef& inSourceFactory = {});
    ~AudioSequenceContent() override;

    static constexpr StoredClass kStored{"AudioSequenceSource", kAudioSequenceContentClassID, 7};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;
    void OnMessage(const Message& inMessage) override;
    double GetRateRatio(const FrameRate& inFrameRate) const override;
    void SetTarget(const UlvoUnknownRef& inNewTarget) override;
    void ReleaseReferences() override;

    void CollectSequenceSources(SequenceSourceMap& ioSources) override;
    UInt32 GetNumberOfSourceFilesToBuild(UInt32 inMode, const SequenceSourceMap& inSources,
                                         CountedSourceFileMap& ioCounted) override;
    void BuildSourceFiles(UInt32 inMode, const SequenceSourceMap& inSources, const ZB::IAbortRef& inAbort) override;
    UInt64 GetSourceFileSize(SequenceSourceMap& ioSources) override;
    Result CopySourceFiles(SequenceSourceMap& ioSources, const UTF16String& inFolder) override;
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer) override;
    Result CreateClipRenderer(const SN::IAudioRenderContextRef& inContext, const FrameRate& inClipFrameRate,
                              SN::IAudioGeneratorRef& outRenderer) override;
    void AccumulateHash(AudioHashAccumulator& ioHash, bool inForce) override;

private:
    IAudioRenderableRef GetAudioPart() const override { return IAudioRenderableRef(GetPart()); }
    void CopyTarget(const Content& inSource, bool inNoPendingPropagation) override;
    void OnSequenceChanged() override;
    void PrepareSave(PreProcessContext& ioContext) override;
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;

    /// Empty if the sequence is gone or has no sound. All that follows needs it.
    IAudioTrackGroupRef GetTrackGroup() const { return IAudioTrackGroupRef(GetPart()); }
    UInt32 GetCameraCount() const;
    AudioSourceFiles GetSourceFiles() { return {GetProjectKey(), mSourceFactory}; }
    RenderedSound GetMixSound() const;

    /// The mix, unless it was never rendered: then it needs no hash, which asks every clip of the sequence.
    RenderedSounds GetMixSoundIfRendered() const;
    RenderedSounds GetSoundsToSave() { return GetSourceFiles().NameForSave(GetMixSoundIfRendered(), mWaitingItems); }
    bool WeighsTooMuch(const SequenceSourceMap& inSources) const;
    bool NeedsFileForEachCamera(UInt32 inMode) const { return IsMulticam() && inMode == kSourceFiles_All; }
    void BuildMixFile(const ZB::IAbortRef& inAbort);
    void BuildCameraFiles(const ZB::IAbortRef& inAbort);
    /// Hands the waveform of a file, or of none, to the sequence.
    void RegisterSource(const SN::IAudioSourceFileRef& inFile, UInt32 inTrackIndex) const;
    void RegisterCameraSources() const;
    /// Keeps the hash of how it sounds now. Answers whether that is another one than before.
    bool UpdateSourceHash();
    /// Has its ContentInfoChangedMessage sent later, on the main thread.
    void PostSourceComplete();

    AudioSequenceShimRef mShim;
    ISourceFactoryRef mSourceFactory;
    AudioSourceItemRef mAudioPreview; // from a document, until its file is opened; a load that validates keeps it
    AudioSourceItems mWaitingItems;   // see AudioSourceFiles::NameForSave
    std::mutex mSourceHashLock;
    UTF16String mSourceHash; // of the sound whose file the sequence was last given
};

}
