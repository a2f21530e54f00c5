/*
 * Finds the other noted paths that may lead to the same file, by comparing names and the numbers
 * of folders on disk. Add only collects paths; FindPaths sorts them into mPlaces and then looks up
 * those with the file's name. Folders that can't be reached are compared by their own name
 * instead. What the disk said is remembered in mFolders and mSameNames for a while, and both are
 * cleared together, since the second is built from the first.
 */
#include "FilePlaces.h"
#include <UlvoFoundation/File.h>
#include <UlvoFoundation/Path.h>
#include <algorithm>
#include <filesystem>
#include <iterator>

namespace CV {

FilePlaces::Place::Place(const UTF16String& inFilePath, const UTF16String& inRealPath)
    : mName(Ulvo::PathUtils::GetFullFilePart(inRealPath)),
      mFolder(Ulvo::PathUtils::GetFullDirectoryPart(inRealPath)),
      mFolderName(Ulvo::MakeString(Ulvo::PathUtils::ToNativePath(mFolder).parent_path().filename().native())),
      mPath(inFilePath)
{
}

static UTF16String FollowLink(const UTF16String& inFilePath)
{
    namespace fs = std::filesystem;
    const fs::path path = Ulvo::PathUtils::ToNativePath(inFilePath);
    std::error_code error;
    // With an error code these calls don't throw, and a path that can't be looked at counts as no
    // link. Only a link in the last part is followed.
    return fs::is_symlink(path, error) ? Ulvo::MakeString(fs::weakly_canonical(path, error).native()) : inFilePath;
}

void FilePlaces::Add(const ConstString& inFilePath)
{
    const Ulvo::CriticalSectionLock lock(mNewPathsLock);
    mNewPaths.insert(inFilePath);
}

FilePlaces::FolderNumbers FilePlaces::LookAtFolder(const ConstString& inFolder)
{
    if (const auto known = mFolders.find(inFolder); known != mFolders.end()) return known->second;
    // That a folder is away is remembered too, so it isn't asked again until the next clearing.
    return mFolders.emplace(inFolder, Ulvo::File::GetNumbersOnDisk(inFolder)).first->second;
}

void FilePlaces::AddPlace(SameName& ioPlaces, const Place& inPlace)
{
    const FolderNumbers folder = LookAtFolder(inPlace.mFolder);
    (folder ? ioPlaces.mThere[folder] : ioPlaces.mAway[inPlace.mFolderName]).push_back(inPlace.mPath);
}

void FilePlaces::FindNewPlaces()
{
    std::unordered_set<ConstString> newPaths;
    {
        const Ulvo::CriticalSectionLock lock(mNewPathsLock);
        // Copied, so that Add needn't wait while the disk is asked.
        newPaths = mNewPaths;
    }
    for (const ConstString& path : newPaths) {
        const Place place(path, FollowLink(path));
        if (mPlaces.contains(place)) continue;
        // Only names that were looked up before need this. For the others GetPlaces collects the
        // places from mPlaces when first asked.
        if (const auto known = mSameNames.find(place.mName); known != mSameNames.end()) AddPlace(known->second, place);
        mPlaces.insert(place);
    }
    const Ulvo::CriticalSectionLock lock(mNewPathsLock);
    // Erased only now: if something throws above, the paths stay noted for the next call.
    for (const ConstString& path : newPaths) mNewPaths.erase(path);
}

const FilePlaces::SameName& FilePlaces::GetPlaces(const ConstString& inName)
{
    if (const auto known = mSameNames.find(inName); known != mSameNames.end()) return known->second;
    SameName places;
    // The places of one name lie side by side because mName is the first member compared. It has
    // to stay first in Place.
    for (auto place = mPlaces.lower_bound(inName); place != mPlaces.end() && place->mName == inName; ++place)
        AddPlace(places, *place);
    return mSameNames.emplace(inName, std::move(places)).first->second;
}

// Hosts delete proxies by the thousand, and cameras give many films one name. So no folder is looked at twice in a second,
// or sooner than after as much time as the looks take: a disk may be far away.
FilePlaces::Paths FilePlaces::FindPaths(const UTF16String& inFilePath)
{
    const std::lock_guard lock(mLock);
    const Clock::time_point start = Clock::now();
    // If the looks since mFirstLook took 3 seconds in all, their results are forgotten 7 seconds
    // after it.
    if (start - mFirstLook > std::chrono::seconds(1) + 2 * mTimeOfLooks) {
        mFolders.clear();
        mSameNames.clear();
        mFirstLook = start;
        mTimeOfLooks = {};
    }
    FindNewPlaces();
    Paths paths = FindKnownPaths(inFilePath);
    mTimeOfLooks += Clock::now() - start;
    return paths;
}

FilePlaces::Paths FilePlaces::FindKnownPaths(const UTF16String& inFilePath)
{
    Paths paths{inFilePath};
    // For a file that isn't there, the answer is its own path alone.
    if (!Ulvo::PathUtils::ExistsOnDisk(inFilePath)) return paths;
    const Place file(inFilePath, inFilePath);
    const auto add = [&](const auto& inFolders, const auto& inFolder) {
        if (const auto found = inFolders.find(inFolder); found != inFolders.end())
            std::ranges::copy_if(found->second, std::back_inserter(paths),
                                 [&](const ConstString& inPath) { return !(inPath == inFilePath); });
    };
    const SameName& places = GetPlaces(file.mName);
    // If the file's own folder has no numbers, nothing is found here, as AddPlace puts such places
    // into mAway. The call changes mFolders only, so the reference to places stays valid.
    add(places.mThere, LookAtFolder(file.mFolder));
    // Its disk may be away. A proxy often has the name of its film, but not that of the folder too.
    add(places.mAway, file.mFolderName);
    return paths;
}

}
