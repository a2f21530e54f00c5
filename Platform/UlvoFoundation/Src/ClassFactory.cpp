/*
 * Maps class IDs to creator functions in a hash table shared by the whole process, and makes
 * objects through it. Registration runs under a mutex, while lookups walk a chain without one.
 * Entries stay at their address for good, which lets a pointer to one serve as the class token.
 */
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
    ClassMapEntry* const mNext;
};

namespace {

// Entries are only ever added, at the front of a chain: loading makes objects on all cores, and looks them up without a
// lock.
constinit std::array<std::atomic<ClassMapEntry*>, 1024> sChains{};
constinit std::mutex sRegistration;

std::atomic<ClassMapEntry*>& GetChain(const Guid& inClassID)
{
    // With mData1 0x12345 and a last byte of 0x0A this is 0x1234F % 1024, chain 847.
    return sChains[(inClassID.mData1 ^ inClassID.mData4[7]) % sChains.size()];
}

ClassMapEntry* Find(const Guid& inClassID)
{
    ClassMapEntry* entry = GetChain(inClassID).load(std::memory_order_acquire);
    while (entry && entry->mClassID != inClassID) entry = entry->mNext;
    return entry;
}

}

void ClassFactory::RegisterUlvoClass(const Guid& inClassID, std::string_view inClassName, Creator inCreator)
{
    QELCORE_ASSERT(inClassID != Guid(), std::string(inClassName));
    if (inClassID == Guid()) return;
    std::unique_lock lock(sRegistration);
    ClassMapEntry* entry = Find(inClassID);
    if (!entry) {
        auto& chain = GetChain(inClassID);
        entry = new ClassMapEntry{inClassID, std::string(inClassName), inCreator, chain.load()};
        // The entry is complete, link included, before this store shows it; the acquire load in
        // Find pairs with it.
        chain.store(entry, std::memory_order_release);
    }
    lock.unlock();
    QELCORE_ASSERT(entry->mClassName == inClassName, std::string(inClassName) + " has the ID of " + entry->mClassName);
    // Registering a known ID again under its name swaps only the creator, so tokens stay valid.
    if (entry->mClassName == inClassName) entry->mCreator = inCreator;
}

const ClassMapEntry* ClassFactory::GetClassTokenFromClassID(const Guid& inClassID) { return Find(inClassID); }

Guid ClassFactory::GetClassIDFromClassToken(const ClassMapEntry* inToken)
{
    return inToken ? inToken->mClassID : Guid();
}

UlvoUnknownRef CreateClassInstanceRef(const Guid& inClassID)
{
    const ClassMapEntry* const entry = Find(inClassID);
    if (!entry) throw exClassNotFound();
    UlvoUnknownRef object = entry->mCreator.load()();
    if (!object) throw InterfaceNotFoundException();
    return object;
}

}
