/*
 * Tests how the library starts and stops: starts are counted, the last stop takes everything down,
 * and a start that fails can be repeated. Some tests hold on to the central object or the model
 * lock across a stop to see what outlives it. Others call in the wrong order on purpose and
 * compare the reports. The class table tests create registered classes by their ID.
 */
#include <CV/Core/ChangeMessage.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/IProgress.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Corvel/Corvel.h>
#include <CV/FileCache/IFileCache.h>
#include <CV/Media/IPreviewCache.h>
#include <CV/Project/IProject.h>
#include <Core/CreatableClass.h>
#include <Core/MessagePoolers.h>
#include <Corvel/TestLibrary.h>
#include <UlvoFoundation/ClassFactory.h>
#include <UlvoFoundation/File.h>
#include <UlvoFoundation/Path.h>
#include <UlvoFoundation/TestFolder.h>
#include <UlvoMessaging/Station.h>
#include <UlvoUnitTesting/TestRegistry.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>
#include <qelcore/Threads.h>
#include <stdexcept>
#include <thread>

using namespace CV;

// The pooler of one message type stands for the whole start: it is registered by Initialize and
// gone after the last Shutdown.
static bool IsStarted() { return MessagePoolerDatabase::FindPooler(ChangeIndexChangedMessage::GetID()) != nullptr; }

TEST(StartUpTest, StopsWithTheLastUser)
{
    for (int round = 0; round < 3; ++round) {
        Initialize();
        Initialize();
        // A plain pointer, because a reference would itself keep the object alive and spoil the
        // comparison.
        const auto* const corvel = GetCorvel().Get();
        Shutdown();
        EXPECT_TRUE(IsStarted());
        EXPECT_EQ(GetCorvel().Get(), corvel);
        Shutdown();
        EXPECT_FALSE(IsStarted());
    }
    EXPECT_EQ(Ulvo::TestRegistry::CreateTests().size(), 1u); // one tree of self-tests, however often it was started
}

TEST(StartUpTest, CentralObjectLivesAsLongAsSomebodyHoldsIt)
{
    static const ImmutableString kKey = ImmutableString::CreateStatic("Test.Key");
    Initialize();
    ICorvelRef corvel = GetCorvel();
    IPropertiesRef(corvel)->SetValue(kKey, 5, true);
    Shutdown();
    Initialize();
    // Finds the 5 again because corvel carried the object over the stop.
    EXPECT_EQ(GetPreference(kKey, 0), 5);
    // Drops the last reference outside the library, so the next stop deletes the object and the
    // value with it.
    corvel.Clear();
    Shutdown();
    EXPECT_EQ(GetPreference(kKey, 0), 0); // of another one
}

TEST(StartUpTest, MakesTheThreadThatStartsItTheMainThread)
{
    // The thread is joined before the second start, which must then hand the role of main thread
    // back to this one.
    std::thread([] {
        const StartedLibrary library;
        EXPECT_TRUE(qelcore::threads::IsMainThread());
    }).join();
    const StartedLibrary library;
    EXPECT_TRUE(qelcore::threads::IsMainThread());
}

TEST(StartUpTest, StoppingDeletesWhatWasRenderedAndPlayedInNoProject)
{
    struct Sound : IFileOwner, Ulvo::IWeakReferenceCapable {
        ULVO_WEAK_OBJECT(Sound, IFileOwner, Ulvo::IWeakReferenceCapable)
    public:
        void QuietFile(const UTF16String&, SInt32) override {}
        Result RefreshFile(const UTF16String&, std::set<SInt32>&) override { return 0; }
        Result DeleteFile(const UTF16String& inFilePath) override { return Ulvo::File::Delete(inFilePath); }
    };
    const TestFolder folder;
    const UTF16String path = folder.Write("sound.wav", "");
    Initialize();
    // The file belongs to no project that could clean it up on closing, so that is left to
    // Shutdown.
    GetCorvel()->GetFileCache()->RegisterDeletableFile(IPreviewCache::kNoProjectContext, path, MakeObject<Sound>());
    Shutdown();
    EXPECT_FALSE(Ulvo::PathUtils::ExistsOnDisk(path));
}

TEST(StartUpTest, ShutdownWithoutStartIsReportedAndForgotten)
{
    TestReports reports;
    // The count must not drop below zero, or the Initialize that follows would only bring it back
    // to zero and not start anything.
    Shutdown();
    EXPECT_THAT(reports.Take(), testing::ElementsAre("assertion sInitRefCount > 0: "));
    Initialize();
    EXPECT_TRUE(IsStarted());
    Shutdown();
    EXPECT_FALSE(IsStarted());
}

TEST(StartUpTest, ALoadBeforeTheStartSaysWhatIsMissing)
{
    TestReports reports;
    // The central object can be had before the start; it is the load that is refused.
    const ICorvelRef corvel = GetCorvel();
    IProjectRef project;
    EXPECT_THROW(corvel->LoadProject(u"/film.vqproj", {}, project), qelcore::config::Error);
    EXPECT_THAT(reports.Take(), testing::ElementsAre("contract IsInitialized(): Call CV::Initialize first."));
}

TEST(StartUpTest, StartThatFailsHalfWayCanBeTriedAgain)
{
    // The central object, made last, finds its station taken; the report of that becomes the failure.
    static const ImmutableString kStation = ImmutableString::CreateStatic("cv.preferences.changed");
    Ulvo::StationRegistry::RegisterStation(kStation);
    const auto before =
        qelcore::debug::SetReportHandler([](const qelcore::debug::Report&) { throw std::runtime_error("no station"); });
    EXPECT_THROW(Initialize(), std::runtime_error);
    // Restored before the second attempt, where a report would otherwise throw again.
    qelcore::debug::SetReportHandler(before);
    // What the failed start had registered by then must be taken back.
    EXPECT_FALSE(IsStarted());
    Ulvo::StationRegistry::DisposeStation(kStation);
    Initialize();
    EXPECT_TRUE(IsStarted());
    Shutdown();
    EXPECT_FALSE(IsStarted());
}

TEST(StartUpTest, ModelLockIsThereAtAnyTime)
{
    auto& lock = GetCorvelLock();
    // The same thread locks twice, so the lock must be recursive. For that reason try_lock has to
    // run on another thread: here it would succeed.
    const std::lock_guard outer(lock), inner(lock);
    std::thread([&] { EXPECT_FALSE(lock.try_lock()); }).join();
    Initialize();
    Shutdown();
    EXPECT_EQ(&lock, &GetCorvelLock());
}

TEST(ClassTableTest, HostsCreateClassesByID)
{
    RegisterClasses();
    for (const Guid& classID : {kCompoundActionClassID, kUndoStackClassID, kPreferencesClassID, kPropertyMapClassID}) {
        const UlvoUnknownRef object = Ulvo::CreateClassInstanceRef(classID);
        // AddRef returns the new count. With object as the only holder it is 2, so creation has
        // left no reference too many.
        EXPECT_EQ(object->AddRef(), 2);
        object->Release();
    }
}

TEST(ClassTableTest, EveryClassHasASourceAndIsStoredUnderTheIDThatMakesIt)
{
    Initialize();
    for (const Guid& classID : RegisterClasses()) {
        const UlvoUnknownRef object = Ulvo::CreateClassInstanceRef(classID);
        ASSERT_TRUE(object) << classID;
        // Not every class can be stored. One that can must name the ID that made it, or loading
        // would create something else in its place.
        if (const ISerializeableRef stored(object); stored) {
            EXPECT_EQ(stored->GetClassID(), classID);
        }
    }
    Shutdown();
}
