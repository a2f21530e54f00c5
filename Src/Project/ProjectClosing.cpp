#include "ClipItems.h"
#include "RootProjectItem.h"
#include <CV/Clip/IMasterClip.h>
#include <CV/DVD/IDVDLayoutTree.h>
#include <CV/DVD/IDVDMenu.h>
#include <CV/Media/IMedia.h>
#include <Project/Project.h>
#include <Sequence/Sequence.h>
#include <algorithm>
#include <set>

// A sequence holds its DVD menus, and these may hold a master clip of that sequence, or of one that leads back to it.
// Counting references never frees such a circle, and no link in it can be weak: the host's menu info holds the clip.
// So the project opens it when it closes.
namespace CV {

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
