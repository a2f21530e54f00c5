#include <CV/Core/IProgress.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/SerializationErrors.h>
#include <CVObjectRegistry.h>
#include <Core/FlatMap.h>
#include <Core/PrefetchMemory.h>
#include <Core/ValueText.h>
#include <Core/WaitingElements.h>
#include <UlvoFoundation/Allocator.h>
#include <Utils/DepthLimits.h>
#include <Utils/ScopedValue.h>
#include <algorithm>
#include <atomic>
#include <deque>
#include <limits>
#include <optional>

namespace CV {
namespace {

Guid GetUID(std::string_view inID) { return inID.size() == kGuidLength ? Guid(inID) : Guid(); }
UInt32 GetNumber(std::string_view inID) { return inID.size() == kGuidLength ? 0 : ParseNumber<UInt32>(inID); }

}

struct ObjectRegistry::Entry {
    ISerializeableRef mObject;
    PackedLines mElement;
    std::unique_ptr<ObjectRegistry> mParts;
    // Where it counts its references, when that is not in itself; only for fetching it ahead.
    const void* mCount = nullptr;
    UInt32 mID = 0;          // 0: it has a GUID
    UInt16 mChainLength = 0; // of objects that hold each other, from this one down
    bool mIsFinished = false;
};

struct ObjectRegistry::Entries {
    // Of the file; number n is entry n - 1, as every writer leaves them.
    std::deque<Entry, Ulvo::StdAllocator<Entry>> mInOrder;
    FlatMap<UInt32, Entry*> mByNumber; // the others
    FlatMap<Guid, Entry*> mByUID;
};

ObjectRegistry::ObjectRegistry(WaitingElements& ioElements, ObjectRegistry* inOuter)
    : mElements(ioElements), mOuter(inOuter), mEntries(std::make_unique<Entries>())
{
}

ObjectRegistry::~ObjectRegistry() = default;

bool ObjectRegistry::RegisterIDObject(std::string_view inID, const ISerializeableRef& inObject)
{
    return Register(GetNumber(inID), GetUID(inID), inObject, nullptr);
}

bool ObjectRegistry::Register(UInt32 inID, const Guid& inUID, ISerializeableRef inObject, ObjectHandle inElement,
                              std::unique_ptr<ObjectRegistry> inParts)
{
    Entry& entry = mEntries->mInOrder.emplace_back(
        Entry{std::move(inObject), inElement ? mElements.Keep(*inElement) : nullptr, std::move(inParts)});
    const bool success =
        inID == 0 ? inUID != Guid() && mEntries->mByUID.Add(inUID, &entry).second : !FindEntry(inID, inUID);
    QELCORE_ASSERT(success);
    if (!success) return false;
    entry.mID = inID;
    if (const Ulvo::IWeakReferenceCapableRef weak{inID == 0 ? entry.mObject.Get() : nullptr})
        entry.mCount = weak->GetReferenceBroker().get();
    if (inID != 0 && inID != mEntries->mInOrder.size()) mEntries->mByNumber.Add(inID, &entry);
    return true;
}

ObjectRegistry::Entry* ObjectRegistry::FindEntry(UInt32 inID, const Guid& inUID)
{
    auto& [inOrder, byNumber, byUID] = *mEntries;
    if (inID != 0 && inID <= inOrder.size() && inOrder[inID - 1].mID == inID) return &inOrder[inID - 1];
    Entry* const* const found = inID == 0 ? byUID.Find(inUID) : byNumber.Find(inID);
    return found ? *found : nullptr;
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

void ObjectRegistry::FindAll(const std::vector<std::string_view>& inIDs, std::vector<ISerializeableRef>& ioObjects)
{
    constexpr std::size_t kFewestAhead = 4, kMostAhead = 32;
    ioObjects.reserve(ioObjects.size() + inIDs.size());
    for (std::size_t index = 0; index < inIDs.size(); ++index) {
        const std::size_t left = inIDs.size() - index;
        if (index % kMostAhead == 0 && left >= kFewestAhead && !mOuter)
            FetchAhead(std::span(inIDs).subspan(index, std::min(left, kMostAhead)));
        const ISerializeableRef& object = ioObjects.emplace_back(Find(inIDs[index]));
        QELCORE_ASSERT(object != NULL);
    }
}

// A file has objects in the order of their GUIDs, so those of one bin lie all over the memory, and one after the other
// each would wait for it three times. This fetches them together, then all that they refer to, and so on. It changes
// nothing, and stops before it costs more than it saves.
void ObjectRegistry::FetchAhead(std::span<const std::string_view> inIDs)
{
    // Measure a change of these with Benchmarks/ClipBenchmark.cpp.
    constexpr std::size_t kLinesForEach = 256;
    constexpr std::size_t kFirstByte = 1;      // brings its whole cache line
    constexpr std::size_t kElementBytes = 256; // of a waiting element's packed lines
    constexpr std::size_t kObjectBytes = 512;  // of a model object
    std::size_t linesLeft = kLinesForEach * inIDs.size();
    std::vector<std::pair<UInt32, Guid>> ids;
    std::vector<const Entry*> entries;
    const auto add = [&](std::string_view inID) {
        // No writer makes one, and reading it again and again would take time without end.
        if (inID.size() > kGuidLength) return;
        const auto& [number, uid] = ids.emplace_back(GetNumber(inID), GetUID(inID));
        if (number == 0) Expect(uid);
    };
    std::ranges::for_each(inIDs, add);
    while (!ids.empty()) {
        entries.clear();
        for (const auto& [number, uid] : ids)
            if (const Entry* const entry = FindEntry(number, uid)) Prefetch(entries.emplace_back(entry), sizeof(Entry));
        ids.clear();
        std::erase_if(entries, [](const Entry* inEntry) { return inEntry->mIsFinished; });
        for (const Entry* const entry : entries) {
            Prefetch(entry->mObject.Get(), kFirstByte);
            if (entry->mCount) Prefetch(entry->mCount, kFirstByte);
            if (entry->mElement) Prefetch(entry->mElement, kElementBytes);
        }
        for (const Entry* const entry : entries) {
            if (!entry->mElement) continue;
            Prefetch(dynamic_cast<const void*>(entry->mObject.Get()), kObjectBytes);
            for (PackedLine line(entry->mElement); line.ReadNext();) {
                if (linesLeft-- == 0) return;
                if (line.mKind == kLine_Reference || line.mKind == kLine_UniqueReference) add(line.mText);
            }
        }
    }
}

void ObjectRegistry::Expect(const Guid& inUID) { mEntries->mByUID.Prefetch(inUID); }

void ObjectRegistry::Finish(Entry& ioEntry)
{
    if (ioEntry.mIsFinished || !ioEntry.mObject) return;
    ioEntry.mIsFinished = true; // a circle that comes back here gets the object as far as it has been read
    Chain& chain = GetChain();
    const StackLimit limit(chain.mStack);
    const ScopedValue length(chain.mLength, UInt32(0));
    ObjectRegistry& registry = ioEntry.mParts ? *ioEntry.mParts : *this;
    std::optional<WaitingElements::Unpacked> element;
    if (ioEntry.mElement) element.emplace(mElements, ioEntry.mElement);
    const ScopedValue object(registry.mObject, element ? element->Get() : nullptr);
    ioEntry.mObject->PostSerializeInFromObject(registry);
    if (ioEntry.mParts) ioEntry.mParts->PostSerializeObjects({});
    static_assert(kLongestChain <= std::numeric_limits<UInt16>::max());
    ioEntry.mChainLength = static_cast<UInt16>(chain.mLength);
}

void ObjectRegistry::PostSerializeObjects(const IProgressRef& inProgress)
{
    ProgressRange range(inProgress, static_cast<SInt64>(mEntries->mInOrder.size()));
    for (std::size_t index = 0; index < mEntries->mInOrder.size(); ++index) {
        Finish(mEntries->mInOrder[index]);
        range.Advance();
    }
}

}
