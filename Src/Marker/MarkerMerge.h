#pragma once
#include <Marker/MarkerInFile.h>
#include <Marker/Markers.h>
#include <functional>
#include <optional>
#include <vector>

// Each value of a marker is decided alone: the later edit holds, be it the list's or one that the film has got. If the film
// has another value than that edit has left there, another program has changed it since, and that holds over all edits
// that the film had got by then. Whether the marker is there is one more such value. All of this works on values alone.
namespace CV {

/// One standing of a marker in a list.
struct ListedMarker {
    Marker::RecordRef mRecord{}; // null: the list has never had it
    Markers::Entry::State mState = Markers::Entry::kState_Removed;
    MarkerEdits mEdits{};
    UInt32 mPlacing = 0;
    MarkerEdits mHeard{};
    Marker::RecordRef mUnedited{}; // null if unknown
};

struct MarkerVersions {
    FormerMarker mFormer{};
    MarkerInFilm mInFilm{};
    ListedMarker mOwn{};
    Marker::RecordRef mNow{}; // in the file; may be null
    UInt32 mSavedEdit = 0;    // that of the list's document. The film may have got it since that was saved.
};

/// What the list gets. Where that differs from what the file has, it is an edit, which the next write takes there.
ListedMarker MergeVersions(const MarkerVersions& inVersions);

/// The last edit that has added or removed the marker in the film.
UInt32 GetPlacingInFilm(const MarkerVersions& inVersions);

/// Some programs give all markers new IDs at each save, as earlier versions did when they read them. Such a marker is
/// known by its first ID, or else by what it says, and stays the one that the history and its properties belong to.
void FollowMarkerIDs(std::vector<MarkerVersions>& ioMarkers, const std::function<Guid(const Guid&)>& inGetFirstID);
}
