/*
 * Holds the files a plugin depends on as a map from tag to path, guarded by mLock. Changes pass
 * through ChangeDependencies, which tells listeners at once or, between StartChanges and
 * EndChanges, leaves that to the end of the batch. While tracking is on, single changes collect in
 * a second map that replaces the first when tracking ends. The map is stored as a list of
 * Dependency records, and AppendMissingDependencies reports paths not found on disk.
 */
#include <CV/Core/ClassIDs.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <Core/Action.h>
#include <Core/CreatableClass.h>
#include <UlvoFoundation/Path.h>
#include <Utils/PluginDependencyRegistry.h>
#include <Utils/StoredRecord.h>
#include <utility>

namespace CV {

using DependencyRecord = std::pair<UTF16String, UTF16String>; // an entry of the map

// Stores one map entry. The names "Tag" and "Path" are part of the stored form, so data already
// saved depends on them.
class Dependency : public StoredRecord<DependencyRecord> {
    ULVO_OBJECT(Dependency, ISerializeable, Dependency)
public:
    static constexpr Guid kInterfaceID{"5837A664-C781-40D6-B3C0-CACEDF259EF0"};
    using StoredRecord::StoredRecord;
    static constexpr StoredClass kStored{"Dependency", kDependencyClassID, 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override
    {
        ioPart.RequireVersion(1, "Dependency");
        ioPart.Value("Tag", mRecord.first);
        ioPart.Value("Path", mRecord.second);
    }
};
CV_CREATABLE_CLASS(Dependency)

namespace Utils {

namespace {
struct SetDependencyStep {
    IPluginDependencyRegistryRef mRegistry;
    UTF16String mTag, mNewPath, mOldPath;
    void Do() { mRegistry->SetDependency(mTag, mNewPath); }
    void Undo() { mRegistry->SetDependency(mTag, mOldPath); }
};

// The old path is looked up at Commit and not when the action is created, so Undo returns to what
// was there just before the change.
struct SetDependencyAction {
    IPluginDependencyRegistryRef mRegistry;
    UTF16String mTag, mPath;
    void Commit(const ITransactionRef& inTransaction) const
    {
        AddStep(inTransaction, SetDependencyStep{mRegistry, mTag, mPath, mRegistry->GetDependency(mTag)});
    }
};
}

// Applies inChange and updates the batch state under one lock, so no other thread sees one without
// the other. In a batch the change is only marked as pending.
template <class Change>
void PluginDependencyRegistry::ChangeDependencies(bool inNotify, const Change& inChange, const char* inLockName)
{
    {
        const Ulvo::CriticalSectionLock lock(mLock, inLockName);
        inChange();
        mIsChangePending = mIsInBatch;
        inNotify = inNotify && !mIsInBatch;
    }
    // Listeners are called after the lock is released, so they can wait for another thread that
    // uses this registry without a deadlock.
    if (inNotify) OnDependenciesChanged();
}

bool PluginDependencyRegistry::HasDependencies()
{
    const Ulvo::CriticalSectionLock lock(mLock);
    return !mDependencies.empty();
}

// Hands out a copy, which the caller can walk without holding the lock.
void PluginDependencyRegistry::GetDependencies(PluginDependencyMap& outDependencies)
{
    const Ulvo::CriticalSectionLock lock(mLock);
    outDependencies = mDependencies;
}

UTF16String PluginDependencyRegistry::GetDependency(const UTF16String& inTag)
{
    const Ulvo::CriticalSectionLock lock(mLock);
    const auto found = mDependencies.find(inTag);
    // An unknown tag and a tag with an empty path give the same answer.
    return found == mDependencies.end() ? UTF16String() : found->second;
}

void PluginDependencyRegistry::SetDependencies(const PluginDependencyMap& inDependencies, bool inNotify)
{
    ChangeDependencies(inNotify, [&] { mDependencies = inDependencies; });
}

// While tracking is on, the new path goes to mTrackedDependencies, and GetDependency does not show
// it until tracking ends.
void PluginDependencyRegistry::SetDependency(const UTF16String& inTag, const UTF16String& inPath)
{
    ChangeDependencies(/*inNotify=*/true,
                       [&] { (mIsTracking ? mTrackedDependencies : mDependencies)[inTag] = inPath; });
}

void PluginDependencyRegistry::DeleteDependency(const UTF16String& inTag)
{
    ChangeDependencies(/*inNotify=*/true, [&] { (mIsTracking ? mTrackedDependencies : mDependencies).erase(inTag); });
}

IActionRef PluginDependencyRegistry::CreateSetDependencyAction(const UTF16String& inTag, const UTF16String& inPath)
{
    return CreateAction(SetDependencyAction{this, inTag, inPath});
}

// A flag and not a count: batches do not nest, and the first EndChanges ends them.
void PluginDependencyRegistry::StartChanges()
{
    const Ulvo::CriticalSectionLock lock(mLock);
    mIsInBatch = true;
}

void PluginDependencyRegistry::EndChanges()
{
    Ulvo::CriticalSectionLock lock(mLock);
    // mIsInBatch has to be read before it is cleared below. However many changes the batch held,
    // listeners hear once, and not at all if there were none.
    const bool notify = std::exchange(mIsChangePending, false) && mIsInBatch;
    mIsInBatch = false;
    lock.Unlock();
    if (notify) OnDependenciesChanged();
}

bool PluginDependencyRegistry::GetTrackingFlag()
{
    const Ulvo::CriticalSectionLock lock(mLock);
    return mIsTracking;
}

void PluginDependencyRegistry::SetTrackingFlag(bool inTracking)
{
    const Ulvo::CriticalSectionLock lock(mLock);
    // Acts only on the change from on to off. Tags not set while tracking drop out: with a and b
    // known and only a set again, a alone remains. The exchange also empties the tracked map for
    // the next round.
    if (std::exchange(mIsTracking, inTracking) && !inTracking) mDependencies = std::exchange(mTrackedDependencies, {});
}

// Works on a local map, so the lock is not held while ioPart does its work.
void PluginDependencyRegistry::SerializeDependencies(StoredPart& ioPart)
{
    PluginDependencyMap dependencies;
    if (ioPart.IsWriting()) GetDependencies(dependencies);
    SerializePluginDependencies(ioPart, dependencies);
    if (ioPart.IsReading()) SetDependencies(dependencies, /*inNotify=*/false);
}

void SerializePluginDependencies(StoredPart& ioPart, PluginDependencyMap& ioDependencies)
{
    // Map entries have constant keys, so they are copied to plain pairs that reading can fill.
    std::vector<DependencyRecord> records;
    if (ioPart.IsWriting()) records.assign(ioDependencies.begin(), ioDependencies.end());
    SerializeRecords<Dependency>(ioPart, "PluginDependencyMap", "Dependency", records);
    // Of a tag that comes again the first path stays.
    if (ioPart.IsReading()) ioDependencies = {records.begin(), records.end()};
}

void AppendMissingDependencies(const IProjectLoadStatusRef& inStatus, const IPluginDependencyRegistryRef& inRegistry,
                               const UTF16String& inName)
{
    if (!inStatus || !inRegistry) return;
    PluginDependencyMap dependencies;
    // Working from a copy keeps the disk checks below outside the registry's lock.
    inRegistry->GetDependencies(dependencies);
    for (const auto& [tag, path] : dependencies) {
        // An empty path names no file, so it does not count as missing.
        if (path.empty() || Ulvo::PathUtils::ExistsOnDisk(path)) continue;
        const auto entry = MakeObject<PluginDependencyEntry>();
        entry->mRegistry = inRegistry;
        entry->mTag = tag;
        entry->mName = inName;
        inStatus->AddMissingItem(entry);
    }
}

}
}
