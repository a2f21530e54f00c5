/*
 * Maps objects to IDs or IDs to objects; Init picks the direction, once, before any lookup. In the
 * first, GetObjectID hands out an ID when it first meets an object and repeats it later. In the
 * second, SetObjectID files objects by ID in a vector or, for IDs far beyond the count, in the map
 * mOthers.
 */
#include <Core/ObjectIDTable.h>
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
    const UInt32 number = mAddresses.Find(GetIdentity(inObject));
    // Numbers from mAddresses start at 1 in the order of adding, so mIDs must grow in step with
    // it.
    if (number != 0) outID = mIDs[number - 1];
    return number != 0;
}

void ObjectIDTable::SetObjectID(const UlvoUnknownRef& inObject, UInt32 inID)
{
    QELCORE_REQUIRE(mInited);
    if (inID == 0) return;
    if (mObjectsToIDs) {
        const bool success = mAddresses.Add(GetIdentity(inObject));
        QELCORE_ASSERT(success);
        if (!success) return;
        mIDs.push_back(inID);
        mObjects.push_back(inObject);
        return;
    }
    // A number is data: only the count of objects may size anything.
    ++mCount;
    // For the first object the limit is 2 * 1 + 1024 = 1026: that ID still goes into the vector,
    // 1027 into mOthers.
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
    // An empty slot proves nothing: 1027 may already be in mOthers when a second object with ID
    // 1028 makes the vector grow past it.
    if (inID <= mObjects.size() && mObjects[inID - 1]) return mObjects[inID - 1];
    const auto found = mOthers.find(inID);
    return found == mOthers.end() ? UlvoUnknownRef() : found->second;
}

}
