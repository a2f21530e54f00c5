#include <UlvoFoundation/ClassFactory.h>
#include <array>
#include <atomic>
#include <mutex>
#include <string>

namespace Ulvo {

struct ClassMapEntry {
    const Guid mClassID;
    const std::string mClassName;
    std::atomic<ClassFactory::Creator> mCreator;
    const ClassMapEntry* const mNext;
};

namespace {

// Entries are only ever added, at the front of a chain: loading makes objects on all cores, and looks them up without a lock.
constinit std::array<std::atomic<ClassMapEntry*>, 1024> sChains{};
constinit std::mutex sRegistration;

std::atomic<ClassMapEntry*>& GetChain(const Guid& inClassID) { return sChains[(inClassID.mData1 ^ inClassID.mData4[7]) % sChains.size()]; }

const ClassMapEntry* Find(const Guid& inClassID)
{
    const ClassMapEntry* entry = GetChain(inClassID).load(std::memory_order_acquire);
    while (entry && entry->mClassID != inClassID) entry = entry->mNext;
    return entry;
}

}

void ClassFactory::RegisterUlvoClass(const Guid& inClassID, std::string_view inClassName, Creator inCreator)
{
    QELCORE_ASSERT(inClassID != Guid(), std::string(inClassName));
    if (inClassID == Guid()) return;
    const std::lock_guard lock(sRegistration);
    if (auto* const known = const_cast<ClassMapEntry*>(Find(inClassID))) {
        QELCORE_ASSERT(known->mClassName == inClassName, known->mClassName + ", " + std::string(inClassName));
        if (known->mClassName == inClassName) known->mCreator = inCreator;
        return;
    }
    auto& chain = GetChain(inClassID);
    chain.store(new ClassMapEntry{inClassID, std::string(inClassName), inCreator, chain.load()}, std::memory_order_release);
}

const ClassMapEntry* ClassFactory::GetClassTokenFromClassID(const Guid& inClassID) { return Find(inClassID); }

Guid ClassFactory::GetClassIDFromClassToken(const ClassMapEntry* inToken) { return inToken ? inToken->mClassID : Guid(); }

UlvoUnknownRef CreateClassInstanceRef(const Guid& inClassID)
{
    const ClassMapEntry* const entry = Find(inClassID);
    if (!entry) throw exClassNotFound();
    UlvoUnknownRef object = entry->mCreator.load()();
    if (!object) throw InterfaceNotFoundException();
    return object;
}

}
