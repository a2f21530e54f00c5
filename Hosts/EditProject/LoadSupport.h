/*
 * Answers what is asked of a host while a project is opened, with next to nothing to offer. The
 * project given to the constructor is kept and handed back by GetProject; the load type and the
 * pixel aspect ratio answer are constants, and the other methods return empty references whatever
 * they are passed. No answer depends on an earlier call.
 */
#pragma once
#include <CV/Audio/ISourceFactory.h>
#include <CV/Clip/IMasterClip.h>
#include <CV/Component/IVideoFilter.h>
#include <CV/DVD/IDVDMenuInfo.h>
#include <CV/Project/IProject.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <CV/Sequence/ITransition.h>
#include <Sonarium/AudioParam.h>

// What a host offers to a project that is opened: its effects and the like. This one has none.
class LoadSupport : public CV::IProjectLoadSupport {
    ULVO_OBJECT(LoadSupport, CV::IProjectLoadSupport)
public:
    explicit LoadSupport(const CV::IProjectRef& inProject) : mProject(inProject) {}
    CV::SInt32 GetLoadType() override { return CV::kProjectLoadType_Open; }
    CV::IProjectLoadStatusRef GetLoadStatus() override { return {}; }
    CV::IProjectRef GetProject() override { return mProject; }
    bool CorrectsPixelAspectRatios() override { return false; }
    CV::ISourceFactoryRef GetSourceFactory() override { return {}; }
    // The match name is not looked at, so "UW.Blur" gets the same empty reference as an unknown
    // name. A host with filters would compare it here and return a new instance.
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
    // Set once by the constructor and never reassigned, so it is empty only if an empty reference
    // was passed in.
    CV::IProjectRef mProject;
};
