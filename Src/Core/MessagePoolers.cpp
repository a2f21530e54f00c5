/*
 * Maps message IDs to the pooler responsible for them. Poolers are registered by address and not
 * owned, so they must outlive their entries.
 */
#include <Core/MessagePoolers.h>
#include <unordered_map>

namespace CV::MessagePoolerDatabase {

// Filled by start-up alone, so that reading takes no lock.
static std::unordered_map<UInt32, const MessagePoolerBase*>& GetPoolers()
{
    // Never destroyed, so it can still be used while other static objects go.
    static auto& sPoolers = *new std::unordered_map<UInt32, const MessagePoolerBase*>;
    return sPoolers;
}

void RegisterPooler(const MessagePoolerBase* inPooler)
{
    QELCORE_REQUIRE(inPooler != NULL);
    std::vector<UInt32> messageIDs;
    inPooler->GetMessageIDs(messageIDs);
    for (const UInt32 messageID : messageIDs) {
        // The first pooler registered for an ID keeps it.
        const bool success = GetPoolers().emplace(messageID, inPooler).second;
        QELCORE_ASSERT(success);
    }
}

const MessagePoolerBase* FindPooler(UInt32 inMessageID)
{
    const auto found = GetPoolers().find(inMessageID);
    return found == GetPoolers().end() ? nullptr : found->second;
}

void Clear() { GetPoolers().clear(); }

}
