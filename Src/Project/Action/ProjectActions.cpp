/*
 * Changes project-wide state in undoable steps, and deletes preview files on a path without undo.
 * Edits of items go through CommitItemEdit, which compares the sequences behind the items before
 * and after the edit, registers the new ones and unregisters those that the bins no longer play as
 * they did. Steps reach the project through a weak reference. Both ways of deleting previews share
 * DeleteWithoutUndo, which refuses to run while another project is not open, and then tells the
 * deletion which projects to keep files for.
 */
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Core/SerializationErrors.h>
#include <CV/Media/IMedia.h>
#include <CV/Media/IPreviewCache.h>
#include <CV/Project/Settings.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ITrackGroup.h>
#include <CV/Sequence/IVideoTrackGroup.h>
#include <CV/Video/IVideoPreviewCache.h>
#include <Core/Action.h>
#include <Core/Executor.h>
#include <Project/ClipItems.h>
#include <Project/Project.h>
#include <Project/RootProjectItem.h>
#include <Sequence/Audio/AudioClipTrack.h>
#include <Sequence/Audio/AudioTrackGroupActions.h>
#include <Sequence/ISequencePrivate.h>
#include <Sequence/Track/VideoTrackGroup.h>
#include <Zephyrbase/Cutlist.h>
#include <algorithm>
#include <functional>
#include <set>

namespace CV {

// The project owns the history, so what changes the project itself holds it weakly.
namespace {
struct SetProjectSettings {
    Ulvo::WeakReference mProject;
    IProjectSettingsRef mOldSettings, mNewSettings;
    void Do() { ProjectRef(mProject.Get())->SetProjectSettings(mNewSettings); }
    void Undo() { ProjectRef(mProject.Get())->SetProjectSettings(mOldSettings); }
};

// Whether a project knows a sequence by its number.
struct Registration {
    Ulvo::WeakReference mProject;
    ISequenceRef mSequence;
    // The map node moves to and fro between project and step, so one of them owns it at a time. It
    // carries its key along, and thus a sequence gets its old number back on undo and redo. Add
    // leaves it empty, so Add and Remove have to take turns.
    Project::SequenceMap::node_type mEntry; // while the project does not know it
    void Add() { ProjectRef(mProject.Get())->PutBackSequence(std::move(mEntry)); }
    void Remove() { mEntry = ProjectRef(mProject.Get())->RemoveSequence(mSequence); }
};
struct AddSequenceStep : Registration {
    void Do() { Add(); }
    void Undo() { Remove(); }
};
// Starts with an empty node, which the first Do fills from the project's map.
struct RemoveSequenceStep : Registration {
    void Do() { Remove(); }
    void Undo() { Add(); }
};

struct AddSequenceAction {
    ProjectRef mProject;
    ISequenceRef mSequence;
    void Commit(const ITransactionRef& inTransaction) const
    {
        // A node can only be taken out of a map, hence this map of one entry. The number is drawn
        // once, at commit, and redo puts the same node back instead of drawing another.
        Project::SequenceMap entry{{mProject->NewSequenceID(), mSequence}};
        AddStep(inTransaction,
                AddSequenceStep{{Ulvo::WeakReference(mProject), mSequence, entry.extract(entry.begin())}});
    }
};

struct RemoveSequenceAction {
    ProjectRef mProject;
    ISequenceRef mSequence;
    void Commit(const ITransactionRef& inTransaction) const
    {
        // Tracks are disarmed before the sequence goes. Undo runs the steps backwards, so the
        // project knows the sequence again by the time its tracks are armed. A sequence without an
        // audio track group has nothing to disarm.
        const AudioTrackGroupRef sound(mSequence->GetTrackGroup(kMediaType_Audio));
        for (const ClipTrackRef& track : sound ? sound->GetClipTrackList() : std::vector<ClipTrackRef>())
            if (const AudioClipTrackRef armed(track); armed->IsRecordEnabled())
                AddStep(inTransaction, DisarmTrack{armed});
        AddStep(inTransaction, RemoveSequenceStep{{Ulvo::WeakReference(mProject), mSequence, {}}});
    }
};

// A step that runs without history.
struct DeletePreviewsStep {
    std::function<void()> mDelete;
    void Do() { mDelete(); }
    void Undo() { QELCORE_ASSERT(false, "Deleted previews can't be brought back."); }
};
struct DeletePreviewsAction {
    std::function<void()> mDelete;
    void Commit(const ITransactionRef& inTransaction) const { AddStep(inTransaction, DeletePreviewsStep{mDelete}); }
};
}

void SetProjectSettingsAction::Commit(const ITransactionRef& inTransaction) const
{
    // The old settings are read at commit, not when the action is made, so undo returns to those
    // in force just before the change.
    AddStep(inTransaction,
            SetProjectSettings{Ulvo::WeakReference(mProject), mProject->GetProjectSettings(), mProjectSettings});
}

IActionRef Project::CreateSetProjectSettingsAction(const IProjectSettingsRef& inProjectSettings)
{
    QELCORE_REQUIRE(inProjectSettings != NULL);
    return CreateAction(SetProjectSettingsAction{this, inProjectSettings});
}

IActionRef Project::CreateAddSequenceAction(const ISequenceRef& inSequence)
{
    return CreateAction(AddSequenceAction{this, inSequence});
}
IActionRef Project::CreateRemoveSequenceAction(const ISequenceRef& inSequence)
{
    return CreateAction(RemoveSequenceAction{this, inSequence});
}

void Project::CommitItemEdit(const ProjectItemList& inItems, const std::function<void()>& inEdit,
                             const ITransactionRef& inTransaction)
{
    const auto getSequences = [&] {
        // Keeps the items that are under this project at the moment of the call. For items being
        // added the list is empty before the edit and full after it, and for items being deleted
        // it is the other way round, so one comparison serves both.
        ProjectItemList items = inItems;
        std::erase_if(items, [this](const IProjectItemRef& inItem) {
            return INodePrivateRef(inItem)->GetRootNode() != static_cast<INodePrivate*>(this);
        });
        return GetSequencesBehind(items);
    };
    NoteSequenceItems(inItems);
    // Has to be taken before the edit, as deleted items are no longer under the root afterwards
    // and would be filtered out.
    const SequencesBehindItems before = getSequences();
    inEdit();
    // A sequence may be known already, for instance through another item that plays it, and must
    // not get a second number.
    for (const ISequenceRef& sequence : getSequences().mSequences)
        if (!KnowsSequence(sequence)) CreateAddSequenceAction(sequence)->Commit(inTransaction);
    LetGoOfSequences(before, inTransaction);
}

void Project::LetGoOfSequences(const SequencesBehindItems& inBefore, const ITransactionRef& inTransaction)
{
    // Spares the walk through the whole bin tree when the edit can't have cost the project a
    // sequence.
    if (inBefore.mSequences.empty()) return;
    // Looks at the whole project and not just at the edited items, since an item elsewhere may
    // still play the sequence.
    const SequencesBehindItems now = GetSequencesBehind(mRootItem->GetItemList());
    const std::set<ISequenceRef> behind(now.mSequences.begin(), now.mSequences.end());
    const std::set<ISequenceRef> played(now.mSequences.begin(), now.mSequences.begin() + now.mPlayedCount);
    for (std::size_t index = 0; index < inBefore.mSequences.size(); ++index) {
        const ISequenceRef& sequence = inBefore.mSequences[index];
        // A sequence that an item played must still be played by an item, while one that lay
        // inside another need only be found somewhere. Say the deleted item played A, and A holds
        // B: before is [A, B] with a played count of 1. If an item that plays C remains, and C
        // holds A, then played is {C} and behind is {C, A, B}. A is unregistered, B stays.
        const bool hasStayed = (index < inBefore.mPlayedCount ? played : behind).contains(sequence);
        if (!hasStayed && KnowsSequence(sequence)) CreateRemoveSequenceAction(sequence)->Commit(inTransaction);
    }
}

static IVideoTrackGroupRef GetVideoTrackGroup(const ISequenceRef& inSequence)
{
    return IVideoTrackGroupRef(inSequence->GetTrackGroup(kMediaType_Video));
}

static void ShowWithoutPreviews(const IVideoTrackGroupRef& inTrackGroup)
{
    // The segments are invalidated before the cutlist is asked for, so that it is not made from
    // segments that still point to deleted previews.
    inTrackGroup->InvalidateSegments();
    ZB::IRenderableCutlistRef cutlist;
    if (const ZB::IRenderableCutlistProviderRef provider(inTrackGroup); provider)
        provider->GetRenderableCutlist(cutlist, /*inCreate=*/true);
    if (const VideoTrackGroupRef trackGroup(inTrackGroup); trackGroup) trackGroup->PostPreviewStatusChangedForAll();
}

Result Project::DeleteWithoutUndo(const DeletePreviews& inDelete)
{
    const auto isOpen = [](const ProjectRef& inProject) { return inProject->mIsOpen; };
    // With no other project the test holds for an empty list, and the deletion goes ahead.
    if (!std::ranges::all_of(GetOtherProjects(), isOpen)) return Ulvo::kResult_AccessDenied; // it may need them
    Result result = kResult_Success;
    const std::vector<ConstString> otherProjects = FindWhoElsePlays();
    // The callback refers to local variables of this method, so the action has to run before the
    // method returns and must not be kept for later.
    const IActionRef action = CreateAction(DeletePreviewsAction{[&] { result = inDelete(otherProjects); }});
    const Result execution = mExecutor->ExecuteWithoutUndo(action, /*inNotify=*/true, /*inQuiet=*/false);
    // Done whatever the outcome, as some files may be gone even when the deletion reports a
    // failure.
    MarkProjectAsDirty();
    // A failed execution comes first: the callback may not have run then, and result would still
    // hold its initial success.
    return ResultSucceeded(execution) ? result : execution;
}

Result Project::DeletePreviewFiles(const Guid& inMediaType)
{
    return DeleteWithoutUndo([&](const std::vector<ConstString>& inKeepFor) {
        // Stays the answer if only video is deleted and that succeeds. With both types the result
        // of the audio deletion stands unless video fails, so a success with video can't hide a
        // failure with audio.
        Result result = kResult_FileDeleted;
        if (inMediaType == kMediaType_Audio || inMediaType == kMediaType_Any)
            result = mPreviewCache->DeleteAllPreviewFiles(inKeepFor);
        if (inMediaType == kMediaType_Video || inMediaType == kMediaType_Any) {
            const Result deletion = mVideoPreviewCache->DeleteAllPreviewFiles(inKeepFor);
            if (!ResultSucceeded(deletion)) result = deletion;
        }
        for (const ISequenceRef& sequence : GetSequencesBehind(mRootItem->GetItemList()).mSequences)
            if (const IVideoTrackGroupRef trackGroup = GetVideoTrackGroup(sequence)) ShowWithoutPreviews(trackGroup);
        return result;
    });
}

Result Project::DeleteWorkAreaPreviews(const TickTime& inStart, const TickTime& inEnd, const ISequenceRef& inSequence)
{
    return DeleteWithoutUndo([&](const std::vector<ConstString>& inKeepFor) {
        Result result = kResult_Success;
        const IVideoTrackGroupRef trackGroup = GetVideoTrackGroup(inSequence);
        if (!trackGroup) return result;
        // With a work area from frame 10 to frame 20 the query runs from 11 to 19, so a preview
        // that ends at 10 or begins at 20 is left alone.
        const FrameRate frameRate = inSequence->GetVideoFrameRate(); // a range that only touches the work area stays
        std::vector<IMediaRef> previewMedia;                         // one for each segment
        trackGroup->GetPreviewMedia(inStart.AddFrames(1, frameRate), inEnd.AddFrames(-1, frameRate), previewMedia);
        // Paths are compared rather than media objects, since two sequences may reach one file
        // through different objects.
        std::set<UTF16String> deletedPaths;
        for (const IMediaRef& media : previewMedia) {
            // A failure does not end the loop. The last one is returned, and its path stays out of
            // the set, so other sequences are not refreshed on its account.
            const Result deletion = mVideoPreviewCache->DeletePreviewFiles(media, inKeepFor);
            if (ResultSucceeded(deletion)) deletedPaths.insert(media->GetFilePath());
            else result = deletion;
        }
        ShowWithoutPreviews(trackGroup);
        // Other sequences may play the same files, as a copy does.
        for (const ISequenceRef& sequence : GetSequencesBehind(mRootItem->GetItemList()).mSequences) {
            const IVideoTrackGroupRef other = GetVideoTrackGroup(sequence);
            std::vector<IMediaRef> played;
            // Without a video track group the list stays empty, the test below fails, and the null
            // group is not passed on.
            if (other) other->GetInUsePreviewMedia(played);
            if (std::ranges::any_of(
                    played, [&](const IMediaRef& inMedia) { return deletedPaths.contains(inMedia->GetFilePath()); }))
                ShowWithoutPreviews(other);
        }
        return result;
    });
}

// Adds to the list without clearing it. A sequence played by two master clips appears twice, and
// one that merely lies inside another is not listed, unlike with GetSequencesBehind.
void Project::GetSequences(std::vector<ISequenceRef>& ioSequences) const
{
    VisitMasterClips(mRootItem->GetItemList(), [&](const IMasterClipRef& inMasterClip) {
        if (const ISequenceRef sequence = MasterClipUtils::GetSequence(inMasterClip)) ioSequences.push_back(sequence);
    });
}

}
