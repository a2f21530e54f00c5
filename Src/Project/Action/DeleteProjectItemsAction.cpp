/*
 * Removes selected project items as one undoable edit and, on request, also the clips in sequences
 * that were made from their master clips. The factory gathers the selection and the registered
 * sequences, and Commit does the work later. The whole edit runs inside CommitWithSound, which
 * puts a step before and after it. The items leave their bins first, and only then are the child
 * clips still in use looked for and deleted.
 */
#include <CV/Clip/IMasterClip.h>
#include <CV/Sequence/ISequence.h>
#include <Core/Action.h>
#include <Project/ClipItems.h>
#include <Project/Project.h>
#include <Project/ProjectItemActions.h>
#include <Sequence/Action/SequenceActions.h>
#include <algorithm>
#include <set>

namespace CV {

namespace {
// Takes the items out of their bins, and all that is behind them out of the project.
struct DeleteProjectItemsAction {
    ProjectRef mProject;
    IProjectItemSelectionRef mItems;
    std::vector<ISequenceRef> mSequences; // those that the project has registered
    bool mDeleteChildClips;
    void Commit(const ITransactionRef& inTransaction) const;
    void DeleteChildClips(const ProjectItemList& inItems, const ITransactionRef& inTransaction) const;
};
}

void DeleteProjectItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    ProjectItemList items;
    IProjectItemContainerRef(mItems)->GetTopLevelItems(items);
    const auto deleteAll = [&] {
        mProject->CommitItemEdit(
            items, [&] { DeleteItemsAction{items}.Commit(inTransaction); }, inTransaction);
        if (mDeleteChildClips) DeleteChildClips(items, inTransaction);
    };
    CommitWithSound(items, deleteAll, inTransaction);
}

void DeleteProjectItemsAction::DeleteChildClips(const ProjectItemList& inItems,
                                                const ITransactionRef& inTransaction) const
{
    const auto findUsed = [&] {
        std::set<IMasterClipRef> used;
        // The items have left their bins by now, but the list still holds them, so their master
        // clips can still be asked.
        VisitMasterClips(inItems, [&](const IMasterClipRef& inMasterClip) {
            if (inMasterClip->HasChildClipsInUse(kMediaType_Any)) used.insert(inMasterClip);
        });
        return used;
    };
    // deleteFrom shares this set by reference and refreshes it after a pass, so the second pass
    // handles only the master clips that the first one left in use.
    std::set<IMasterClipRef> used = findUsed();
    const auto deleteFrom = [&](const std::vector<ISequenceRef>& inSequences) {
        for (const ISequenceRef& sequence : inSequences)
            DeleteChildClipsAction{sequence, used, kMediaType_Any, /*mRipple=*/false}.Commit(inTransaction);
        used = findUsed();
    };
    if (!used.empty()) deleteFrom(mSequences);
    if (used.empty()) return;

    // A sequence that came by an action of a bin is not registered. Only a look at every item finds it.
    std::vector<ISequenceRef> others;
    mProject->GetSequences(others);
    // The first pass has dealt with these already.
    std::erase_if(others,
                  [&](const ISequenceRef& inSequence) { return std::ranges::count(mSequences, inSequence) != 0; });
    deleteFrom(others);
}

IActionRef Project::CreateDeleteItemsAction(const IProjectItemSelectionRef& inSelection, bool inDeleteChildClips)
{
    QELCORE_REQUIRE(inSelection != NULL);
    QELCORE_REQUIRE(IProjectItemContainerRef(inSelection) != NULL);
    std::vector<ISequenceRef> sequences;
    // Taken when the action is made, not when it is committed. Without child clips to delete the
    // list stays empty, as Commit then never reads it.
    if (inDeleteChildClips)
        for (const auto& [sequenceID, sequence] : mSequences) sequences.push_back(sequence);
    return CreateAction(DeleteProjectItemsAction{this, inSelection, std::move(sequences), inDeleteChildClips});
}

}
