#pragma once
#include <CV/Audio/ISourceFactory.h>
#include <CV/Clip/IMasterClip.h>
#include <CV/Component/IVideoFilter.h>
#include <CV/DVD/IDVDMenuInfo.h>
#include <CV/Project/IProject.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <CV/Project/ProjectLog.h>
#include <CV/Sequence/ITransition.h>
#include <Sonarium/AudioParam.h>
#include <Zephyrbase/AudioChannels.h>

// What a host brings to the pass after a load, when it has no effects and finds nothing again.
class TestLoadSupport : public CV::IProjectLoadSupport {
    ULVO_OBJECT(TestLoadSupport, CV::IProjectLoadSupport)
public:
    explicit TestLoadSupport(CV::ProjectLoadType inLoadType = CV::kProjectLoadType_Open,
                             const CV::IProjectRef& inProject = {})
        : mLoadType(inLoadType), mProject(inProject)
    {
    }
    CV::SInt32 GetLoadType() override { return mLoadType; }
    CV::IProjectLoadStatusRef GetLoadStatus() override { return {}; }
    CV::IProjectRef GetProject() override { return mProject; }
    bool CorrectsPixelAspectRatios() override { return false; }
    CV::InterfaceRef<CV::Deprecated::ISourceFactory> GetSourceFactory() override { return {}; }
    CV::IVideoFilterRef FindVideoFilter(const CV::ImmutableString&) override { return {}; }
    CV::InterfaceRef<SN::IAudioFilter> FindAudioFilter(const CV::ImmutableString&, ZB::AudioChannelType,
                                                       const CV::FrameRate&) override
    {
        return {};
    }
    CV::ITransitionRef FindTransition(const CV::ImmutableString&) override { return {}; }
    CV::IMasterClipRef FindMasterClip(const CV::IClipRef&) override { return {}; }
    CV::IDVDMenuInfoRef CreateDVDMenuInfo(const CV::UTF16String&) override { return {}; }
    CV::IDVDMenuItemInfoRef CreateDVDMenuItemInfo(CV::UInt32, CV::UInt32) override { return {}; }

private:
    CV::ProjectLoadType mLoadType;
    CV::IProjectRef mProject;
};
