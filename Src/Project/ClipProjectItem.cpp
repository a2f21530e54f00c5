/*
 * Makes a master clip an entry in a bin and keeps the two linked both ways. New items,
 * replacements and clones all take their master clip through HoldMasterClip, which also mends the
 * link back from clip to item. Loading fills the reference directly, so CompleteLoad makes that
 * link afterwards. Messages from the master clip are passed on as messages of the item, and a
 * replacement inside a project goes through CommitItemEdit.
 */
#include <CV/Clip/IMasterClip.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <Clip/IMasterClipPrivate.h>
#include <Core/CreatableClass.h>
#include <Project/Project.h>
#include <Project/ProjectItemActions.h>
#include <Utils/ExpectVersion.h>

namespace CV {

// The entry of a bin for a master clip, whose name, changes and parts are its own.
class ClipProjectItem : public IClipProjectItem, public ProjectItemActions, public ISerializeable {
    ULVO_WEAK_OBJECT(ClipProjectItem, IClipProjectItem, ProjectItemActions, ISerializeable, ClipProjectItem)
public:
    static constexpr Guid kInterfaceID{"6424F91C-5620-4E3B-8D81-CC36E23D9BF2"};
    void Init(const IMasterClipRef& inMasterClip);
    void SetMasterClip(const IMasterClipRef& inNewMasterClip);
    IMasterClipRef GetMasterClip() const override { return mMasterClip.Get(); }
    IActionRef CreateReplaceMasterClipAction(const IMasterClipRef& inMasterClip) override;
    ProjectItemType GetType() const override { return kProjectItemType_Clip; }
    UTF16String GetName() const override { return mMasterClip ? mMasterClip->GetName() : ProjectItem::GetName(); }
    IProjectItemRef Clone() const override;
    // Renames the same object that GetName reads from. With a master clip the item's own name is
    // hidden, and changing it would have no visible effect.
    IActionRef CreateRenameItemAction(const UTF16String& inName) override
    {
        return mMasterClip ? mMasterClip->CreateSetNameAction(inName)
                           : ProjectItemActions::CreateRenameItemAction(inName);
    }
    static constexpr StoredClass kStored{"ClipProjectItem", kClipProjectItemClassID, 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    void HoldMasterClip(const IMasterClipRef& inMasterClip);
    // Tells the master clip which item holds it.
    void TellMasterClip();
    void VisitParts(const PartVisitor& inVisit) override { inVisit(mMasterClip); }
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;
    void OnChildMessage(const Message& inMessage) override;
    ChildRef<IMasterClip> mMasterClip{this}; // empty only where a damaged document lacks it
};
CV_CREATABLE_CLASS(ClipProjectItem)
using ClipProjectItemRef = InterfaceRef<ClipProjectItem>;

namespace {
struct ReplaceMasterClipAction {
    ClipProjectItemRef mItem;
    IMasterClipRef mMasterClip;
    void Commit(const ITransactionRef& inTransaction) const
    {
        using SetMasterClip = SetValueAction<&ClipProjectItem::GetMasterClip, &ClipProjectItem::SetMasterClip>;
        const auto replace = [&] { SetMasterClip(mItem, mMasterClip).Commit(inTransaction); };
        // Another master clip can bring in or take away sequences, so the project has to compare
        // them around the replacement. An item outside a project has nothing to register, and the
        // bare step is enough.
        if (const ProjectRef project(mItem->HoldRoot()); project)
            project->CommitItemEdit({mItem}, replace, inTransaction);
        else replace();
    }
};
}

IProjectItemRef ProjectItemFactory::CreateClipProjectItem(const IMasterClipRef& inMasterClip)
{
    const auto item = MakeObject<ClipProjectItem>();
    item->Init(inMasterClip);
    return item;
}

void ClipProjectItem::Init(const IMasterClipRef& inMasterClip)
{
    QELCORE_REQUIRE(inMasterClip != NULL);
    HoldMasterClip(inMasterClip);
    // GetName reads this copy only while there is no master clip.
    SetName(inMasterClip->GetName());
}

void ClipProjectItem::HoldMasterClip(const IMasterClipRef& inMasterClip)
{
    // Holds on to the former master clip, which might otherwise be gone before its link can be
    // cleared.
    const IMasterClipRef former = mMasterClip;
    mMasterClip = inMasterClip;
    // Clears the link only if it still names this item. If a second item has taken over the same
    // master clip, the link names that one and must stay. When the clip is replaced by itself, the
    // link is cleared here and set again by the next call, so the order matters.
    if (former && former->GetProjectItem() == this) IMasterClipPrivateRef(former)->SetProjectItem({});
    TellMasterClip();
}

void ClipProjectItem::TellMasterClip()
{
    // The link back is weak because the item already owns the master clip; two strong references
    // would keep each other alive.
    if (mMasterClip)
        IMasterClipPrivateRef(mMasterClip.Get())->SetProjectItem(Ulvo::WeakReference(IProjectItemRef(this)));
}

void ClipProjectItem::SetMasterClip(const IMasterClipRef& inNewMasterClip)
{
    QELCORE_CONTRACT(inNewMasterClip, "inNewMasterClip", qelcore::config::kInputContractViolation);
    HoldMasterClip(inNewMasterClip);
    // Sent after the exchange, so that listeners who ask the item get the new master clip.
    Notify(ProjectItemClipChangedMessage(this));
}

IActionRef ClipProjectItem::CreateReplaceMasterClipAction(const IMasterClipRef& inMasterClip)
{
    QELCORE_REQUIRE(inMasterClip != NULL);
    return CreateAction(ReplaceMasterClipAction{this, inMasterClip});
}

IProjectItemRef ClipProjectItem::Clone() const
{
    const auto item = MakeObject<ClipProjectItem>();
    item->CopyInit(*this);
    // The master clip is cloned as well and not shared, since it can name only one item as its
    // holder. If it is missing, the clone goes without one too.
    if (mMasterClip) item->HoldMasterClip(mMasterClip->Clone());
    return item;
}

void ClipProjectItem::Serialize(StoredPart& ioPart)
{
    ExpectVersion(ioPart.GetVersion(), GetVersion());
    // Writes straight into the child reference and bypasses HoldMasterClip, so the master clip
    // does not yet know its item after this.
    ioPart.Object("MasterClip", mMasterClip);
    QELCORE_ASSERT(mMasterClip.Get() != NULL);
    ProjectItem::Serialize(ioPart);
}

void ClipProjectItem::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    ProjectItemActions::CompleteLoad(inLoadSupport, ioContext);
    // Makes up for the link that Serialize leaves out. A damaged document may have no master clip,
    // which TellMasterClip allows for.
    TellMasterClip();
}

void ClipProjectItem::OnChildMessage(const Message& inMessage)
{
    // A new name is announced as a rename. Changes of clip, logging info and capture settings are
    // all announced as a changed clip, and other messages end here.
    if (MessageCast<MasterClipNameChangedMessage>(inMessage)) Notify(ProjectItemRenamedMessage(this));
    else if (MessageCast<MasterClipClipChangedMessage>(inMessage) ||
             MessageCast<MasterClipLoggingInfoChangedMessage>(inMessage) ||
             MessageCast<MasterClipCaptureSettingsChangedMessage>(inMessage))
        Notify(ProjectItemClipChangedMessage(this));
}

}
