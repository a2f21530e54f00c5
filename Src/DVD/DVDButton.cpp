/*
 * Carries a menu button between the document and the info object that drives it on a live menu.
 * Reading fills the members through Serialize; CompleteLoad then creates the info and hands those
 * members to it, so it has to run after Serialize. Writing goes the other way: the members are
 * first refreshed from the info, if there is one. A button whose info could not be created keeps
 * what it read and writes the same values back.
 */
#include <CV/Core/ClassIDs.h>
#include <Core/CreatableClass.h>
#include <DVD/DVDMenuItem.h>
#include <DVD/StoredNumber.h>

namespace CV {

/// A button on a DVD menu. Its link, its layers and its order are those of its info, and the stored ones without one.
class DVDButton : public DVDMenuItem, public IDVDButton, public ISerializeable {
    ULVO_DERIVED_OBJECT(DVDButton, DVDMenuItem, IDVDButton, ISerializeable, DVDButton)
public:
    static constexpr Guid kInterfaceID{"11BE3657-FA99-463B-979E-8B5909E54D8B"};
    static constexpr StoredClass kStored{"DVDButton", kDVDButtonClassID, 1};

    void Init(const IDVDMenuItemInfoRef& inInfo, const IDVDMenuRef& inParentMenu, const ButtonLink& inLink) override;
    // The members are not updated while an info exists, so code in this class should ask the
    // getters and not read mLink, mYHInfo or mOrder directly.
    ButtonLink GetLink() const override { return mDVDMenuItemInfoRef ? GetInfo()->GetLink() : mLink; }
    ButtonYHInfo GetYHInfo() const override { return mDVDMenuItemInfoRef ? GetInfo()->GetYHInfo() : mYHInfo; }
    ButtonOrderInfo GetOrderInfo() const override { return mDVDMenuItemInfoRef ? GetInfo()->GetOrderInfo() : mOrder; }
    UTF16String GetDefaultText() const override { return GetDefaultItemText(); }
    UTF16String GetText() const override { return GetItemText(); }

    MenuItemType GetMenuItemType() const override;
    IDVDMenuItemRef Clone() const override;
    void CopyAttributesFrom(const IDVDMenuItemRef& inItem, SInt32 inMode) override;
    IDVDTextInfoRef GetTextInfo() const override { return GetInfo(); }
    // Without an info a button counts as having text when its stored text is not empty.
    bool HasText() const override { return mDVDMenuItemInfoRef ? GetInfo()->HasText() : !GetItemText().empty(); }

    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    // Null as long as the button has no info. Callers check first, or run after a step that has
    // set one.
    IDVDButtonInfoRef GetInfo() const { return IDVDButtonInfoRef(mDVDMenuItemInfoRef); }
    DVDMenuItemRef Duplicate() const override { return MakeObject<DVDButton>(*this); }
    // Accepts an info only if it offers the button interface; GetInfo would yield null for any
    // other kind.
    bool CanUse(const IDVDMenuItemInfoRef& inInfo) const override { return bool(IDVDButtonInfoRef(inInfo)); }
    void SerializeLink(StoredPart& ioPart);
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;

    // As the document had them.
    UInt32 mButtonType = kMenuItemType_Button;
    ButtonLink mLink;
    ButtonYHInfo mYHInfo;
    ButtonOrderInfo mOrder;
};

CV_CREATABLE_CLASS(DVDButton)

void DVDButton::Init(const IDVDMenuItemInfoRef& inInfo, const IDVDMenuRef& inParentMenu, const ButtonLink& inLink)
{
    // The base has to take the info first, because the link is stored in the info and not in
    // mLink.
    Initialize(inInfo, inParentMenu);
    GetInfo()->SetLink(inLink);
}

// The type is not stored state of its own but follows from the link. A link of type kLinkType_Menu
// with subtype kLinkSubType_Home gives kMenuItemType_HomeButton, while the same subtype under
// another link type gives a plain kMenuItemType_Button.
MenuItemType DVDButton::GetMenuItemType() const
{
    const ButtonLink link = GetLink();
    if (link.mLinkType != kLinkType_Menu)
        return link.mLinkSubType == kLinkSubType_Play ? kMenuItemType_PlayButton : kMenuItemType_Button;
    switch (link.mLinkSubType) {
    case kLinkSubType_Next: return kMenuItemType_NextButton;
    case kLinkSubType_Previous: return kMenuItemType_PreviousButton;
    case kLinkSubType_Home: return kMenuItemType_HomeButton;
    case kLinkSubType_Return: return kMenuItemType_ReturnButton;
    // Any other menu link, whatever its subtype, counts as a scenes button.
    default: return kMenuItemType_ScenesMenuButton;
    }
}

IDVDMenuItemRef DVDButton::Clone() const
{
    const IDVDMenuItemRef copy = DVDMenuItem::Clone();
    // The copy's info gets the link once more, read through GetLink. Without an info there is none
    // to set it on.
    if (mDVDMenuItemInfoRef) IDVDButtonInfoRef(copy->GetMenuItemInfo())->SetLink(GetLink());
    return copy;
}

void DVDButton::CopyAttributesFrom(const IDVDMenuItemRef& inItem, SInt32 inMode)
{
    // A button without info ignores the request and keeps its stored attributes.
    if (GetInfo()) DVDMenuItem::CopyAttributesFrom(inItem, inMode);
}

void ButtonYHInfo::Serialize(StoredPart& ioPart)
{
    SerializeAsUInt64(ioPart, "TextLayerID", mTextLayerID);
    SerializeAsUInt64(ioPart, "ThumbnailLayerID", mThumbnailLayerID);
    SerializeAsUInt64(ioPart, "SubPictureLayerID", mSubPictureLayerID);
    // The count goes ahead of the layers, since reading needs it to know how many numbered keys to
    // ask for. It starts at 0 when reading, so a missing count means no layers.
    UInt32 count = ioPart.IsWriting() ? static_cast<UInt32>(mImageLayerIDs.size()) : 0;
    SerializeAsUInt64(ioPart, "ImageLayersCount", count);
    for (UInt32 index = 0; index < count; ++index) {
        UInt32 layerID = ioPart.IsWriting() ? mImageLayerIDs[index] : 0;
        if (!SerializeAsUInt64(ioPart, NumberedKey("ImageLayer", index), layerID)) return; // the count is damaged
        // Reading appends, so the list is expected to be empty beforehand. Layers read before a
        // missing key are kept.
        if (ioPart.IsReading()) mImageLayerIDs.push_back(layerID);
    }
}

void DVDButton::Serialize(StoredPart& ioPart)
{
    // A part of another version is neither read nor written, and the members stay as they are.
    if (ioPart.GetVersion() != kStored.mVersion) return;
    if (ioPart.IsReading()) {
        // Type and link are cleared before reading, so that values missing from the document do
        // not leave the defaults or an earlier link behind.
        mButtonType = 0;
        mLink = ButtonLink(LinkType(), LinkSubType());
    } else if (mDVDMenuItemInfoRef) {
        // Brings the members up to date with the info, since the lines below write from the
        // members. Without an info they still hold what was read and go out unchanged.
        mButtonType = GetMenuItemType();
        mLink = GetLink();
        mYHInfo = GetYHInfo();
        mOrder = GetOrderInfo();
    }
    SerializeItem(ioPart);
    SerializeText(ioPart);
    SerializeAsUInt64(ioPart, "ButtonType", mButtonType);
    SerializeLink(ioPart);
    mYHInfo.Serialize(ioPart);
    ioPart.Value("ButtonOrderLeftIndex", mOrder.mLeft);
    ioPart.Value("ButtonOrderRightIndex", mOrder.mRight);
    ioPart.Value("ButtonOrderTopIndex", mOrder.mTop);
    ioPart.Value("ButtonOrderDownIndex", mOrder.mDown);
}

void DVDButton::SerializeLink(StoredPart& ioPart)
{
    SerializeAsUInt64(ioPart, "ButtonLinkType", mLink.mLinkType);
    SerializeAsUInt64(ioPart, "ButtonLinkSubType", mLink.mLinkSubType);
    IDVDLinkableItemRef target = mLink.GetLinkedItem();
    ioPart.Object("ButtonLinkedItem", target);
    // The link is rebuilt as a whole because its target goes in through the constructor, together
    // with the type and subtype just read.
    if (ioPart.IsReading()) mLink = ButtonLink(mLink.mLinkType, mLink.mLinkSubType, target);
}

void DVDButton::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext&)
{
    // If no info can be made the button lives on with its members, which the getters then return
    // and the next save writes.
    if (!CreateInfo(inLoadSupport, mButtonType)) return;
    const IDVDButtonInfoRef info = GetInfo();
    info->SetYHInfo(mYHInfo);
    info->SetOrderInfo(mOrder);
    info->SetLink(mLink);
    if (info->HasText()) RestoreText(SetsJustification::kUnlessZero);
    RestoreBounds();
    // Comes last, so that the info updates with its layers, order, link, text and bounds in place.
    info->Update();
}

}
