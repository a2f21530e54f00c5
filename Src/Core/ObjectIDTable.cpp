#include <Core/ObjectIDTable.h>
#include <algorithm>
#include <cstdint>
#include <qelcore/Debug.h>

namespace CV {
namespace {

// Whichever interface the caller holds, an object has one address.
const void* GetIdentity(const UlvoUnknownRef& inObject) { return dynamic_cast<const void*>(inObject.Get()); }

}

void ObjectIDTable::Init(bool inObjectsToIDs)
{
    QELCORE_REQUIRE(!mInited);
    mObjectsToIDs = inObjectsToIDs;
    mInited = true;
}

UInt32 ObjectIDTable::GetObjectID(const UlvoUnknownRef& inObject)
{
    UInt32 id = 0;
    if (FindObject(inObject, id)) return id;
    id = mNextID++;
    SetObjectID(inObject, id);
    return id;
}

bool ObjectIDTable::FindObject(const UlvoUnknownRef& inObject, UInt32& outID) const
{
    QELCORE_REQUIRE(mInited);
    QELCORE_ASSERT(mObjectsToIDs);
    if (mSlots.empty()) return false;
    const Slot& slot = mSlots[FindSlot(GetIdentity(inObject))];
    if (slot.mID == 0) return false;
    outID = slot.mID;
    return true;
}

void ObjectIDTable::SetObjectID(const UlvoUnknownRef& inObject, UInt32 inID)
{
    QELCORE_REQUIRE(mInited);
    if (inID == 0) return;
    if (mObjectsToIDs) {
        if (mSlots.size() <= 2 * mObjects.size()) Grow();
        Slot& slot = mSlots[FindSlot(GetIdentity(inObject))];
        const bool success = slot.mID == 0;
        QELCORE_ASSERT(success);
        if (!success) return;
        slot = {GetIdentity(inObject), inID};
        mObjects.push_back(inObject);
        return;
    }
    // A number is data: only the count of objects may size anything.
    ++mCount;
    if (inID > mObjects.size() && inID > 2 * mCount + 1024) {
        mOthers[inID] = inObject;
        return;
    }
    if (!mOthers.empty()) mOthers.erase(inID);
    if (mObjects.size() < inID) mObjects.resize(inID);
    mObjects[inID - 1] = inObject;
}

UlvoUnknownRef ObjectIDTable::FindObjectByID(UInt32 inID) const
{
    QELCORE_REQUIRE(mInited);
    QELCORE_ASSERT(!mObjectsToIDs);
    if (mObjectsToIDs || inID == 0) return {};
    if (inID <= mObjects.size() && mObjects[inID - 1]) return mObjects[inID - 1];
    const auto found = mOthers.find(inID);
    return found == mOthers.end() ? UlvoUnknownRef() : found->second;
}

std::size_t ObjectIDTable::FindSlot(const void* inObject) const
{
    std::size_t index = reinterpret_cast<std::uintptr_t>(inObject) * 0x9E3779B97F4A7C15u >> 32 & (mSlots.size() - 1);
    while (mSlots[index].mID != 0 && mSlots[index].mObject != inObject) index = (index + 1) & (mSlots.size() - 1);
    return index;
}

void ObjectIDTable::Grow()
{
    std::vector<Slot> slots(std::max<std::size_t>(16, 4 * mSlots.size()));
    slots.swap(mSlots);
    for (const Slot& slot : slots) {
        if (slot.mID != 0) mSlots[FindSlot(slot.mObject)] = slot;
    }
}

}
