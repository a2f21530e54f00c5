#pragma once
#include <Marker/MarkerInFile.h>
#include <Marker/Markers.h>
#include <functional>
#include <optional>
#include <vector>

// What becomes of a marker that its file and a list have in different versions. All of this works on values alone.
namespace CV {

/// One standing of a marker in a list.
struct ListedMarker {
    Marker::RecordRef mRecord{}; // null: the list has never had it
    Markers::Entry::State mState = Markers::Entry::kState_Removed;
    bool mIsOlder = false; // than the file: what it has of its own gives way to what that says
};

struct MarkerVersions {
    FormerMarker mFormer;
    ListedMarker mOwn;
    Marker::RecordRef mNow; // in the file; may be null
};

/// What the list gets. Where that differs from what the file has, it is an edit, which the next write takes there.
ListedMarker MergeVersions(const MarkerVersions& inVersions);

/// Some programs give all markers new IDs at each save, as earlier versions did when they read them. Such a marker is
/// known by its first ID, or else by what it says, and stays the one that the history and its properties belong to.
void FollowMarkerIDs(std::vector<MarkerVersions>& ioMarkers,
                     const std::function<std::optional<Guid>(const Guid&)>& inFindFirstID);
}
