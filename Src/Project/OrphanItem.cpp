#include <Core/Executor.h>
#include <Project/ProjectItem.h>
#include <Project/ProjectItemParent.h>

namespace CV {

/// Holds project items that belong to no project. It is the root of their nodes, so their edits go into its own
/// history. It is never stored, and doesn't pass on the messages of its items.
class OrphanItem : public IOrphanItem, public Node, public ProjectItemParent {
    ULVO_OBJECT(OrphanItem, Ulvo::AsUnknown<IOrphanItem>, IOrphanItem, Node, OrphanItem)
public:
    static constexpr Guid kInterfaceID{"92C5E70B-1D84-4F6A-B3E9-6A40F8D17C25"};

    OrphanItem() : Node("OrphanItem"), ProjectItemParent(static_cast<Node*>(this)) {}
    ~OrphanItem() override { SetRootNode(nullptr); }

    void Init()
    {
        mExecutor = Executor::Create();
        SetRootNode(this);
    }

    void AddItem(const IProjectItemRef& inItem) override { InsertItem(inItem); }
    void RemoveItem(const IProjectItemRef& inItem) override { ProjectItemParent::RemoveItem(inItem); }
    void GetItems(ProjectItemList& outItems) const override { ProjectItemParent::GetItems(outItems); }

    IExecutorRef GetExecutor() override { return mExecutor.Get(); }
    ConstString GetProjectKey() override { return u"orphans"; }
    void GetChildren(bool inDocumentOnly, NodeList& outChildren) override
    {
        if (!inDocumentOnly) outChildren.emplace_back(mExecutor.Get());
        for (const IProjectItemRef& item : mItems) outChildren.emplace_back(item);
    }

private:
    ChildRef<Executor> mExecutor{this};
};

IOrphanItemRef OrphanItemFactory::CreateOrphanItem()
{
    const auto orphanItem = MakeObject<OrphanItem>();
    orphanItem->Init();
    return orphanItem;
}

}
