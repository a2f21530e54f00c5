/*
 * Checks that two messages about the same project pool into one that tells the net change. A table
 * gives the places added and removed by an earlier and a later message, and what must remain once
 * PoolMessages has merged them and FinishMessage has tidied the result. A second test does the
 * same for the list of renamed items.
 */
#include <Project/ProjectMessagePoolers.h>
#include <gtest/gtest.h>

namespace {

struct Item : CV::IProjectItem {
    ULVO_OBJECT(Item, CV::IProjectItem)
public:
    explicit Item(CV::ProjectItemType inType, Item* inParent = nullptr) : mType(inType), mParent(inParent) {}
    CV::ProjectItemType GetType() const override { return mType; }
    CV::UTF16String GetName() const override { return {}; }
    CV::UTF16String GetItemPath() const override { return {}; }
    CV::IProjectItemRef GetParent() const override { return mParent; }
    // Climbs from inItem through its parents until it meets this item or runs out of them, so an
    // item contains itself and null is contained in nothing. kRoot contains kClip by way of kBin.
    bool Contains(const CV::IProjectItemRef& inItem) const override
    {
        return inItem && (inItem.Get() == this || Contains(inItem->GetParent()));
    }
    CV::IProjectItemRef Clone() const override { return {}; }
    const CV::ProjectItemType mType;
    Item* const mParent;
};

const auto kRoot = Ulvo::MakeObject<Item>(CV::kProjectItemType_Root),
           kBin = Ulvo::MakeObject<Item>(CV::kProjectItemType_Bin, kRoot.Get()),
           kClip = Ulvo::MakeObject<Item>(CV::kProjectItemType_Clip, kBin.Get()),
           kTarget = Ulvo::MakeObject<Item>(CV::kProjectItemType_Bin, kRoot.Get()),
           kOther = Ulvo::MakeObject<Item>(CV::kProjectItemType_Clip, kRoot.Get());

using Places = std::vector<CV::ProjectItemPlace>;
// A place names its own parent, which may differ from GetParent: kClip's parent is kBin for good,
// yet kClipInRoot puts it into the root. Merging must therefore go by the place, or kClipInRoot
// would vanish beside kBinInRoot.
const CV::ProjectItemPlace kBinInRoot{kBin, kRoot}, kBinInTarget{kBin, kTarget}, kClipInBin{kClip, kBin},
    kClipInRoot{kClip, kRoot}, kOtherInRoot{kOther, kRoot};

CV::ProjectStructureChangedMessage MakeMessage(const Places& inAdded, const Places& inRemoved)
{
    CV::ProjectStructureChangedMessage message;
    message.mAdded = inAdded;
    message.mRemoved = inRemoved;
    return message;
}

}

TEST(ProjectMessagePoolers, MergeChangesOfTheStructure)
{
    // What lies in a bin that itself comes or goes is not told separately. Into a bin that moves:
    // the clip goes from the root to the bin, then the bin from the root to the target. kClipInBin
    // is dropped because kBinInTarget brings the clip along, and both removals from the root stay.
    const struct {
        const char* mWhat;
        Places mAdded, mRemoved, mLaterAdded, mLaterRemoved, mAllAdded, mAllRemoved;
    } cases[] = {
        {"added and removed again", {kClipInBin, kOtherInRoot}, {}, {}, {kClipInBin}, {kOtherInRoot}, {}},
        {"removed and put back", {}, {kClipInBin}, {kClipInBin}, {}, {}, {}},
        {"moved", {}, {kClipInBin}, {kClipInRoot}, {}, {kClipInRoot}, {kClipInBin}},
        {"into a new bin", {kBinInRoot}, {}, {kClipInBin, kOtherInRoot}, {}, {kBinInRoot, kOtherInRoot}, {}},
        {"and then its bin", {kClipInBin, kOtherInRoot}, {}, {kBinInRoot}, {}, {kOtherInRoot, kBinInRoot}, {}},
        {"into a bin that moves",
         {kClipInBin},
         {kClipInRoot},
         {kBinInTarget},
         {kBinInRoot},
         {kBinInTarget},
         {kClipInRoot, kBinInRoot}},
        {"out of a bin that is removed", {}, {kClipInBin}, {}, {kBinInRoot}, {}, {kBinInRoot}},
        {"out of a bin that comes", {kBinInRoot}, {}, {kClipInRoot}, {kClipInBin}, {kBinInRoot, kClipInRoot}, {}},
        {"into a bin that is removed", {kClipInBin}, {kClipInRoot}, {}, {kBinInRoot}, {}, {kClipInRoot, kBinInRoot}},
        {"named by both", {kClipInBin}, {kOtherInRoot}, {kClipInRoot}, {kOtherInRoot}, {kClipInRoot}, {kOtherInRoot}},
    };
    for (const auto& each : cases) {
        const auto message =
            std::make_shared<CV::ProjectStructureChangedMessage>(MakeMessage(each.mAdded, each.mRemoved));
        const auto later =
            std::make_shared<CV::ProjectStructureChangedMessage>(MakeMessage(each.mLaterAdded, each.mLaterRemoved));
        // The earlier message takes in the later one and is handed back. Another pooler object
        // finishes it, so the merge may keep nothing in the pooler.
        EXPECT_EQ(CV::ProjectStructureChangedMessagePooler().PoolMessages(message, later), message);
        CV::ProjectStructureChangedMessagePooler().FinishMessage(*message);
        EXPECT_EQ(message->mAdded, each.mAllAdded) << each.mWhat;
        EXPECT_EQ(message->mRemoved, each.mAllRemoved) << each.mWhat;
    }
}

TEST(ProjectMessagePoolers, ListEveryRenamedItemOnce)
{
    const auto message = std::make_shared<CV::ProjectItemRenamedMessage>(kClip);
    for (const auto& item : {kOther, kClip})
        CV::ProjectItemRenamedMessagePooler().PoolMessages(message,
                                                           std::make_shared<CV::ProjectItemRenamedMessage>(item));
    CV::ProjectItemRenamedMessagePooler().FinishMessage(*message);
    // kClip was there from the start and stays first; its second mention adds nothing.
    EXPECT_EQ(message->mItems, (CV::ProjectItemList{kClip, kOther}));
}
