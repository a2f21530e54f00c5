#include <CV/Core/IProgress.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/SerializationErrors.h>
#include <CVObjectRegistry.h>
#include <Core/ValueText.h>
#include <algorithm>
#include <atomic>
#include <cstddef>

namespace CV {
namespace {

// Objects that ask for each other read themselves one inside the other, and go one inside the other when the last reference does. A real project has about thirty levels.
constexpr std::ptrdiff_t kLargestStack = 4 << 20;
constexpr UInt32 kLargestDepth = 10000;

Guid GetUID(std::string_view inID) { return inID.size() == 36 ? Guid(inID) : Guid(); }
UInt32 GetNumber(std::string_view inID) { return inID.size() == 36 ? 0 : ParseNumber<UInt32>(inID); }

}

bool ObjectRegistry::RegisterIDObject(std::string_view inID, const ISerializeableRef& inObject)
{
    return Register(GetNumber(inID), GetUID(inID), inObject, nullptr);
}

bool ObjectRegistry::Register(UInt32 inID, const Guid& inUID, const ISerializeableRef& inObject, ObjectHandle inElement)
{
    const bool success = !FindEntry(inID, inUID);
    QELCORE_ASSERT(success);
    Entry& entry = mObjects.emplace_back(Entry{inObject, inElement, success ? inID : 0});
    if (!success) return false;
    if (inID == 0) mByUID.emplace(inUID, &entry);
    else if (inID != mObjects.size()) mByNumber.emplace(inID, &entry);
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
    Entry* const entry = FindEntry(GetNumber(inID), GetUID(inID));
    if (!entry) {
        static std::atomic<bool> sReported{false};
        qelcore::debug::BreakAfterAssertDialog(sReported, "it != mIDObjects.end()");
        return {};
    }
    Finish(*entry);
    mDepth = std::max(mDepth, entry->mDepth + 1);
    if (mDepth > kLargestDepth) throw exIllegalData(u"The document's objects hold each other without end.");
    return entry->mObject;
}

void ObjectRegistry::Finish(Entry& ioEntry)
{
    if (ioEntry.mIsFinished || !ioEntry.mObject) return;
    ioEntry.mIsFinished = true;                      // a circle that comes back here gets the object as far as it has been read
    const char* const stack = static_cast<const char*>(__builtin_frame_address(0));
    if (!mStack) mStack = stack;
    if (mStack - stack > kLargestStack) throw exIllegalData(u"The document's objects ask for each other without end.");
    const ObjectHandle outerObject = std::exchange(mObject, ioEntry.mElement);
    const UInt32 outerDepth = std::exchange(mDepth, 0);
    ioEntry.mObject->PostSerializeInFromObject(*this);
    ioEntry.mDepth = std::exchange(mDepth, outerDepth);
    mObject = outerObject;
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
