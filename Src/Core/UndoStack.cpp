#include "UndoStack.h"
#include <Core/CreatableClass.h>
#include <UlvoFoundation/RegistryKey.h>
#include <iterator>

namespace CV {

CV_CREATABLE_CLASS(UndoStack)

IUndoStackRef CreateFreeUndoStack() { return MakeObject<UndoStack>(); }

UndoStack::UndoStack()
{
    Ulvo::RegistryKey settings;
    if (ResultSucceeded(settings.Open(Ulvo::GetRegistrySettingsKey())))
        settings.GetUInt32Value(u"UndoStackDepth", mMaxUndoDepth);
}

void UndoStack::Push(ItemList&& inItem)
{
    mRedoable.clear();
    mUndoable.splice(mUndoable.end(), inItem);
    while (mUndoable.size() > mMaxUndoDepth) mUndoable.pop_front();
}

void UndoStack::Back(UInt32 inCount)
{
    for (; inCount > 0; --inCount) {
        QELCORE_ASSERT(CanGoBack());
        if (!CanGoBack()) return;
        mRedoable.splice(mRedoable.begin(), mUndoable, std::prev(mUndoable.end()));
    }
}

void UndoStack::Forward(UInt32 inCount)
{
    for (; inCount > 0; --inCount) {
        QELCORE_ASSERT(CanGoForward());
        if (!CanGoForward()) return;
        mUndoable.splice(mUndoable.end(), mRedoable, mRedoable.begin());
    }
}

UndoStack::ItemList::const_iterator UndoStack::GetNextUndaobleItem(UInt32 inOffset) const
{
    QELCORE_ASSERT(inOffset < mUndoable.size());
    return inOffset < mUndoable.size() ? std::prev(mUndoable.end(), inOffset + 1) : mUndoable.end();
}

UndoStack::ItemList::const_iterator UndoStack::GetNextRedoableItem(UInt32 inOffset) const
{
    QELCORE_ASSERT(inOffset < mRedoable.size());
    return inOffset < mRedoable.size() ? std::next(mRedoable.begin(), inOffset) : mRedoable.end();
}

void UndoStack::Clear()
{
    mUndoable.clear();
    mRedoable.clear();
}

std::vector<UlvoUnknownRef> UndoStack::GetUndoInfos()
{
    std::vector<UlvoUnknownRef> infos;
    for (const auto* items : {&mUndoable, &mRedoable})
        for (const auto& item : *items) infos.push_back(item.undoInfo);
    return infos;
}

}
