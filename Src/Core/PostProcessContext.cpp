/*
 * Serves the passes that run after a project has been loaded. It answers their questions about
 * settings, sequences and the log title from the project, and keeps a table of clips by ID that
 * the passes fill and search themselves. Some answers are empty without a project, while others
 * require one.
 */
#include <CV/Clip/IClip.h>
#include <CV/Project/IProject.h>
#include <CV/Project/IProjectItem.h>
#include <CV/Project/Settings.h>
#include <CV/Sequence/ISequence.h>
#include <Core/Node.h>
#include <Core/PostProcessContext.h>
#include <limits>

namespace CV {

ProjectLoadPostProcessContext::ProjectLoadPostProcessContext(const IProjectRef& inProject,
                                                             const IProgressRef& inProgress)
    : PostProcessContext(inProgress), mProject(inProject)
{
    const UTF16String path = inProject ? inProject->GetFullPath() : UTF16String();
    // Without a project or a path mDocument stays empty.
    if (path.empty()) return;
    constexpr SInt32 kTagOfLoads = std::numeric_limits<SInt32>::max(); // the next save ends it
    mDocument.emplace(path, kTagOfLoads, path);
}

ConstString ProjectLoadPostProcessContext::GetProjectKey()
{
    return INodePrivateRef(mProject->GetRootProjectItem())->GetProjectKey(); // a proxy of the project is no node
}

qelmediatypes::FieldType ProjectLoadPostProcessContext::GetDefaultVideoTrackGroupFieldType()
{
    // Needs a project, unlike FindSequence and GetNamedLogTitle.
    return mProject->GetReadOnlyProjectSettings()->GetVideoCompileSettings()->GetVideoFieldType();
}

void ProjectLoadPostProcessContext::AddSequence(const ISequenceRef& inSequence)
{
    IProjectPrivateRef(mProject)->AddSequence(inSequence, true);
}
ISequenceRef ProjectLoadPostProcessContext::FindSequence(UInt32 inSequenceID)
{
    return mProject ? mProject->FindSequence(inSequenceID) : ISequenceRef(); // a preset may be read without a project
}
UTF16String ProjectLoadPostProcessContext::GetNamedLogTitle()
{
    return mProject ? mProject->GetFullPath() : UTF16String();
}
// The first clip under an ID stays; emplace ignores a later one with the same ID.
void ProjectLoadPostProcessContext::RegisterClipID(const IClipRef& inClip) { mClips.emplace(inClip->GetID(), inClip); }

IClipRef ProjectLoadPostProcessContext::FindClipByClipID(const Guid& inClipID)
{
    // Finds only clips registered so far, so registration has to come before the lookup.
    const auto found = mClips.find(inClipID);
    return found == mClips.end() ? IClipRef() : found->second;
}

}
