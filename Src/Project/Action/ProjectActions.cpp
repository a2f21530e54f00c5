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
#include <Sequence/ISequencePrivate.h>
#include <Sequence/Track/VideoTrackGroup.h>
#include <Zephyrbase/Cutlist.h>
#include <functional>

namespace CV {

// The project owns the history, so what changes the project itself holds it weakly.
namespace {
struct SetProjectSettings {
    Ulvo::WeakReference mProject;
    IProjectSettingsRef mOldSettings, mNewSettings;
    void Do() { ProjectRef(mProject.Get())->SetProjectSettings(mNewSettings); }
    void Undo() { ProjectRef(mProject.Get())->SetProjectSettings(mOldSettings); }
};

struct AddSequenceStep {
    Ulvo::WeakReference mProject;
    ISequenceRef mSequence;
    void Do() { ProjectRef(mProject.Get())->AddSequence(mSequence, /*inDeferIfUnnumbered=*/false); }
    void Undo() { ProjectRef(mProject.Get())->RemoveSequence(mSequence); }
};

struct RemoveSequenceStep {
    Ulvo::WeakReference mProject;
    ISequenceRef mSequence;
    void Do() { ProjectRef(mProject.Get())->RemoveSequence(mSequence); }
    void Undo() { ProjectRef(mProject.Get())->AddSequence(mSequence, /*inDeferIfUnnumbered=*/false); }
};

struct AddSequenceAction {
    ProjectRef mProject;
    ISequenceRef mSequence;
    void Commit(const ITransactionRef& inTransaction) const
    {
        ISequencePrivateRef(mSequence)->CreateSetSequenceIDAction(mProject->NewSequenceID())->Commit(inTransaction);
        AddStep(inTransaction, AddSequenceStep{Ulvo::WeakReference(mProject), mSequence});
    }
};

struct RemoveSequenceAction {
    ProjectRef mProject;
    ISequenceRef mSequence;
    void Commit(const ITransactionRef& inTransaction) const
    {
        AddStep(inTransaction, RemoveSequenceStep{Ulvo::WeakReference(mProject), mSequence});
        ISequencePrivateRef(mSequence)->CreateSetSequenceIDAction(0)->Commit(inTransaction);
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

static IVideoTrackGroupRef GetVideoTrackGroup(const ISequenceRef& inSequence)
{
    return IVideoTrackGroupRef(inSequence->GetTrackGroup(kMediaType_Video));
}

static void ShowWithoutPreviews(const IVideoTrackGroupRef& inTrackGroup)
{
    inTrackGroup->InvalidateSegments();
    ZB::IRenderableCutlistRef cutlist;
    if (const ZB::IRenderableCutlistProviderRef provider(inTrackGroup); provider)
        provider->GetRenderableCutlist(cutlist, /*inCreate=*/true);
    if (const VideoTrackGroupRef trackGroup(inTrackGroup); trackGroup) trackGroup->PostPreviewStatusChangedForAll();
}

Result Project::DeletePreviewFiles(const Guid& inMediaType)
{
    Result result = kResult_DocumentDone;
    const auto deletePreviews = [&] {
        if (inMediaType == kMediaType_Audio || inMediaType == kMediaType_Any) mPreviewCache->DeleteAllPreviewFiles();
        if (inMediaType == kMediaType_Video || inMediaType == kMediaType_Any)
            result = mVideoPreviewCache->DeleteAllPreviewFiles();
        if (!ResultSucceeded(result)) return;
        std::vector<ISequenceRef> sequences;
        GetSequences(sequences);
        for (const ISequenceRef& sequence : sequences)
            if (const IVideoTrackGroupRef trackGroup = GetVideoTrackGroup(sequence)) ShowWithoutPreviews(trackGroup);
    };
    const Result execution = mExecutor->ExecuteWithoutUndo(CreateAction(DeletePreviewsAction{deletePreviews}),
                                                           /*inNotify=*/true, /*inQuiet=*/false);
    MarkProjectAsDirty();
    return ResultSucceeded(execution) ? result : execution;
}

Result Project::DeleteWorkAreaPreviews(const TickTime& inStart, const TickTime& inEnd, const ISequenceRef& inSequence)
{
    const auto deletePreviews = [&] {
        const IVideoTrackGroupRef trackGroup = GetVideoTrackGroup(inSequence);
        if (!trackGroup) return;
        const FrameRate frameRate = inSequence->GetVideoFrameRate(); // a range that only touches the work area stays
        std::vector<IMediaRef> previewMedia;
        trackGroup->GetPreviewMedia(inStart.AddFrames(1, frameRate), inEnd.AddFrames(-1, frameRate), previewMedia);
        for (const IMediaRef& media : previewMedia) mVideoPreviewCache->DeletePreviewFiles(media);
        ShowWithoutPreviews(trackGroup);
    };
    const Result result = mExecutor->ExecuteWithoutUndo(CreateAction(DeletePreviewsAction{deletePreviews}),
                                                        /*inNotify=*/true, /*inQuiet=*/false);
    MarkProjectAsDirty();
    return result;
}

void Project::GetSequences(std::vector<ISequenceRef>& ioSequences) const
{
    VisitMasterClips(mRootItem->GetItemList(), [&](const IMasterClipRef& inMasterClip) {
        if (const ISequenceRef sequence = MasterClipUtils::GetSequence(inMasterClip)) ioSequences.push_back(sequence);
    });
}

}
