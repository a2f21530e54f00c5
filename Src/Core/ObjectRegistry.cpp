#include <CV/Core/IProgress.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/SerializationErrors.h>
#include <CVObjectRegistry.h>
#include <Core/ScopedValue.h>
#include <Core/ValueText.h>
#include <atomic>

namespace CV {
namespace {

Guid GetUID(std::string_view inID) { return inID.size() == 36 ? Guid(inID) : Guid(); }
UInt32 GetNumber(std::string_view inID) { return inID.size() == 36 ? 0 : ParseNumber<UInt32>(inID); }

}

ObjectRegistry::ObjectRegistry(ObjectRegistry* inOuter) : mOuter(inOuter) {}
ObjectRegistry::~ObjectRegistry() = default;

bool ObjectRegistry::RegisterIDObject(std::string_view inID, const ISerializeableRef& inObject)
{
    return Register(GetNumber(inID), GetUID(inID), inObject, nullptr);
}

bool ObjectRegistry::Register(UInt32 inID, const Guid& inUID, const ISerializeableRef& inObject, ObjectHandle inElement,
                              std::unique_ptr<ObjectRegistry> inParts)
{
    Entry& entry = mObjects.emplace_back(Entry{inObject, inElement, std::move(inParts), 0});
    const bool success = inID == 0 ? mByUID.try_emplace(inUID, &entry).second : !FindEntry(inID, inUID);
    QELCORE_ASSERT(success);
    if (!success) return false;
    entry.mID = inID;
    if (inID != 0 && inID != mObjects.size()) mByNumber.emplace(inID, &entry);
    return true;
}

ObjectRegistry::Entry* ObjectRegistry::FindEntry(UInt32 inID, const Guid& inUID)
{
    const auto find = [](const auto& inEntries, const auto& inKey) {
        const auto found = inEntries.find(inKey);
        return found == inEntries.end() ? nullptr : found->second;
    };
    if (inID == 0) return find(mByUID, inUID);
    if (inID <= mObjects.size() && mObjects[inID - 1].mID == inID) return &mObjects[inID - 1];
    return mByNumber.empty() ? nullptr : find(mByNumber, inID);
}

ISerializeableRef ObjectRegistry::Find(std::string_view inID)
{
    const UInt32 number = GetNumber(inID);
    if (mOuter && number == 0) return mOuter->Find(inID);
    Entry* const entry = FindEntry(number, GetUID(inID));
    if (!entry) {
        static std::atomic<bool> sReported{false};
        qelcore::debug::BreakAfterAssertDialog(sReported, "it != mIDObjects.end()");
        return {};
    }
    Finish(*entry);
    AddToChain(GetChain().mLength, entry->mChainLength);
    return entry->mObject;
}

void ObjectRegistry::Finish(Entry& ioEntry)
{
    if (ioEntry.mIsFinished || !ioEntry.mObject) return;
    ioEntry.mIsFinished = true; // a circle that comes back here gets the object as far as it has been read
    Chain& chain = GetChain();
    const StackLimit limit(chain.mStack);
    const ScopedValue length(chain.mLength, UInt32(0));
    ObjectRegistry& registry = ioEntry.mParts ? *ioEntry.mParts : *this;
    const ScopedValue object(registry.mObject, ioEntry.mElement);
    ioEntry.mObject->PostSerializeInFromObject(registry);
    if (ioEntry.mParts) ioEntry.mParts->PostSerializeObjects({});
    ioEntry.mChainLength = chain.mLength;
}

void ObjectRegistry::PostSerializeObjects(const IProgressRef& inProgress)
{
    ProgressRange range(inProgress, static_cast<SInt64>(mObjects.size()));
    for (std::size_t index = 0; index < mObjects.size(); ++index) {
        Finish(mObjects[index]);
        range.Advance();
    }
}

}
