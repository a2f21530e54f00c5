#include "ClipItems.h"
#include "RootProjectItem.h"
#include <CV/Clip/IMasterClip.h>
#include <CV/DVD/IDVDLayoutTree.h>
#include <CV/DVD/IDVDMenu.h>
#include <CV/FileCache/IFileCache.h>
#include <CV/Media/IMedia.h>
#include <CV/Media/IPreviewCache.h>
#include <CV/Video/IVideoPreviewCache.h>
#include <Content/Played.h>
#include <Core/PreProcessContext.h>
#include <FileCache/Holders.h>
#include <Project/Project.h>
#include <Sequence/Sequence.h>
#include <algorithm>
#include <set>

// What a project has to let go of when it closes, since counting references would not free it.
namespace CV {

// The pass before a save finds all that is played. Without a tag it notes the project itself, and no document.
static void NoteWhatIsPlayed(const ConstString& inProjectKey, const std::vector<IProjectPassesRef>& inParts)
{
    PreProcessContext context(inProjectKey, /*inDeletionTag=*/0, {});
    for (const IProjectPassesRef& part : inParts) part->PreProcessSave(context);
}

std::vector<ConstString> Project::FindWhoElsePlays() const
{
    NoteWhatIsPlayed(mKey, {IProjectPassesRef(mRootItem.Get())}); // also of scenes that are rooted in another project
    std::vector<ConstString> keys;
    for (const ProjectRef& other : GetOtherProjects()) {
        if (!other->mIsOpen) continue;
        std::vector<IProjectPassesRef> parts{IProjectPassesRef(other->mRootItem.Get())};
        for (const SequenceItem& noted : other->mSequenceItems) // an undo may bring it back
            if (const NodeRef item(noted.mItem.Get()); item && !item->HasParent()) parts.emplace_back(item);
        NoteWhatIsPlayed(other->mKey, parts);
        keys.push_back(other->mKey);
    }
    return keys;
}

// What another open project plays too stays with that one. What is in none, but held as this one closes, may come back to
// any of them: by an undo, or by a host that moves an item. Until then its own undo may hold it, and so it is kept aside.
void Project::ShareRenderedFiles()
{
    std::vector<NodeRef> sequences;
    for (const auto& [sequenceID, sequence] : mSequences) sequences.emplace_back(sequence);
    for (const SequenceItem& noted : mSequenceItems) sequences.emplace_back(noted.mSequence.Get());
    const std::set<NodeRef> holders = FindHolders(std::move(sequences));
    std::vector<IProjectPassesRef> held;
    for (const NodeRef& holder : holders)
        if (const IProjectPassesRef part(holder); part) held.push_back(part); // a project is none
    if (GetRootNode()) NoteWhatIsPlayed(GetKeyOfHeldParts(), std::exchange(held, {}));
    for (const ProjectRef& other : GetOtherProjects()) {
        std::vector<IProjectPassesRef> parts = held;
        if (holders.contains(NodeRef(other))) parts.emplace_back(other->mRootItem.Get());
        NoteWhatIsPlayed(other->mKey, parts);
        if (!other->mIsOpen) ShareRenderedFilesWith(*other.Get()); // it may be a version, which plays the same
    }
}

void Project::ShareRenderedFilesWith(const Project& inVersion) const
try {
    if (mIsOpen) NoteWhatIsPlayed(inVersion.mKey, {IProjectPassesRef(mRootItem.Get())});
} catch (const std::exception&) {
    // The version is whole. What was rendered may go with this project then.
}

void Project::ClearPreviewCacheEntries()
{
    ShareRenderedFiles();
    mPreviewCache->RemoveContext(mKey);
    mVideoPreviewCache->RemoveProject(mKey);
}

void Project::ReleaseRenderedFiles()
try {
    ShareRenderedFiles();
    for (const ConstString& key : {mKey, GetKeyOfHeldParts()}) {
        mPreviewCache->RemoveContext(key);
        mVideoPreviewCache->RemoveProject(key);
        mFileCache->PurgeDeletableFiles(key);
    }
    if (HasPathAlone()) mFileCache->PurgeDeletableFiles(mPath); // what a host has registered
} catch (const std::exception&) {
    // Closing must not fail. Files may stay on the disk then.
}

// Scenes that another project plays too are known by their numbers there from now on.
void Project::HandOverSequences()
try {
    for (const auto& [sequenceID, sequence] : mSequences) {
        const NodeRef node(sequence);
        if (const ProjectRef other(node ? node->HoldRoot() : INodePrivateRef()); other)
            other->AddSequence(sequence, /*inDeferIfUnnumbered=*/false);
    }
} catch (const std::exception&) {
    // Closing must not fail. The next load numbers them.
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
