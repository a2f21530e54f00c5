#pragma once
#include "TestSequenceEdits.h"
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

/// Whether an object that can have one owner only has several.
inline bool HasSharedPart(const CV::IProjectRef& inProject)
{
    using namespace CV;
    const auto hasOneOwner = [](const INodePrivateRef& inNode) {
        return IClipRef(inNode) || IChildClipRef(inNode) || ITrackGroupRef(inNode) || ITimeRemappingRef(inNode) ||
               IComponentChainRef(inNode) || IComponentRef(inNode) || IComponentParamRef(inNode) ||
               IMarkersRef(inNode) || IMarkerRef(inNode) || IDVDMarkersRef(inNode) || IDVDMarkerRef(inNode) ||
               IMediaStreamRef(inNode);
    };
    NodeSet owned;
    for (const INodePrivateRef& node : CollectNodes(inProject)) {
        NodeList children;
        NodeRef(node)->Node::GetChildren(/*inDocumentOnly=*/false, children);
        for (const INodePrivateRef& child : children)
            if (!owned.insert(child).second && hasOneOwner(child)) return true;
    }
    return false;
}

namespace HostUse {

/// Edits the items of the bins, and takes all of that back.
inline void EditBins(const IProjectRef& inProject, Choices& ioChoices)
{
    const IExecutorRef executor(inProject);
    const IProjectItemRef root = inProject->GetRootProjectItem();
    ProjectItemList items;
    CollectItems(root, items);
    for (const IProjectItemRef& item : items) {
        item->GetItemPath();
        const IClipProjectItemRef clipItem(item);
        if (const IMasterClipRef masterClip = clipItem ? clipItem->GetMasterClip() : IMasterClipRef()) {
            LookAtMasterClip(masterClip);
            if (ioChoices.Takes()) EditMasterClip(masterClip, executor);
        }
        executor->Execute(IProjectItemActionsRef(item)->CreateRenameItemAction(u"Renamed"));
        Require(item->GetName() == u"Renamed", "An item can't be renamed.");
    }
    const ProjectItemList originals = GetItems(root);
    for (const IProjectItemRef& item : originals)
        if (ioChoices.Takes()) Add(inProject, root, {item->Clone()});
    if (ioChoices.Takes()) Delete(inProject, originals);
    executor->Undo(executor->GetUndoableActionCount());
}

/// Takes all items of a copy of the project into it, and takes that back.
inline void ImportCopy(const IProjectRef& inProject)
{
    const IProjectRef copy = GetCorvel()->CloneProject(inProject, {});
    Require(bool(copy), "The project can't be copied.");
    copy->PostProcessLoad(MakeObject<TestLoadSupport>(kProjectLoadType_NewTrackIDs, copy), {});
    const ProjectItemList items = GetItems(copy->GetRootProjectItem());
    if (items.empty()) return;
    IExecutorRef(copy)->Execute(copy->CreateDeleteItemsAction(Select(items), /*inDeleteChildClips=*/false));
    IExecutorRef(copy)->Clear();
    Add(inProject, inProject->GetRootProjectItem(), items);
    IExecutorRef(inProject)->Undo();
}

}

/// Goes on with a project that has just been read, as a host does: the pass after the load, a walk, edits and their
/// undo, an import and a save, whose text it answers. Whatever opens must stand all of that. Throws at what doesn't
/// work. Without inSupport, no effect is installed.
inline std::string UseAsAHost(const CV::IProjectRef& inProject, CV::IProjectLoadSupportRef inSupport = {},
                              HostUse::Choices inChoices = {})
{
    using HostUse::Require;
    if (!inSupport) inSupport = CV::MakeObject<TestLoadSupport>(CV::kProjectLoadType_Open, inProject);
    inProject->GetPostProcessLoadObjectCount();
    inProject->PostProcessLoad(inSupport, {});
    Settle(inProject);
    if (inChoices.Takes()) Require(!HasSharedPart(inProject), "Two objects share a part.");

    std::vector<CV::ISequenceRef> sequences;
    inProject->GetSequences(sequences);
    for (const CV::ISequenceRef& sequence : sequences) {
        HostUse::LookAtSequence(sequence);
        HostUse::SequenceEdits(sequence, CV::IExecutorRef(inProject), inChoices).TryAll();
    }
    HostUse::EditBins(inProject, inChoices);
    if (inChoices.Takes()) HostUse::ImportCopy(inProject);
    Settle(inProject);

    std::string text;
    Require(Ulvo::ResultSucceeded(inProject->Save({}, text)), "The project can't be saved.");
    return text;
}
