#pragma once
#include <CV/DVD/DVDMenuActions.h>
#include <functional>
#include <optional>

namespace CV {

/// What an edit works on. It is found anew for every do and undo.
struct DVDMenuTarget {
    IDVDMenuRef mMenu;
    IDVDMenuItemRef mItem;     // empty for an edit of the menu itself
    IDVDTextInfoRef mTextInfo; // only for an edit of looks; empty too if the item has no info
};

/// Where in a sequence's layout tree an edit finds its target.
struct DVDMenuPlace {
    enum Needs { kMenu, kItem, kText };
    Needs mNeeds;
    DVDMenuType mMenuType;
    UInt32 mMenuIndex;
    UInt32 mItemIndex = 0;

    /// Reports what is missing in the sequence. An empty sequence is not reported.
    std::optional<DVDMenuTarget> Find(const ISequenceRef& inSequence) const;
};

/// One edit of a menu or an item. That of an item sends DVDLayoutTreeChangedMessage after each do and undo.
struct DVDMenuChange {
    using Call = std::function<void(const DVDMenuTarget& inTarget)>;
    DVDMenuPlace mPlace;
    Call mDo{}, mUndo{}; // an empty one changes nothing
    /// Whether the item is selected while undo changes it.
    bool mSelectsOnUndo = false;
    /// For an edit that reads the former state at the commit: completes the copy that goes into the step.
    std::function<void(const DVDMenuTarget& inTarget, DVDMenuChange& ioChange)> mAtCommit{};
};

}
