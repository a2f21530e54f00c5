#pragma once
#include "TestSequenceUse.h"
#include <Project/TestHost.h>
#include <Project/TestLoadSupport.h>
#include <Project/TestProject.h>

inline void CollectItems(const CV::IProjectItemRef& inBin, CV::ProjectItemList& ioItems)
{
    for (const CV::IProjectItemRef& item : GetItems(inBin)) {
        ioItems.push_back(item);
        if (CV::IProjectItemContainerRef(item)) CollectItems(item, ioItems);
    }
}

/// Pumps until no media of the project waits for its file, and all listeners have heard everything.
inline void Settle(const CV::IProjectRef& inProject)
{
    if (CV::GetMediaInfoProvider()) HostUse::Require(WaitForMedia(inProject), "A media waits for ever.");
    while (qelcore::threads::PumpMainThread() != 0) {
    }
}

/// Closes a project that nobody else holds, and names the class of each of its objects that is still there.
inline std::set<std::string> Close(CV::IProjectRef& ioProject)
{
    NodeSet nodes = CollectNodes(ioProject);
    // Items that are held count as ones that the host takes to another project.
    std::erase_if(nodes, [](const CV::INodePrivateRef& inNode) { return bool(CV::IProjectItemRef(inNode)); });
    ioProject->ClearPreviewCacheEntries();
    ioProject.Clear();

    // An object goes when the set is its last holder, and may be the last other holder of further ones.
    const auto isHeldOnlyHere = [](const CV::INodePrivateRef& inNode) {
        inNode->AddRef();
        return inNode->Release() == 1;
    };
    const auto areAllGone = [&] {
        while (std::erase_if(nodes, isHeldOnlyHere) != 0) {
        }
        return nodes.empty();
    };
    constexpr std::uint32_t kMostMilliseconds = 2000; // for a worker to let go
    qelcore::threads::PumpMainThreadUntil(areAllGone, kMostMilliseconds);

    std::set<std::string> classes;
    for (const CV::INodePrivateRef& node : nodes) {
        const CV::INodePrivate& object = *node.Get();
        classes.insert(typeid(object).name());
    }
    return classes;
}

/// Goes on with a project that has just been read, as a host does: the pass after the load, a walk, edits and their
/// undo, a copy and a save. Whatever opens must stand all of that. Throws at what doesn't work.
/// Without inSupport, no effect is installed.
inline void UseAsAHost(const CV::IProjectRef& inProject, CV::IProjectLoadSupportRef inSupport = {})
{
    using HostUse::Require;
    if (!inSupport) inSupport = CV::MakeObject<TestLoadSupport>(CV::kProjectLoadType_Open, inProject);
    inProject->GetPostProcessLoadObjectCount();
    inProject->PostProcessLoad(inSupport, {});
    Settle(inProject);

    const CV::IExecutorRef executor(inProject);
    std::vector<CV::ISequenceRef> sequences;
    inProject->GetSequences(sequences);
    for (const CV::ISequenceRef& sequence : sequences) {
        HostUse::LookAtSequence(sequence);
        HostUse::EditSequence(sequence, executor);
    }

    const CV::IProjectItemRef root = inProject->GetRootProjectItem();
    CV::ProjectItemList items;
    CollectItems(root, items);
    for (const CV::IProjectItemRef& item : items) {
        item->GetItemPath();
        const CV::IClipProjectItemRef clipItem(item);
        if (clipItem && clipItem->GetMasterClip()) HostUse::LookAtMasterClip(clipItem->GetMasterClip());
        executor->Execute(CV::IProjectItemActionsRef(item)->CreateRenameItemAction(u"Renamed"));
        Require(item->GetName() == u"Renamed", "An item can't be renamed.");
    }
    const CV::ProjectItemList originals = GetItems(root);
    for (const CV::IProjectItemRef& item : originals) Add(inProject, root, {item->Clone()});
    Delete(inProject, originals);
    executor->Undo(executor->GetUndoableActionCount());
    Settle(inProject);

    CV::IProjectRef copy = CV::GetCorvel()->CloneProject(inProject, {});
    Require(bool(copy), "The project can't be copied.");
    copy->PostProcessLoad(CV::MakeObject<TestLoadSupport>(CV::kProjectLoadType_NewTrackIDs, copy), {});
    std::string text;
    Require(Ulvo::ResultSucceeded(inProject->Save({}, text)), "The project can't be saved.");
}
