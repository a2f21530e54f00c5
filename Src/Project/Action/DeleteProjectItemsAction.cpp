#include "../ClipItems.h"
#include <CV/Clip/IMasterClip.h>
#include <CV/Media/IMedia.h>
#include <CV/Sequence/ISequence.h>
#include <Core/Action.h>
#include <Media/IMediaPrivate.h>
#include <Project/Project.h>
#include <Project/ProjectItemActions.h>
#include <Sequence/ISequencePrivate.h>

namespace CV {

namespace {
struct RemoveMediaFromProject {
    IMediaPrivateRef mMedia;
    void Do() { mMedia->OnRemoveFromProject(); }
    void Undo() { mMedia->StartAudioConform(); }
};

// Takes the items out of their bins, after all that is behind them has left the project.
struct DeleteProjectItemsAction {
    ProjectRef mProject;
    IProjectItemSelectionRef mItems;
    std::vector<ISequenceRef> mSequences; // those that lose the child clips of the items
    bool mDeleteChildClips;
    void Commit(const ITransactionRef& inTransaction) const;
};
}

void DeleteProjectItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    ProjectItemList items;
    IProjectItemContainerRef(mItems)->GetTopLevelItems(items);
    VisitMasterClips(items, [&](const IMasterClipRef& inMasterClip) {
        const PlayedParts parts = GetPlayedParts(inMasterClip);
        for (const IMediaRef& media : parts.mMedia)
            AddStep(inTransaction, RemoveMediaFromProject{IMediaPrivateRef(media)});
        for (const ISequenceRef& sequence : parts.mSequences) {
            ISequencePrivateRef(sequence)->CreateSetInUseAction(false)->Commit(inTransaction);
            if (sequence->GetSequenceID() != 0)
                mProject->CreateRemoveSequenceAction(sequence)->Commit(inTransaction); // else it left with another item
        }
    });
    if (mDeleteChildClips) {
        VisitMasterClips(items, [&](const IMasterClipRef& inMasterClip) {
            if (!inMasterClip->HasChildClipsInUse(kMediaType_Any)) return;
            for (const ISequenceRef& sequence : mSequences)
                ISequencePrivateRef(sequence)
                    ->CreateDeleteChildClipsAction(inMasterClip, kMediaType_Any, false)
                    ->Commit(inTransaction);
        });
    }
    DeleteItemsAction{items}.Commit(inTransaction);
}

IActionRef Project::CreateDeleteItemsAction(const IProjectItemSelectionRef& inSelection, bool inDeleteChildClips)
{
    QELCORE_REQUIRE(inSelection != NULL);
    QELCORE_REQUIRE(IProjectItemContainerRef(inSelection) != NULL);
    std::vector<ISequenceRef> sequences;
    if (inDeleteChildClips) GetSequences(sequences); // it looks at every clip item of the project
    return CreateAction(DeleteProjectItemsAction{this, inSelection, std::move(sequences), inDeleteChildClips});
}

}
