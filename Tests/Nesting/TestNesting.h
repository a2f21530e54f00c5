/*
 * Sets up a project in which an outer sequence plays an inner one, and gives the tests short ways
 * to look at the resulting audio. The path runs from a sequence to its audio track group, from
 * there to the map of sequence sources, and with that map to counting or building source files.
 * Render and PlaysFile start from a clip's content instead.
 */
#pragma once
#include <CV/Audio/IAudioTrackGroup.h>
#include <CV/Media/IPreviewCache.h>
#include <Content/SequenceContent.h>
#include <Mixing/TestSourceFactory.h>
#include <Sequence/TestDocuments.h>
#include <Sonarium/AudioWaveform.h>
#include <Sonarium/Sonarium.h>

namespace CV {

// Repeats until a call returns 0, so work queued by other work during the pumping is run too.
inline void Pump()
{
    while (qelcore::threads::PumpMainThread() != 0) {
    }
}

// In the fixture's outer sequence the default time finds the first nested clip and 2.0 the second.
inline SequenceContentRef GetContent(const ISequenceRef& inOuter, const char* inTrack, double inTime = 0.0)
{
    return SequenceContentRef(
        ClipTrackItemRef(TestTimeline(inOuter).GetClip(inTrack, inTime))->GetClip()->GetContent());
}

inline IAudioRenderableRef GetMix(const ISequenceRef& inSequence)
{
    return IAudioRenderableRef(inSequence->GetTrackGroup(kMediaType_Audio));
}

inline SequenceSourceMap Collect(const ISequenceRef& inSequence)
{
    SequenceSourceMap sources;
    GetMix(inSequence)->CollectSequenceSources(sources);
    return sources;
}

inline bool HasWaveform(const ISequenceRef& inSequence)
{
    return bool(SN::IAudioWaveformRef(IAudioTrackGroupRef(GetMix(inSequence))->GetGroupSource()));
}

inline SN::IAudioGeneratorRef Render(const SequenceContentRef& inContent)
{
    SN::IAudioGeneratorRef renderer;
    IAudioRenderableRef(inContent)->CreateRenderer(SN::SonariumFactory::CreateAudioRenderContext({}), renderer);
    return renderer;
}

// Keeps the renderer in a local reference while its nodes are read. The content has to render
// through an AudioContentNode, whose mGenerator is looked at directly.
inline bool PlaysFile(const SequenceContentRef& inContent)
{
    const SN::IAudioGeneratorRef renderer = Render(inContent);
    return SN::GetNode<SN::AudioStreamNode>(SN::GetNode<SN::AudioContentNode>(renderer)->mGenerator);
}

/// A project in which the outer sequence, number 2, plays the inner one, number 1, twice.
class NestingTestBase : public SequenceDocumentTestBase {
protected:
    NestingTestBase()
    {
        File(mMasterClip);
        File(mOuterMasterClip);
        // The inner clip spans 0-2, so the copies at 0.0 and 2.0 lie end to end.
        for (const double start : {0.0, 2.0}) mExecutor->Execute(mOuter.Overwrite(Nest(mMasterClip), start));
    }
    ~NestingTestBase() override
    {
        // Work still queued on the main thread runs out before the host forgets its files. The
        // members are all alive at this point.
        mCache->DeleteAllPreviewFiles();
        Pump();
        mHost->ForgetFiles();
    }

    IProjectItemRef File(const IMasterClipRef& inMasterClip) const
    {
        const IProjectItemRef item = ProjectItemFactory::CreateClipProjectItem(inMasterClip);
        Add(mProject, mProject->GetRootProjectItem(), {item});
        return item;
    }
    UInt32 CountFiles(UInt32 inMode) const
    {
        CountedSourceFileMap counted;
        return GetMix(mOuter.GetSequence())
            ->GetNumberOfSourceFilesToBuild(inMode, Collect(mOuter.GetSequence()), counted);
    }
    void BuildFiles(const ZB::IAbortRef& inAbort = {}) const
    {
        GetMix(mOuter.GetSequence())->BuildSourceFiles(kSourceFiles_All, Collect(mOuter.GetSequence()), inAbort);
    }

    const IPreviewCacheRef mCache{Ulvo::CreateClassInstanceRef(kPreviewCacheClassID)};
    const InterfaceRef<TestSourceFactory> mHost = MakeObject<TestSourceFactory>();
    TestTimeline mInner = Make("V0 A0 A1: 0-2"), mOuter = Make("V0 A0:");
    // Needs the sequence and mHost, so both are declared above; mExecutor follows mProject for the
    // same reason.
    const IMasterClipRef mMasterClip = MasterClipFactory::CreateMasterClip(mInner.GetSequence(), mHost);
    const IMasterClipRef mOuterMasterClip = MasterClipFactory::CreateMasterClip(mOuter.GetSequence(), mHost);
    const IProjectRef mProject = MakeProject();
    const IExecutorRef mExecutor{mProject};
};

}
