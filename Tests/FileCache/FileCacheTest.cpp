/*
 * Tests a file cache through its interface, from keys and owners' interest to refreshes, pauses
 * and the deletion of files that no project needs. The fixture asks the factory for a cache, and
 * fake owners write the calls they get into one shared log. Reading the log empties it, so a
 * comparison covers the calls since the last reading, and setup steps whose calls don't matter are
 * followed by a bare Take(). Most paths, such as "/a", stand for no file on disk; tests that look
 * at the disk write into a temporary folder. The deletion tests register a file under a context,
 * save with tags, then purge the context.
 */
#include <CV/Corvel/Corvel.h>
#include <CV/FileCache/IFileCache.h>
#include <CV/Media/IPreviewCache.h>
#include <Core/CreatableClass.h>
#include <Core/MessagePool.h>
#include <Core/TestRoot.h>
#include <UlvoFoundation/TestFolder.h>
#include <atomic>
#include <chrono>
#include <functional>
#include <future>
#include <gtest/gtest.h>
#include <mutex>
#include <qelcore/FailingAllocation.h>
#include <qelcore/TestReports.h>
#include <qelcore/Threads.h>
#include <thread>

namespace CV {
// Only declared, to name the class to its factory. The tests reach the object through IFileCache.
class FileCache;
template <> UlvoUnknownRef CreateForFactory<FileCache>();
}

using namespace CV;
using Texts = std::vector<std::string>;

namespace {

// The calls that all owners of a test have got, in their order.
class Calls {
public:
    // Locked, because ServesManyThreadsAtOnce has owners called on several threads at once.
    void Add(const std::string& inText)
    {
        const std::lock_guard lock(mLock);
        mTexts.push_back(inText);
    }
    // Copies and empties in one step under the lock, so that a call added meanwhile is neither
    // lost nor returned twice.
    Texts Take()
    {
        const std::lock_guard lock(mLock);
        return std::exchange(mTexts, {});
    }

private:
    std::mutex mLock;
    Texts mTexts;
};

// A fake owner that logs each call and answers with a result the test can set. It must offer weak
// references, or the cache refuses to register it; a test lets an owner go by dropping its own
// reference.
class Owner : public IFileOwner, public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(Owner, IFileOwner, Ulvo::IWeakReferenceCapable)
public:
    Owner(Calls& ioCalls, const std::string& inName) : mCalls(ioCalls), mName(inName) {}
    void QuietFile(const UTF16String& inFilePath, SInt32 inValue) override
    {
        Called("quiet " + std::to_string(inValue), inFilePath);
    }
    Result RefreshFile(const UTF16String& inFilePath, std::set<SInt32>& ioShared) override
    {
        // Adds one number to the set, so that the logged size shows how many owners have had the
        // same set. The first finds it empty, inserts 0 and logs "refresh 1"; the second inserts 1
        // and logs "refresh 2".
        ioShared.insert(static_cast<SInt32>(ioShared.size()));
        Called("refresh " + std::to_string(ioShared.size()), inFilePath);
        return mRefreshResult;
    }
    Result DeleteFile(const UTF16String& inFilePath) override
    {
        Called("delete", inFilePath);
        return mDeleteResult;
    }
    // 0 is success. A test sets a failure here to see whether the cache asks the next owner or
    // does the work itself.
    Result mRefreshResult = 0, mDeleteResult = 0;
    // Runs on the calling thread after the call is logged and before its result is returned, so a
    // test can look at the cache, or change it, in the middle of an operation. May be empty.
    std::function<void()> mOnCall;

private:
    // Logs only the last part of the path, so that the expected texts don't depend on where the
    // temporary folder is: "/a" becomes "a".
    void Called(const std::string& inCall, const UTF16String& inFilePath)
    {
        mCalls.Add(mName + ": " + inCall + " " + Ulvo::MakeStdString(Ulvo::PathUtils::GetFullFilePart(inFilePath)));
        if (mOnCall) mOnCall();
    }
    Calls& mCalls;
    const std::string mName;
};
using OwnerRef = InterfaceRef<Owner>;

class FileCacheTest : public testing::Test {
protected:
    // Once for all tests of the fixture, not around each of them.
    static void SetUpTestSuite() { Initialize(); }
    static void TearDownTestSuite() { Shutdown(); }
    OwnerRef MakeOwner(const std::string& inName) { return MakeObject<Owner>(mCalls, inName); }
    // Returns the key that the cache has settled on, which is not inKey if the file already had
    // one.
    UTF16String Register(const UTF16String& inPath, const UTF16String& inKey = {})
    {
        UTF16String key;
        mCache->RegisterFile(inPath, inKey, key);
        return key;
    }
    // As a project does.
    void Save(const UTF16String& inContext, const std::vector<UTF16String>& inPaths, bool inSucceeds = true)
    {
        // The tag is taken first, then each file that is still named is marked with it, and at
        // last the tag is committed or reverted as a whole. An empty list is a save that names no
        // file, which ends the protection by earlier saves in this context once it is committed.
        const UInt32 tag = mCache->GetDeletionTag();
        for (const UTF16String& path : inPaths) mCache->TagForNonDelete(inContext, path, tag);
        if (inSucceeds) mCache->CommitTag(inContext, tag);
        else mCache->RevertTag(inContext, tag);
    }

    TestFolder mFolder;
    // Declared before the cache, and so destroyed after it: owners hold a reference to this log.
    Calls mCalls;
    const IFileCacheRef mCache{CreateForFactory<FileCache>()};
};

// A path keeps its first key. A proposed key counts only while the path has none, and showing
// interest is enough to be given one.
TEST_F(FileCacheTest, GivesEachFileOneKey)
{
    const UTF16String key = Register(u"/a");
    // A key made by the cache is the text of a Guid, so it survives being parsed and written
    // again.
    EXPECT_EQ(Guid(key).AsString(), key);
    EXPECT_EQ(Register(u"/a", u"proposed"), key);
    EXPECT_EQ(Register(u"/b", u"proposed"), u"proposed");
    const OwnerRef owner = MakeOwner("owner");
    mCache->RegisterFileInterest(u"/c", owner);
    const UTF16String madeKey = mCache->GetFileKey(u"/c");
    EXPECT_FALSE(madeKey.empty());
    EXPECT_EQ(Register(u"/c", u"proposed"), madeKey);
    // Paths that differ in case are different files, and asking for an unknown one gives an empty
    // key.
    EXPECT_EQ(mCache->GetFileKey(u"/C"), u"");

    mCache->Clear();
    EXPECT_EQ(mCache->GetFileKey(u"/a"), u"");
    // After Clear() a caller can bring back the old key by proposing it.
    EXPECT_EQ(Register(u"/a", key), key);
}

// Interest is counted: an owner that has registered twice must be removed twice.
TEST_F(FileCacheTest, LetsAnOwnerGo)
{
    const OwnerRef first = MakeOwner("first"), second = MakeOwner("second");
    for (const OwnerRef& owner : {first, second, first}) mCache->RegisterFileInterest(u"/a", owner);
    mCache->RemoveFileInterest(u"/a", first);
    // Nobody is registered for this path, which is no error.
    mCache->RemoveFileInterest(u"/b", first);
    mCache->QuietFile(u"/a", 0);
    // The earlier of the two registrations of "first" has gone, so the one left comes after
    // "second".
    EXPECT_EQ(mCalls.Take(), (Texts{"second: quiet 0 a", "first: quiet 0 a"}));
    // One removal more than there are registrations left. The second does nothing.
    for (int time = 0; time < 2; ++time) mCache->RemoveFileInterest(u"/a", first);
    mCache->QuietFile(u"/a", 0);
    EXPECT_EQ(mCalls.Take(), Texts{"second: quiet 0 a"});
}

// A broken precondition is reported with the text of its condition and thrown as an error, and it
// leaves nothing behind in the cache.
TEST_F(FileCacheTest, RefusesWhatItCannotKeep)
{
    class Mortal : public IFileOwner { // offers no weak reference
        ULVO_OBJECT(Mortal, IFileOwner)
        void QuietFile(const UTF16String&, SInt32) override {}
        Result RefreshFile(const UTF16String&, std::set<SInt32>&) override { return 0; }
        Result DeleteFile(const UTF16String&) override { return 0; }
    };
    const IFileOwnerRef owner = MakeOwner("owner"), mortal = MakeObject<Mortal>();
    const std::pair<std::function<void()>, std::string> cases[] = {
        {[&] { Register({}); }, "!inFilePath.empty()"},
        {[&] { mCache->RegisterFileInterest({}, owner); }, "!inFilePath.empty()"},
        {[&] { mCache->RegisterFileInterest(u"/a", {}); }, "inFileOwner != NULL"},
        {[&] { mCache->RegisterFileInterest(u"/a", mortal); }, "Ulvo::IWeakReferenceCapableRef(inFileOwner) != NULL"},
        {[&] { mCache->RegisterDeletableFile({}, u"/a", owner); }, "!inContextKey.empty()"},
        {[&] { mCache->RegisterDeletableFile(u"A", {}, owner); }, "!inFilePath.empty()"},
        {[&] { mCache->RegisterDeletableFile(u"A", u"/a", {}); }, "inOwner != NULL"},
        {[&] { mCache->RegisterDeletableFile(u"A", u"/a", mortal); },
         "Ulvo::IWeakReferenceCapableRef(inOwner) != NULL"},
        {[&] { mCache->TagForNonDelete({}, u"/a", 1); }, "!inContextKey.empty()"},
        {[&] { mCache->TagForNonDelete(u"A", {}, 1); }, "!inFilePath.empty()"},
        {[&] { mCache->TagForNonDelete(u"A", u"/a", 0); }, "inTag > 0"},
        {[&] { mCache->CommitTag({}, 1); }, "!inContextKey.empty()"},
        {[&] { mCache->CommitTag(u"A", 0); }, "inTag > 0"},
        {[&] { mCache->RevertTag({}, 1); }, "!inContextKey.empty()"},
        {[&] { mCache->RevertTag(u"A", 0); }, "inTag > 0"},
        {[&] { mCache->PurgeDeletableFiles({}); }, "!inContextKey.empty()"},
    };
    for (const auto& [call, condition] : cases) {
        // Made anew for each case, so that the report found belongs to this call alone.
        TestReports reports;
        EXPECT_THROW(call(), qelcore::config::Error) << condition;
        EXPECT_EQ(reports.Take(), Texts{"contract " + condition + ": "});
    }
    // An empty cancel function is allowed. That nothing is called, and that "/a" has no key, shows
    // that the refused registrations left no trace.
    mCache->QuietFiles({}, 0);
    EXPECT_EQ(mCache->GetFileKey(u"/a"), u"");
    EXPECT_EQ(mCalls.Take(), Texts());
}

TEST_F(FileCacheTest, QuietsWhoeverHoldsAFile)
{
    const OwnerRef first = MakeOwner("first"), second = MakeOwner("second");
    OwnerRef gone = MakeOwner("gone");
    // "second" is registered twice and is called twice, in the order of registration.
    for (const OwnerRef& owner : {gone, second, first, second}) mCache->RegisterFileInterest(u"/b", owner);
    mCache->RegisterDeletableFile(u"A", u"/b", first);
    mCache->RegisterDeletableFile(u"A", u"/a", first);
    mCache->RegisterDeletableFile(u"A", u"/a", gone);
    // The last strong reference. The cache holds owners weakly, so "gone" gets no call from here
    // on, though both kinds of registration named it.
    gone.Clear();
    mCache->QuietFile(u"/b", 7);
    // Three calls come from the interest in the file, the fourth from its registration as
    // deletable.
    EXPECT_EQ(mCalls.Take(), (Texts{"second: quiet 7 b", "first: quiet 7 b", "second: quiet 7 b", "first: quiet 7 b"}));
    mCache->QuietFiles({}, 1); // those with a key, then those that may be deleted
    const Texts once{"second: quiet 1 b", "first: quiet 1 b", "second: quiet 1 b", "first: quiet 1 b"};
    // "/b" is in both groups and gets its four calls each time. Among the deletable files "/a"
    // comes before it, although it was registered later: the order is that of the paths.
    Texts all = once;
    all.push_back("first: quiet 1 a");
    all.insert(all.end(), once.begin(), once.end());
    EXPECT_EQ(mCalls.Take(), all);

    int asked = 0;
    // The cache asks before each file. The first answer lets "/b" through, the second stops it
    // before the deletable files.
    mCache->QuietFiles([&asked] { return ++asked == 2; }, 1);
    EXPECT_EQ(mCalls.Take(), once);
    // A pause silences this call too, not just refreshes.
    mCache->PauseFileRefreshes(true);
    mCache->QuietFiles({}, 1);
    EXPECT_EQ(mCalls.Take(), Texts());
}

TEST_F(FileCacheTest, TellsWhichRefreshesFailed)
{
    const OwnerRef bad = MakeOwner("bad"), unreadable = MakeOwner("unreadable"), good = MakeOwner("good");
    bad->mRefreshResult = Ulvo::kResult_Failure;
    // This result does not count as a failed refresh, unlike kResult_Failure.
    unreadable->mRefreshResult = kResult_FileUnreadable;
    mCache->RegisterFileInterest(u"/b", bad);
    mCache->RegisterFileInterest(u"/b", good);
    mCache->RegisterFileInterest(u"/a", unreadable);
    mCache->RegisterFileInterest(u"/c", bad);
    bool failed = false;
    mCache->RefreshFile(u"/a", failed);
    // A path without owners has nothing that could fail.
    mCache->RefreshFile(u"/none", failed);
    EXPECT_FALSE(failed);
    mCache->RefreshFile(u"/b", failed);
    // The flag is only ever raised: the refresh of "/a", which does not fail, leaves it set by
    // "/b". A caller can therefore collect several refreshes in one flag.
    mCache->RefreshFile(u"/a", failed);
    EXPECT_TRUE(failed);
    // The owners of one file share the set.
    const Texts a{"unreadable: refresh 1 a"}, b{"bad: refresh 1 b", "good: refresh 2 b"};
    EXPECT_EQ(mCalls.Take(), (Texts{a[0], b[0], b[1], a[0]}));

    std::vector<UTF16String> paths;
    int asked = 0;
    // Would cancel at the third question. It is asked before "/a" and "/b"; then "/b" fails, so
    // "/c" is refreshed without asking.
    const IFileCache::Cancel cancel = [&asked] { return ++asked == 3; };
    mCache->RefreshFiles(paths, cancel); // not asked any more once a file has failed
    EXPECT_EQ(asked, 2);
    EXPECT_EQ(paths, (std::vector<UTF16String>{u"/b", u"/c"}));
    EXPECT_EQ(mCalls.Take(), (Texts{a[0], b[0], b[1], "bad: refresh 1 c"}));
    paths.clear();
    // The count goes on from 2, so the very first question cancels and no owner is called.
    mCache->RefreshFiles(paths, cancel);
    EXPECT_EQ(mCalls.Take(), Texts());
}

// Owners find a message pipe on their thread during a refresh, even if the caller has set none up.
TEST_F(FileCacheTest, CollectsTheMessagesOfARefresh)
{
    const OwnerRef owner = MakeOwner("owner");
    std::vector<MessagePipe*> pipes;
    owner->mOnCall = [&pipes] { pipes.push_back(MessagePipe::GetForCurrentThread()); };
    mCache->RegisterFileInterest(u"/a", owner);
    bool failed = false;
    mCache->RefreshFile(u"/a", failed);
    // The pipe provided for the refresh is no longer current afterwards.
    EXPECT_EQ(MessagePipe::GetForCurrentThread(), nullptr);
    MessagePool pool;
    mCache->RefreshFile(u"/a", failed);
    ASSERT_EQ(pipes.size(), 2u);
    // Only the address is looked at, since that pipe need not outlive the refresh.
    EXPECT_NE(pipes[0], nullptr);
    EXPECT_EQ(pipes[1], &pool); // the caller's, when there is one
}

TEST_F(FileCacheTest, MakesUpForRefreshesAfterAPause)
{
    const OwnerRef owner = MakeOwner("owner");
    for (const char16_t* path : {u"/a", u"/b", u"/c"}) mCache->RegisterFileInterest(path, owner);
    const auto executor = qelcore::threads::CreateIOBoundExecutor();
    bool failed = false;
    // Asks for "/b" twice, for "/a" once, and for all files together, then checks that no owner
    // has been called.
    const auto refreshWhilePaused = [&] {
        mCache->PauseFileRefreshes(true);
        for (const char16_t* path : {u"/b", u"/a", u"/b"}) mCache->RefreshFile(path, failed);
        std::vector<UTF16String> paths;
        mCache->RefreshFiles(paths, {});
        // Waits here as well, so that a refresh wrongly handed to the executor during the pause
        // would show up in the log.
        executor->WaitUntilIdle();
        EXPECT_EQ(mCalls.Take(), Texts());
    };
    refreshWhilePaused();
    mCache->PauseFileRefreshes(false);
    // Ending a pause that is already over must not repeat the refreshes.
    mCache->PauseFileRefreshes(false);
    executor->WaitUntilIdle();
    // One refresh for each path asked for singly, in the order of the paths. "/c" was only part of
    // RefreshFiles, which is not made up for.
    EXPECT_EQ(mCalls.Take(), (Texts{"owner: refresh 1 a", "owner: refresh 1 b"}));

    // Ends the pause while memory runs short, with another number each round, until a round passes
    // without a failed allocation. Whether or not the exception gets out, ending the pause again
    // must leave each owed refresh done exactly once: none lost, none repeated.
    bool isShort = true;
    for (std::size_t number = 0; isShort; ++number) {
        refreshWhilePaused();
        {
            const FailingAllocation shortage(number);
            try {
                mCache->PauseFileRefreshes(false);
            } catch (const std::bad_alloc&) {
            }
            isShort = shortage.HasFailed();
        }
        // Outside the scope of the shortage, so this time memory is there.
        mCache->PauseFileRefreshes(false);
        executor->WaitUntilIdle();
        EXPECT_EQ(mCalls.Take(), (Texts{"owner: refresh 1 a", "owner: refresh 1 b"})) << number;
    }

    refreshWhilePaused();
    // Clear() also drops the refreshes that are still owed.
    mCache->Clear();
    mCache->PauseFileRefreshes(false);
    executor->WaitUntilIdle();
    EXPECT_EQ(mCalls.Take(), Texts());
}

TEST_F(FileCacheTest, DeletesThroughOwnersOrItself)
{
    const UTF16String path = mFolder.Write("a", "text");
    const OwnerRef first = MakeOwner("first"), second = MakeOwner("second"), third = MakeOwner("third");
    // A failure makes the cache ask the next owner. The second one's 5 is a success other than 0
    // and is passed on as it is, so the third is not asked.
    first->mDeleteResult = Ulvo::kResult_AccessDenied;
    second->mDeleteResult = 5;
    for (const OwnerRef& owner : {first, second, third}) mCache->RegisterFileInterest(path, owner);
    EXPECT_EQ(mCache->DeleteFile(path), 5); // an owner's word is enough
    // Everyone is quieted before the first deletion is tried, and everyone is refreshed
    // afterwards, including the owner that was not asked.
    EXPECT_EQ(mCalls.Take(),
              (Texts{"first: quiet 0 a", "second: quiet 0 a", "third: quiet 0 a", "first: delete a", "second: delete a",
                     "first: refresh 1 a", "second: refresh 2 a", "third: refresh 3 a"}));
    EXPECT_EQ(mCache->GetFileKey(path), u"");
    // The fake owner deletes nothing. The cache believes its result and leaves the disk alone.
    EXPECT_EQ(mFolder.Read("a"), "text");

    // The deletion has removed all registrations, so the owner has to be registered again.
    mCache->RegisterFileInterest(path, first);
    EXPECT_EQ(mCache->DeleteFile(path), 0); // it fails, so the cache does it
    EXPECT_FALSE(Ulvo::PathUtils::ExistsOnDisk(path));
    // Neither on disk nor registered any more, which has a result of its own. The same goes for a
    // path whose folder does not exist.
    EXPECT_EQ(mCache->DeleteFile(path), kResult_FileDeleted);
    EXPECT_EQ(mCache->DeleteFile(mFolder.GetPath("none/a")), kResult_FileDeleted);
}

TEST_F(FileCacheTest, KeepsAFileRegisteredThatCannotBeDeleted)
{
    const UTF16String path = mFolder.GetPath("busy");
    // Refused as a file in use or a read-only one is, also for root.
    std::filesystem::create_directory(mFolder.GetNative() / "busy");
    const OwnerRef owner = MakeOwner("owner");
    owner->mDeleteResult = Ulvo::kResult_Failure;
    const UTF16String key = Register(path);
    mCache->RegisterFileInterest(path, owner);
    mCache->RegisterDeletableFile(u"A", path, owner);
    // The result is that of the cache's own attempt, not the owner's kResult_Failure. The key and
    // the registrations stay.
    EXPECT_EQ(mCache->DeleteFile(path), Ulvo::kResult_AccessDenied);
    EXPECT_EQ(mCache->GetFileKey(path), key);
    mCalls.Take();
    TestReports reports;
    // A purge returns no result, so the failure shows up as a report. The owner's own interest in
    // the file does not hold the purge back.
    mCache->PurgeDeletableFiles(u"A");
    EXPECT_EQ(mCalls.Take(), Texts{"owner: delete busy"});
    EXPECT_EQ(reports.Take().size(), 1u);
}

TEST_F(FileCacheTest, DeletesTheFirstFileWithAKey)
{
    const UTF16String b = mFolder.Write("b", ""), a = mFolder.Write("a", "");
    // Both paths get the same key. "a" goes first although "b" was registered first, so here too
    // the order is that of the paths.
    for (const UTF16String& path : {b, a}) Register(path, u"key");
    EXPECT_EQ(mCache->DeleteFileByKey(u"key"), 0);
    EXPECT_EQ(mCache->GetFileKey(a), u"");
    EXPECT_FALSE(Ulvo::PathUtils::ExistsOnDisk(a));
    EXPECT_EQ(mCache->DeleteFileByKey(u"key"), 0);
    EXPECT_FALSE(Ulvo::PathUtils::ExistsOnDisk(b));
    TestReports reports;
    // With no path left for the key the result is still 0, and an assertion is reported.
    EXPECT_EQ(mCache->DeleteFileByKey(u"key"), 0);
    EXPECT_EQ(reports.Take(), Texts{"assertion !constFilePath.empty(): "});
}

TEST_F(FileCacheTest, KeepsWhatIsRegisteredAnewWhileAFileIsDeleted)
{
    const UTF16String path = mFolder.Write("a", "old");
    const OwnerRef renderer = MakeOwner("renderer");
    OwnerRef old = MakeOwner("old");
    const UTF16String key = Register(path);
    mCache->RegisterFileInterest(path, old);
    mCache->RegisterDeletableFile(u"A", path, old);
    // Called three times during DeleteFile: for the quieting and the failing deletion the file is
    // still there, and nothing happens. At the refresh the cache has deleted it, and a renderer
    // puts a new file in its place.
    old->mOnCall = [&] { // told of the refresh: the old file is gone
        if (Ulvo::PathUtils::ExistsOnDisk(path)) return;
        mFolder.Write("a", "new");
        mCache->RegisterFileInterest(path, renderer);
        mCache->RegisterDeletableFile(u"A", path, renderer);
    };
    old->mDeleteResult = Ulvo::kResult_Failure;
    EXPECT_EQ(mCache->DeleteFile(path), 0);
    // The path was registered again before the deletion had ended, so it keeps its key.
    EXPECT_EQ(mCache->GetFileKey(path), key);
    mCalls.Take();
    old.Clear();
    mCache->QuietFile(path, 0);
    mCache->PurgeDeletableFiles(u"A");
    // One quiet for the interest and one for the deletable registration: both of those made during
    // the deletion have survived it.
    EXPECT_EQ(mCalls.Take(), (Texts{"renderer: quiet 0 a", "renderer: quiet 0 a", "renderer: delete a"}));
}

// What becomes of a file that project A has rendered.
TEST_F(FileCacheTest, DeletesWhatNoSaveHasKept)
{
    const UTF16String path = mFolder.GetPath("a");
    // Returns the owner because the cache holds it weakly: the caller must keep it for as long as
    // it is to be asked.
    const auto open = [&](const UTF16String& inProject) {
        const OwnerRef owner = MakeOwner("owner");
        mCache->RegisterDeletableFile(inProject, path, owner);
        return owner;
    };
    // True if exactly one deletion has been logged since the last reading. Other calls or a second
    // deletion make it false. It empties the log, so a case can close several projects in turn.
    const auto close = [&](const UTF16String& inProject) {
        mCache->PurgeDeletableFiles(inProject);
        return mCalls.Take() == Texts{"owner: delete a"};
    };
    // Each case starts afresh from a file registered under A. A story that begins with "and"
    // carries on the one before it, whose steps it repeats.
    struct Case {
        const char* mStory;
        std::function<bool()> mIsDeleted;
        bool mExpected;
    };
    const Case cases[] = {
        {"never saved", [&] { return close(u"A"); }, true},
        {"saved with it",
         [&] {
             Save(u"A", {path});
             return close(u"A");
         },
         false},
        {"saved with it, then without",
         [&] {
             Save(u"A", {path});
             Save(u"A", {});
             return close(u"A");
         },
         true},
        {"saved with it, then a save without it fails",
         [&] {
             Save(u"A", {path});
             Save(u"A", {}, false);
             return close(u"A");
         },
         false},
        {"saved with it, then a save with it fails",
         [&] {
             // Named twice in each save: reverting the second save must not take away what the
             // first has committed.
             Save(u"A", {path, path});
             Save(u"A", {path, path}, false);
             return close(u"A");
         },
         false},
        {"the first save fails",
         [&] {
             // A reverted save of A itself still keeps the file, until a later save that succeeds
             // leaves it out. For another project, as in "saving as B fails", a reverted first
             // save keeps nothing.
             Save(u"A", {path}, false);
             return close(u"A");
         },
         false},
        {"and the next one leaves it out",
         [&] {
             Save(u"A", {path}, false);
             Save(u"A", {});
             return close(u"A");
         },
         true},
        {"saved as B, which is still open",
         [&] {
             Save(u"B", {path});
             return close(u"A");
         },
         false},
        {"saved as B, and that closes first",
         [&] {
             Save(u"B", {path});
             // The second purge runs only if the first deletes nothing. B's save goes on
             // protecting the file after B has been purged.
             return close(u"B") || close(u"A");
         },
         false},
        {"saved as B, then without it",
         [&] {
             Save(u"B", {path});
             Save(u"B", {});
             // B has dropped the file but never registered or shared it, so purging B does not
             // concern it. That is left to A.
             return close(u"B");
         },
         false},
        {"and A closes last",
         [&] {
             Save(u"B", {path});
             Save(u"B", {});
             return close(u"A");
         },
         true},
        {"saving as B fails",
         [&] {
             Save(u"B", {path}, false);
             return close(u"A");
         },
         true},
        {"saved as B, then a save fails",
         [&] {
             Save(u"B", {path});
             Save(u"B", {path}, false);
             return close(u"A");
         },
         false},
        {"a document drops it, which B has saved",
         [&] {
             Save(u"Film", {path});
             if (close(u"A")) return true;
             Save(u"Film", {});
             mCache->TakeOverUnneededFiles(u"Film", u"B"); // whose undo may bring it back
             return false;
         },
         false},
        {"and B closes",
         [&] {
             Save(u"Film", {path});
             if (close(u"A")) return false;
             Save(u"Film", {});
             mCache->TakeOverUnneededFiles(u"Film", u"B");
             // The file has passed from the document to B, so B's purge deletes it, through the
             // owner that A registered.
             return close(u"B");
         },
         true},
        {"B uses it too",
         [&] {
             mCache->ShareDeletableFile(u"B", path);
             return close(u"A");
         },
         false},
        {"and closes last",
         [&] {
             mCache->ShareDeletableFile(u"B", path);
             return !close(u"A") && close(u"B");
         },
         true},
        {"nobody has registered it",
         [&] {
             // Removes the registration. Neither a save nor sharing makes a new one, so in the end
             // there is nothing to delete.
             mCache->DeleteFile(path);
             mCalls.Take();
             Save(u"Film", {path});
             mCache->ShareDeletableFile(u"B", path);
             Save(u"Film", {});
             return close(u"B");
         },
         false},
        {"B has registered it too",
         [&] {
             const auto owner = open(u"B");
             return close(u"A");
         },
         false},
        {"and closes last",
         [&] {
             // Held until the case returns, or the cache would have no second owner to ask. A's
             // purge leaves the file to B.
             const auto owner = open(u"B");
             return !close(u"A") && close(u"B");
         },
         true},
        {"registered twice",
         [&] {
             const auto owner = open(u"A");
             // Two owners, but close() accepts one deletion only: the first success is enough.
             return close(u"A");
         },
         true},
    };
    for (const Case& test : cases) {
        mCache->DeleteFile(path); // forgets the case before
        mCalls.Take();
        const OwnerRef owner = open(u"A");
        EXPECT_EQ(test.mIsDeleted(), test.mExpected) << test.mStory;
    }
}

TEST_F(FileCacheTest, ADocumentProtectsAFileByWhicheverPathItNamesIt)
{
    const UTF16String path = mFolder.Write("a", ""), other = mFolder.GetPath("link/a");
    std::filesystem::create_directory_symlink(mFolder.GetNative(), mFolder.GetNative() / "link");
    // The owner is gone when this line ends, so a purge has to delete the file itself and the
    // result can be seen on disk.
    mCache->RegisterDeletableFile(u"A", path, MakeOwner("gone"));
    Save(u"Film", {other});
    mCache->PurgeDeletableFiles(u"A");
    // In the first round the document still names the file by the link, so there is nothing for B
    // to take over. In the second it no longer does, and B's purge deletes it. The check at the
    // top sees the file before each round.
    for (const bool namesIt : {true, false}) {
        EXPECT_TRUE(Ulvo::PathUtils::ExistsOnDisk(path));
        Save(u"Film", namesIt ? std::vector{other} : std::vector<UTF16String>());
        mCache->TakeOverUnneededFiles(u"Film", u"B");
        mCache->PurgeDeletableFiles(u"B");
    }
    EXPECT_FALSE(Ulvo::PathUtils::ExistsOnDisk(path));
}

TEST_F(FileCacheTest, ASaveProtectsAFileAfterItsOwnerHasGone)
{
    const UTF16String path = mFolder.Write("a", "");
    OwnerRef owner = MakeOwner("owner");
    mCache->RegisterDeletableFile(u"A", path, owner);
    Save(u"A", {path});
    owner.Clear();
    mCache->QuietFiles({}, 0); // looks who is still there
    owner = MakeOwner("owner");
    mCache->RegisterDeletableFile(u"B", path, owner);
    // A's save is remembered by path, not by owner, and so holds against a new owner in another
    // project.
    mCache->PurgeDeletableFiles(u"B");
    EXPECT_EQ(mCalls.Take(), Texts());

    Save(u"A", {});
    mCache->RegisterDeletableFile(u"A", path, MakeOwner("gone"));
    mCache->PurgeDeletableFiles(u"A");
    mCache->PurgeDeletableFiles(u"A");
    EXPECT_FALSE(Ulvo::PathUtils::ExistsOnDisk(path)); // by the cache itself

    const OwnerRef offline = MakeOwner("offline");
    offline->mDeleteResult = Ulvo::kResult_Failure;
    TestReports reports;
    // The owner fails for both. The cache can delete "b" itself but not the folder, hence the
    // single report.
    for (const UTF16String& deleted : {mFolder.Write("b", ""), mFolder.GetPath()})
        mCache->RegisterDeletableFile(u"A", deleted, offline);
    mCache->PurgeDeletableFiles(u"A");
    EXPECT_FALSE(Ulvo::PathUtils::ExistsOnDisk(mFolder.GetPath("b")));
    EXPECT_EQ(reports.Take(), Texts{"assertion false: A file that no project needs could not be deleted."});
}

TEST_F(FileCacheTest, WhatWasRenderedInNoProjectGoesWithTheProjectThatPlaysIt)
{
    const OwnerRef sound = MakeOwner("sound");
    for (const char16_t* path : {u"/a", u"/b"})
        mCache->RegisterDeletableFile(IPreviewCache::kNoProjectContext, path, sound);
    // Sharing is enough for the project's purge to delete the file, although it is still
    // registered without a project. A registration under another project would have held it back.
    mCache->ShareDeletableFile(u"A", u"/a");
    mCache->ShareDeletableFile(u"B", u"/b");
    mCache->PurgeDeletableFiles(u"A");
    EXPECT_EQ(mCalls.Take(), Texts{"sound: delete a"});
    mCache->PurgeDeletableFiles(u"B");
    EXPECT_EQ(mCalls.Take(), Texts{"sound: delete b"});
}

TEST_F(FileCacheTest, LeavesFilesThatOthersPlay)
{
    const OwnerRef renderer = MakeOwner("renderer"), clip = MakeOwner("clip");
    // An owner that may delete the file does not hold back the purge by its own interest, however
    // often registered. That of "clip", which is somebody else, does.
    for (const OwnerRef& owner : {renderer, renderer, clip}) mCache->RegisterFileInterest(u"/a", owner);
    mCache->RegisterFileInterest(u"/b", renderer);
    for (const char16_t* path : {u"/b", u"/a"}) mCache->RegisterDeletableFile(u"A", path, renderer);
    const UTF16String key = mCache->GetFileKey(u"/b");
    mCache->PurgeDeletableFiles(u"A");
    EXPECT_EQ(mCalls.Take(), Texts{"renderer: delete b"});
    // Unlike DeleteFile, a purge leaves the path its key.
    EXPECT_EQ(mCache->GetFileKey(u"/b"), key);
}

TEST_F(FileCacheTest, LeavesFilesThatAnotherOpenProjectHasTakenOver)
{
    // An owner that is also a node, so that it can belong to a project. Its results count up from
    // 1, which are successes.
    class Proxy : public TestNode, public IFileOwner {
        ULVO_DERIVED_OBJECT(Proxy, TestNode, IFileOwner)
    public:
        void QuietFile(const UTF16String&, SInt32) override {}
        Result RefreshFile(const UTF16String&, std::set<SInt32>&) override { return 0; }
        Result DeleteFile(const UTF16String&) override { return ++mDeletions; }
        int mDeletions = 0;
    };
    const auto proxy = MakeObject<Proxy>();
    const auto project = MakeObject<TestRoot>();
    project->AddChild(proxy);
    // While the node is in a project, only a purge with that project's key reaches it: the first
    // round, with "A", must leave the count at 0.
    for (const ConstString& key : {ConstString(u"A"), project->GetProjectKey()}) {
        EXPECT_EQ(proxy->mDeletions, 0);
        mCache->RegisterDeletableFile(key, u"/a", proxy);
        mCache->PurgeDeletableFiles(key);
    }
    EXPECT_EQ(proxy->mDeletions, 1);
    // Outside any project, no other one has a claim, and "A" works again.
    project->RemoveChild(proxy);
    mCache->RegisterDeletableFile(u"A", u"/a", proxy);
    mCache->PurgeDeletableFiles(u"A");
    EXPECT_EQ(proxy->mDeletions, 2);
}

// An owner that waits for another thread, while that one calls the cache.
TEST_F(FileCacheTest, CallsOwnersWithoutItsLock)
{
    const OwnerRef owner = MakeOwner("owner");
    int waits = 0;
    // Keeps the futures beyond the callback. The destructor of one from std::async waits for its
    // thread, which would turn a lock held by the cache into a deadlock instead of a counted
    // timeout.
    std::vector<std::future<void>> threads;
    owner->mOnCall = [&] {
        threads.push_back(std::async(std::launch::async, [this] { mCache->GetFileKey(u"/a"); }));
        if (threads.back().wait_for(std::chrono::seconds(10)) != std::future_status::ready) ++waits;
    };
    mCache->RegisterFileInterest(u"/a", owner);
    mCache->RegisterDeletableFile(u"A", u"/b", owner);
    mCache->DeleteFile(u"/a");
    mCache->PurgeDeletableFiles(u"A");
    // The four calls cover quieting, deletion and refresh in DeleteFile, and deletion in a purge.
    EXPECT_EQ(mCalls.Take(), (Texts{"owner: quiet 0 a", "owner: delete a", "owner: refresh 1 a", "owner: delete b"}));
    EXPECT_EQ(waits, 0);
}

TEST_F(FileCacheTest, ServesManyThreadsAtOnce)
{
    constexpr int kThreads = 6, kRounds = 200;
    // There are no files to delete.
    const auto previousHandler = qelcore::debug::SetReportHandler([](const qelcore::debug::Report&) {});
    std::vector<UTF16String> paths;
    for (int i = 0; i < 8; ++i) paths.push_back(mFolder.GetPath(std::to_string(i)));
    // Held by owners, and by those who register them: the order that two locks must not be taken in.
    std::mutex ownersLock;
    std::atomic<int> calls{0};
    const auto work = [&](int inThread) {
        // Six threads share three contexts, so two at a time save and purge the same one.
        const UTF16String context = u"project " + UTF16String(1, static_cast<char16_t>(u'a' + inThread % 3));
        for (int round = 0; round < kRounds; ++round) {
            // 7 and 8 have no common factor, so each thread gets to all eight paths: thread 0
            // takes 0, 7, 6, 5 and so on.
            const UTF16String& path = paths[(round * 7 + inThread) % paths.size()];
            // Dies at the end of the round, possibly while another thread is working on the same
            // path.
            const OwnerRef owner = MakeOwner("owner");
            owner->mOnCall = [&] {
                const std::lock_guard lock(ownersLock);
                ++calls;
            };
            {
                // Released before the refresh below, which may call this owner on the same thread,
                // where taking the mutex a second time would not work.
                const std::lock_guard lock(ownersLock);
                Register(path);
                mCache->RegisterFileInterest(path, owner);
                mCache->RegisterDeletableFile(context, path, owner);
            }
            bool failed = false;
            mCache->RefreshFile(path, failed);
            switch (round % 5) {
            case 0: mCache->DeleteFile(path); break;
            // Rounds 1, 11 and so on commit; 6, 16 and so on revert.
            case 1: Save(context, {path}, round % 2); break;
            case 2: mCache->PurgeDeletableFiles(context); break;
            case 3: mCache->QuietFiles({}, 0); break;
            case 4: mCache->PauseFileRefreshes(round % 2); break;
            }
        }
    };
    std::vector<std::thread> threads;
    for (int i = 0; i < kThreads; ++i) threads.emplace_back(work, i);
    for (std::thread& thread : threads) thread.join();
    // Round 199, the last, asks for a pause, so the cache may still be paused here. The refreshes
    // then made up for must end before the locals that they use go out of scope.
    mCache->PauseFileRefreshes(false);
    qelcore::threads::CreateIOBoundExecutor()->WaitUntilIdle();
    qelcore::debug::SetReportHandler(previousHandler);
    EXPECT_GT(calls, 0);
    mCalls.Take();
    // All owners have gone with their threads, so the cache answers by itself, and a file that
    // does not exist counts as a success.
    for (const UTF16String& path : paths) EXPECT_TRUE(ResultSucceeded(mCache->DeleteFile(path)));
    mCache->QuietFiles({}, 0);
    EXPECT_EQ(mCalls.Take(), Texts());
}

}
