#pragma once
#include <CV/Core/Types.h>
#include <UlvoFoundation/CriticalSection.h>
#include <chrono>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

namespace CV {

// Finds out by which paths a file is known: a link or a second mount gives it others. That can change at any time, and
// so it is asked only when a file may go.
class FilePlaces {
public:
    using Paths = std::vector<ConstString>;

    /// Notes a path by which somebody knows a file. The disk isn't asked.
    void Add(const ConstString& inFilePath);

    /// All paths that may mean the file, its own first. It looks at the folders of files with the same name alone.
    Paths FindPaths(const UTF16String& inFilePath);

private:
    using Clock = std::chrono::steady_clock;

    // Where a file is by its path. The path may be a link to it with another name.
    struct Place {
        Place(const UTF16String& inFilePath, const UTF16String& inRealPath);
        ConstString mName, mFolder, mFolderName, mPath;
        auto operator<=>(const Place&) const = default;
        friend bool operator<(const Place& inPlace, const ConstString& inName) { return inPlace.mName < inName; }
    };
    using FolderNumbers = std::optional<std::pair<UInt64, UInt64>>; // none while it is away

    // The paths of places with one name, by their folders.
    struct SameName {
        std::map<FolderNumbers, Paths> mThere;
        std::map<ConstString, Paths> mAway; // by the folder's name
    };

    FolderNumbers LookAtFolder(const ConstString& inFolder);
    void FindNewPlaces();
    void AddPlace(SameName& ioPlaces, const Place& inPlace);
    const SameName& GetPlaces(const ConstString& inName);
    Paths FindKnownPaths(const UTF16String& inFilePath);

    Ulvo::CriticalSection mNewPathsLock;
    std::unordered_set<ConstString> mNewPaths;
    std::mutex mLock;                     // of all below; held while the disk is asked
    std::set<Place, std::less<>> mPlaces; // of all files that were ever in use
    std::unordered_map<ConstString, FolderNumbers> mFolders;
    std::unordered_map<ConstString, SameName> mSameNames;
    Clock::time_point mFirstLook; // at any of them
    Clock::duration mTimeOfLooks{};
};

}
