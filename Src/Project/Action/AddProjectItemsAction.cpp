#include <CV/Clip/IMasterClip.h>
#include <CV/Media/IMedia.h>
#include <CV/Sequence/ISequence.h>
#include <Core/Action.h>
#include <Media/IMediaPrivate.h>
#include <Project/ClipItems.h>
#include <Project/Project.h>
#include <Sequence/ISequencePrivate.h>
#include <set>
#include <utility>

namespace CV {

namespace {
// Takes their IDs from the nodes; each gets a new one when it is asked. Undo and redo bring back those of their time.
struct ClearNodeIDs {
    std::vector<std::pair<INodePrivateRef, SInt64>> mNodes; // and the numbers that they get next
    void Do()
    {
        for (auto& [node, id] : mNodes) {
            const SInt64 oldID = node->PeekID();
            node->SetID(0);
            if (id != 0) node->SetID(id);
            id = oldID;
        }
    }
    void Undo() { Do(); }
};

struct AddMediaToProject {
    IMediaPrivateRef mMedia;
    void Do() { mMedia->StartAudioConform(); }
    void Undo() { mMedia->OnRemoveFromProject(); }
};

// Puts the items into the bin and makes all that is behind them a part of the project.
struct AddProjectItemsAction {
    ProjectRef mProject;
    IProjectItemSelectionRef mItems;
    IProjectItemContainerRef mTargetBin;
    void Commit(const ITransactionRef& inTransaction) const;
};
}

void AddProjectItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    ProjectItemList items;
    IProjectItemContainerRef(mItems)->GetTopLevelItems(items);
    mProject->NoteSequenceItems(items);
    std::set<INodePrivateRef> nodes;
    for (const IProjectItemRef& item : items) INodePrivateRef(item)->CollectNodes(/*inDocumentOnly=*/false, nodes);
    ClearNodeIDs clearNodeIDs;
    for (const INodePrivateRef& node : nodes)
        if (node->PeekID() != 0) clearNodeIDs.mNodes.emplace_back(node, 0);
    if (!clearNodeIDs.mNodes.empty()) AddStep(inTransaction, std::move(clearNodeIDs));

    std::vector<std::vector<IMediaRef>> mediaOfClips;
    VisitMasterClips(items, [&](const IMasterClipRef& inMasterClip) {
        PlayedParts parts = GetPlayedParts(inMasterClip);
        mediaOfClips.push_back(std::move(parts.mMedia));
        if (parts.mSequences.empty()) return;
        const ISequenceRef& sequence = parts.mSequences.front();
        // Another clip item plays it: it keeps its number.
        const bool isThere = mProject->FindSequence(sequence->GetSequenceID()) == sequence;
        if (!isThere) mProject->CreateAddSequenceAction(sequence)->Commit(inTransaction);
        ISequencePrivateRef(sequence)->CreateSetInUseAction(true)->Commit(inTransaction);
    });
    IProjectItemContainerActionsRef(mTargetBin)->CreateAddItemsAction(mItems)->Commit(inTransaction);
    for (const auto& allMedia : mediaOfClips)
        for (const IMediaRef& media : allMedia) AddStep(inTransaction, AddMediaToProject{IMediaPrivateRef(media)});
}

IActionRef Project::CreateAddItemsAction(const IProjectItemSelectionRef& inSelection,
                                         const IProjectItemContainerRef& inTarget)
{
    QELCORE_REQUIRE(inSelection != NULL);
    QELCORE_REQUIRE(inTarget != NULL);
    return CreateAction(AddProjectItemsAction{this, inSelection, inTarget});
}

}
