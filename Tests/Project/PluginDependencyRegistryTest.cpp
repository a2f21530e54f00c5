/*
 * Exercises the map from plugin names to paths: its change notices, its tracking, its undoable
 * action, the report of missing files and its storage in documents. A small subclass counts the
 * notices and returns the map by value, so that tests can compare it whole. Batches and tracking
 * both depend on the order of calls: changes are held between start and end, and a map collected
 * by tracking takes effect when tracking is turned off.
 */
#include "TestLoadSupport.h"
#include <Core/CreatableClass.h>
#include <Core/Executor.h>
#include <Core/OutputValue.h>
#include <Project/TestLoadSupport.h>
#include <UlvoFoundation/TestFolder.h>
#include <Utils/PluginDependencyRegistry.h>
#include <gtest/gtest.h>

using namespace CV;

namespace {

class Registry : public Utils::PluginDependencyRegistry {
    ULVO_OBJECT(Registry, PluginDependencyRegistry)
public:
    void OnDependenciesChanged() override { ++mChanges; }
    PluginDependencyMap Get()
    {
        PluginDependencyMap dependencies;
        GetDependencies(dependencies);
        return dependencies;
    }
    int mChanges = 0;
};

TEST(PluginDependencyRegistryTest, ChangesAreToldOnceForEachBatch)
{
    const auto registry = MakeObject<Registry>();
    registry->SetDependency(u"blur", u"old");
    registry->SetDependency(u"blur", u"new");
    // Outside a batch each call is told at once, even when it replaces the path of the same
    // plugin.
    EXPECT_EQ(registry->mChanges, 2);
    EXPECT_EQ(registry->Get(), (PluginDependencyMap{{u"blur", u"new"}}));
    registry->StartChanges();
    registry->SetDependency(u"glow", u"path");
    registry->DeleteDependency(u"blur");
    EXPECT_EQ(registry->mChanges, 2);
    registry->EndChanges();
    // This end has no start to match and must not tell again. The empty batch after it tells
    // nothing either, so the count goes from 2 to 3 for the one batch that held changes.
    registry->EndChanges();
    registry->StartChanges();
    registry->EndChanges();
    EXPECT_EQ(registry->mChanges, 3);
    // Passing false replaces the map without a notice, so the count stays at 3.
    registry->SetDependencies({}, false);
    EXPECT_FALSE(registry->HasDependencies());
    EXPECT_EQ(registry->mChanges, 3);
}

TEST(PluginDependencyRegistryTest, TrackingCollectsANewMapWhileTheOldOneIsRead)
{
    const auto registry = MakeObject<Registry>();
    registry->SetDependencies({{u"blur", u"1"}, {u"glow", u"2"}}, true);
    // Turned off first, so that turning it on begins a fresh collection.
    registry->SetTrackingFlag(false);
    registry->SetTrackingFlag(true);
    registry->SetDependency(u"glow", u"3");
    // Reads still see the old map, so glow is "2" although "3" has been collected.
    EXPECT_EQ(registry->GetDependency(u"glow"), u"2");
    registry->SetTrackingFlag(false);
    // The collected map replaces the old one and is not merged into it: blur was not set during
    // tracking and is gone.
    EXPECT_EQ(registry->Get(), (PluginDependencyMap{{u"glow", u"3"}}));
}

TEST(PluginDependencyRegistryTest, ActionPutsBackThePathBefore)
{
    const auto registry = MakeObject<Registry>();
    const auto executor = Executor::Create();
    for (const auto* const path : {u"1", u"2"}) executor->Execute(registry->CreateSetDependencyAction(u"blur", path));
    executor->Undo();
    EXPECT_EQ(registry->GetDependency(u"blur"), u"1");
    executor->Redo();
    EXPECT_EQ(registry->GetDependency(u"blur"), u"2");
    executor->Undo(2);
    // Undoing the first action leaves an entry with an empty path, since that is what is put back
    // for a plugin that had none.
    EXPECT_EQ(registry->Get(), (PluginDependencyMap{{u"blur", u""}}));
}

TEST(PluginDependencyRegistryTest, HostHearsOfMissingPluginsAlone)
{
    const TestFolder folder;
    const auto registry = MakeObject<Registry>();
    // Just a and d name files that do not exist. An empty path, as for b, does not count as
    // missing, and the file of c has been written.
    registry->SetDependencies({{u"a", folder.GetPath("gone")},
                               {u"b", {}},
                               {u"c", folder.Write("there", "")},
                               {u"d", folder.GetPath("gone too")}},
                              true);
    const auto status = MakeObject<TestLoadStatus>();
    Utils::AppendMissingDependencies(status, registry, u"Title");
    // An empty status or an empty registry is accepted and adds nothing, so the count below stays
    // at two.
    Utils::AppendMissingDependencies({}, registry, u"Title");
    Utils::AppendMissingDependencies(status, {}, u"Title");
    const std::vector<InterfaceRef<PluginDependencyEntry>> entries(status->mMissingItems.begin(),
                                                                   status->mMissingItems.end());
    ASSERT_EQ(entries.size(), 2u);
    EXPECT_EQ(entries[0]->mTag, u"a");
    EXPECT_EQ(entries[1]->mTag, u"d");
    EXPECT_EQ(entries[1]->mName, u"Title");
    EXPECT_EQ(entries[1]->mRegistry, registry);
}

class Owner : public ISerializeable { // keeps a plain map
    ULVO_OBJECT(Owner, ISerializeable, Owner)
public:
    static constexpr Guid kInterfaceID{"AA7C6E30-A60B-4FC1-B839-32AB35F58755"};
    static constexpr StoredClass kStored{"Owner", kInterfaceID, 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override { Utils::SerializePluginDependencies(ioPart, mDependencies); }
    PluginDependencyMap mDependencies;
};

TEST(PluginDependencyRegistryTest, DocumentsKeepTheMap)
{
    RegisterClasses();
    for (const PluginDependencyMap& dependencies :
         {PluginDependencyMap{}, PluginDependencyMap{{u"b", u"2"}, {u"a", u"1"}}}) {
        const auto owner = MakeObject<Owner>(), copy = MakeObject<Owner>();
        owner->mDependencies = dependencies;
        // The old entry must vanish on restoring, even when the stored map is empty; merging would
        // leave it behind.
        copy->mDependencies = {{u"old", u"0"}};
        OutputValueTree(*owner.Get()).Restore(*copy.Get());
        EXPECT_EQ(copy->mDependencies, dependencies);
    }
}

}
