#include "ClipItems.h"
#include "RootProjectItem.h"
#include <CV/Clip/IMasterClip.h>
#include <CV/DVD/IDVDLayoutTree.h>
#include <CV/DVD/IDVDMenu.h>
#include <CV/Media/IMedia.h>
#include <CV/Media/IPreviewCache.h>
#include <Project/Project.h>
#include <Sequence/Sequence.h>
#include <algorithm>
#include <map>
#include <mutex>
#include <set>

// What a project has to let go of when it closes, since counting references would not free it.
namespace CV {

namespace {
/// The keys of all projects. Two have the same one while a file is open twice, as when a host reverts to it.
struct OpenProjects {
    std::mutex mLock;
    std::map<const Project*, UTF16String> mKeys;
};
}

static OpenProjects& GetOpenProjects() // never destroyed: static objects of a host may hold projects
{
    static OpenProjects& sProjects = *new OpenProjects;
    return sProjects;
}

void Project::SetKey(const UTF16String& inFilePath)
{
    OpenProjects& projects = GetOpenProjects();
    const std::lock_guard lock(projects.mLock);
    projects.mKeys[this] = inFilePath;
    mPath = inFilePath;
}

// A file of rendered sound may hold the tracks that it was made from, and its cache lives as long as any project.
void Project::ReleaseRenderedSound()
try {
    {
        OpenProjects& projects = GetOpenProjects();
        const std::lock_guard lock(projects.mLock);
        projects.mKeys.erase(this);
        if (std::ranges::any_of(projects.mKeys, [&](const auto& inOther) { return inOther.second == mPath; })) return;
    }
    // A sequence that has moved into another project still finds its files under this one's key.
    const auto hasMoved = [](const SequenceItem& inNoted) {
        const INodePrivateRef sequence(inNoted.mSequence.Get());
        return sequence && sequence->GetRootNode();
    };
    if (std::ranges::none_of(mSequenceItems, hasMoved)) mPreviewCache->RemoveContext(mPath);
} catch (const std::bad_alloc&) {
    // Closing must not fail. The files then go with the last project.
}

static bool PlaysSequence(const IMasterClipRef& inMasterClip)
{
    return inMasterClip && !GetPlayedParts(inMasterClip).mSequences.empty();
}

static bool MenusPlaySequence(const IDVDLayoutTreeRef& inTree)
{
    for (UInt32 index = 0; const IDVDMenuRef menu = inTree->GetMenu(index, kDVDMenuType_Any); ++index) {
        const IMasterClipRef clips[] = {menu->GetBackgroundVideoClip(), menu->GetBackgroundAudioClip(),
                                        menu->GetDefaultBackgroundClip(), menu->GetDefaultBackgroundAudioClip()};
        if (std::ranges::any_of(clips, PlaysSequence)) return true;
    }
    return false;
}

static void ReleaseMenusThatPlaySequence(const SequenceRef& inSequence)
{
    const IDVDLayoutTreeRef tree = inSequence->GetDVDLayoutTree();
    if (tree && MenusPlaySequence(tree)) inSequence->SetDVDLayoutTree({});
}

void Project::NoteSequenceItems(const ProjectItemList& inItems)
{
    VisitClipItems(inItems, [this](const IClipProjectItemRef& inItem) {
        for (const ISequenceRef& sequence : GetPlayedParts(inItem->GetMasterClip()).mSequences)
            mSequenceItems.push_back({Ulvo::WeakReference(sequence), Ulvo::WeakReference(inItem)});
    });
}

void Project::NoteStoredSequences(const std::vector<ISequenceRef>& inSequences)
{
    for (const ISequenceRef& stored : inSequences) {
        const SequenceRef sequence(stored);
        if (sequence->GetRootNode()) continue;
        sequence->BreakCircles(); // the pass after the load won't come to it
        mSequenceItems.push_back({Ulvo::WeakReference(sequence), {}});
    }
}

// A sequence holds its DVD menus, and these may hold a master clip of that sequence, or of one that leads back to it.
// No link in such a circle can be weak: the host's menu info holds the clip.
void Project::ReleaseDVDCircles()
try {
    std::vector<ISequenceRef> sequences = mUnnumberedSequences;
    for (const auto& [sequenceID, sequence] : mSequences) sequences.push_back(sequence);
    // A bin's own actions register nothing, and neither does a load before its last pass.
    if (mRootItem.Get()) {
        VisitMasterClips(mRootItem->GetItemList(), [&](const IMasterClipRef& inMasterClip) {
            for (const ISequenceRef& sequence : GetPlayedParts(inMasterClip).mSequences) sequences.push_back(sequence);
        });
    }

    // A host that has deleted an item here and still holds it is about to import it into another project.
    std::set<ISequenceRef> leaving;
    for (const SequenceItem& noted : mSequenceItems) {
        const ISequenceRef sequence(noted.mSequence.Get());
        if (!sequence) continue;
        sequences.push_back(sequence);
        if (noted.mItem.Get()) leaving.insert(sequence);
    }

    for (const ISequenceRef& candidate : sequences) {
        const SequenceRef sequence(candidate);
        if (!sequence) continue;
        const INodePrivate* const root = sequence->GetRootNode();
        const bool isAbandoned = !root && !leaving.contains(candidate);
        if (root == this || isAbandoned) ReleaseMenusThatPlaySequence(sequence);
    }
} catch (const std::exception&) {
    // Closing must not fail, for lack of memory or in a host's menu info. At worst a circle stays.
}

}
