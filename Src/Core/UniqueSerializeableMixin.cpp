#include <Core/FlatMap.h>
#include <Core/UniqueSerializeableMixin.h>
#include <UlvoFoundation/CriticalSection.h>

namespace CV {

namespace {
struct IdentifierRegister { // the GUIDs of all live objects. Its lock guards their members too
    Ulvo::CriticalSection mCriticalSection;
    FlatMap<Guid, UInt32> mCounts; // how many objects carry one

    void Add(const Guid& inID)
    {
        if (inID != Guid()) ++mCounts.Add(inID).first;
    }
    void Remove(const Guid& inID)
    {
        if (inID != Guid() && --*mCounts.Find(inID) == 0) mCounts.Remove(inID);
    }
};
}

// Never destroyed: objects that live until the process ends still leave it.
static IdentifierRegister& GetRegister()
{
    static IdentifierRegister& sRegister = *new IdentifierRegister;
    return sRegister;
}

UniqueSerializeableMixin::~UniqueSerializeableMixin() { SetUniqueID(Guid()); }

Guid UniqueSerializeableMixin::GetUniqueID()
{
    const Ulvo::CriticalSectionLock lock(GetRegister().mCriticalSection);
    if (mUniqueID == Guid()) SetUniqueID(Guid::CreateUnique());
    return mUniqueID;
}

void UniqueSerializeableMixin::SetUniqueID(const Guid& inID)
{
    const Ulvo::CriticalSectionLock lock(GetRegister().mCriticalSection);
    if (inID == mUniqueID) return;
    GetRegister().Add(inID);
    GetRegister().Remove(mUniqueID);
    mUniqueID = inID;
}

void UniqueSerializeableMixin::MakeIDUnique()
{
    const Ulvo::CriticalSectionLock lock(GetRegister().mCriticalSection);
    if (mUniqueID != Guid() && *GetRegister().mCounts.Find(mUniqueID) > 1) SetUniqueID(Guid::CreateUnique());
}

}
