#include <Core/Action.h>
#include <Project/ClipItems.h>
#include <Project/Project.h>
#include <set>
#include <utility>

namespace CV {

namespace {
// Takes their IDs from nodes that no other project has; each gets a new one when it is asked. Undo and redo bring back
// those of their time.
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
    std::set<INodePrivateRef> nodes;
    for (const IProjectItemRef& item : items) INodePrivateRef(item)->CollectNodes(/*inDocumentOnly=*/false, nodes);
    ClearNodeIDs clearNodeIDs;
    for (const INodePrivateRef& node : nodes)
        if (node->PeekID() != 0 && !node->GetRootNode()) clearNodeIDs.mNodes.emplace_back(node, 0);
    if (!clearNodeIDs.mNodes.empty()) AddStep(inTransaction, std::move(clearNodeIDs));

    const auto add = [&] {
        IProjectItemContainerActionsRef(mTargetBin)->CreateAddItemsAction(mItems)->Commit(inTransaction);
    };
    CommitWithSound(
        items, [&] { mProject->CommitItemEdit(items, add, inTransaction); }, inTransaction);
}

IActionRef Project::CreateAddItemsAction(const IProjectItemSelectionRef& inSelection,
                                         const IProjectItemContainerRef& inTarget)
{
    QELCORE_REQUIRE(inSelection != NULL);
    QELCORE_REQUIRE(inTarget != NULL);
    return CreateAction(AddProjectItemsAction{this, inSelection, inTarget});
}

}
