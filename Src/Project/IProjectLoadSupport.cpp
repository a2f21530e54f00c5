/*
 * Gives the plain answers for a project load that has no support of its own: an ordinary open, no
 * status, no correction of pixel aspect ratios, and empty references for whatever is looked up or
 * created. ProjectLoadSupport adds only the project it was made with.
 */
#include <CV/Audio/ISourceFactory.h>
#include <CV/Clip/IMasterClip.h>
#include <CV/Component/IVideoFilter.h>
#include <CV/DVD/IDVDMenuInfo.h>
#include <CV/Project/IProject.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <CV/Sequence/ITransition.h>
#include <Sonarium/AudioParam.h>

namespace CV {

SInt32 IProjectLoadSupport::GetLoadType() { return kProjectLoadType_Open; }
IProjectLoadStatusRef IProjectLoadSupport::GetLoadStatus() { return {}; }
bool IProjectLoadSupport::CorrectsPixelAspectRatios() { return false; }
ISourceFactoryRef IProjectLoadSupport::GetSourceFactory() { return {}; }
IVideoFilterRef IProjectLoadSupport::FindVideoFilter(const ImmutableString&) { return {}; }
ITransitionRef IProjectLoadSupport::FindTransition(const ImmutableString&) { return {}; }
IMasterClipRef IProjectLoadSupport::FindMasterClip(const IClipRef&) { return {}; }
IDVDMenuInfoRef IProjectLoadSupport::CreateDVDMenuInfo(const UTF16String&) { return {}; }
IDVDMenuItemInfoRef IProjectLoadSupport::CreateDVDMenuItemInfo(UInt32, UInt32) { return {}; }

// The answer is an empty reference whatever the name, channel type or frame rate, so callers must
// expect one.
SN::IAudioFilterRef IProjectLoadSupport::FindAudioFilter(const ImmutableString&, ZB::AudioChannelType, const FrameRate&)
{
    return {};
}

ProjectLoadSupport::ProjectLoadSupport(const IProjectRef& inProject) : mProject(inProject) {}
ProjectLoadSupport::~ProjectLoadSupport() = default;
IProjectRef ProjectLoadSupport::GetProject() { return mProject; }

}
