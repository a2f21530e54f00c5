#pragma once
#include <CV/Core/ChangeMessage.h>
#include <CV/Core/IAction.h>
#include <CV/Core/Types.h>
#include <CV/Project/Setting.h>
#include <qeltemporalxmp/Marker.h>
#include <utility>
#include <vector>

// A marker is stored in the time of its media, the native time. Hosts see the time of the clip that owns it: the native
// time divided by the speed, counted from the end when the clip plays backwards. A sequence has one time only.
namespace CV {

/// Chooses markers by their type. An empty reference lets every marker pass.
using qeltemporalxmp::MarkerTypeFilterRef;

using MarkerList = std::vector<IMarkerRef>;

/// A named point or range of a clip or a sequence. It also answers IGlintCueMarker. Use it on the main thread.
class IMarker : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"5CD5DC2B-1106-4AB0-9608-9423DA2E751D"};
    virtual UTF16String GetName() const = 0;
    virtual IActionRef CreateSetMarkerNameAction(const UTF16String& inName) = 0;

    /// In the time of its owner. IMarkers::CreateMoveMarkerAction changes it.
    virtual TickTime GetStartTime() const = 0;

    /// Another name for GetStartTime.
    TickTime GetTime() const { return GetStartTime(); }

    /// In the time of its owner. It is below zero in a clip that plays backwards, where the range ends before its
    /// start.
    virtual TickTime GetDuration() const = 0;

    /// The duration must not be below zero, also in a clip that plays backwards.
    virtual IActionRef CreateSetMarkerDurationAction(const TickTime& inDuration) = 0;

    virtual UTF16String GetComment() const = 0;
    virtual IActionRef CreateSetMarkerCommentsAction(const UTF16String& inComment) = 0;

    /// "Comment", "FLVCuePoint", or any text of the host's.
    virtual UTF16String GetType() const = 0;
    virtual IActionRef CreateSetMarkerTypeAction(const UTF16String& inType) = 0;

    /// It stays the same in documents, in the media's file and in copies of the list.
    virtual Guid GetGUID() const = 0;

    /// The location and the target are two further texts, whose meaning is the host's.
    virtual UTF16String GetLocation() const = 0;
    virtual IActionRef CreateSetMarkerLocationAction(const UTF16String& inLocation) = 0;
    virtual UTF16String GetTarget() const = 0;
    virtual IActionRef CreateSetMarkerTargetAction(const UTF16String& inTarget) = 0;

    /// A copy that is in no list. The list that it is added to gives it an ID of its own: it is another marker.
    virtual IMarkerRef Clone() const = 0;
};

/// The markers of one clip or sequence, ordered by their native start and then by when they were added. Times are the
/// owner's unless a name says otherwise. A search that finds nothing answers an empty reference. Use it on the main
/// thread.
///
/// A clip's list keeps in step with the XMP packet of its media's file, in the background, for as long as the host
/// pumps the main thread. The file's markers arrive with a MarkersChangedMessage and without undo. Edits are written to
/// the file if it has a packet, may be written and is no still; the other clips of that file then show them too. A clip
/// that comes to play another file shows the markers that it had, but that file doesn't get them. If it is the media that
/// was linked to another file, that gets what was added or changed here.
class IMarkers : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"8D14F8FD-BA9B-43D6-9EEA-5B7566FD945B"};
    virtual UInt32 GetMarkerCount(const MarkerTypeFilterRef& inFilter = {}) const = 0;

    /// Appends the ranges that cover the time: from their start up to, not including, their end. A marker without a
    /// duration covers nothing.
    virtual void GetMarkersAtTime(const TickTime& inTime, MarkerList& ioMarkers,
                                  const MarkerTypeFilterRef& inFilter = {}) const = 0;

    /// Appends all markers that pass the filter.
    virtual void GetMarkersOfType(MarkerList& ioMarkers, const MarkerTypeFilterRef& inFilter = {}) const = 0;

    /// The first marker with that name.
    virtual IMarkerRef GetMarker(const UTF16String& inName, const MarkerTypeFilterRef& inFilter = {}) const = 0;

    /// The first marker that starts at that time.
    virtual IMarkerRef GetMarker(const TickTime& inTime, const MarkerTypeFilterRef& inFilter = {}) const = 0;

    /// Next and previous go by the native time, also in a clip that plays backwards. The searches by time pass over the
    /// markers that start at that time.
    virtual IMarkerRef GetNextMarker(const IMarkerRef& inMarker, const MarkerTypeFilterRef& inFilter = {}) const = 0;
    virtual IMarkerRef GetNextMarker(const TickTime& inTime, const MarkerTypeFilterRef& inFilter = {}) const = 0;
    virtual IMarkerRef GetPreviousMarker(const IMarkerRef& inMarker,
                                         const MarkerTypeFilterRef& inFilter = {}) const = 0;
    virtual IMarkerRef GetPreviousMarker(const TickTime& inTime, const MarkerTypeFilterRef& inFilter = {}) const = 0;

    /// The marker keeps its native times, and gets the list's speed and time offset.
    virtual IActionRef CreateAddMarkerAction(const IMarkerRef& inMarker) = 0;

    /// The time must not be below zero.
    virtual IActionRef CreateMoveMarkerAction(const IMarkerRef& inMarker, const TickTime& inTime) = 0;

    /// Shifts all markers. It sends no message and starts no write to the file.
    virtual IActionRef CreateOffsetMarkersWithNativeTimeAction(const TickTime& inOffset) = 0;

    virtual IActionRef CreateRemoveMarkerAction(const IMarkerRef& inMarker) = 0;

    /// Removes the markers that pass the filter when the action is executed.
    virtual IActionRef CreateRemoveMarkersAction(const MarkerTypeFilterRef& inFilter) = 0;

    /// Below zero when the clip plays backwards.
    virtual double GetSpeed() const = 0;

    /// Where the native time zero lies when the clip plays backwards.
    virtual TickTime GetTimeOffset() const = 0;

    /// Converts a point in the owner's time to the native time.
    virtual TickTime ConvertToNativeTime(const TickTime& inTime) const = 0;

    /// Converts a native length, not a point, to the owner's time.
    virtual TickTime ConvertFromNativeTime(const TickTime& inTime) const = 0;

    /// A list without an owner, with clones of all markers.
    virtual IMarkersRef Clone() const = 0;
};

/// What clips and sequences answer to hand out their markers.
class IMarkerOwner : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"9C2DBDB3-70DE-425E-A289-6A80A0D4CBD3"};
    virtual IMarkersRef GetMarkers() const = 0;
};

/// The parameters of a cue point, in order. Names may repeat.
using NameValuePairs = std::vector<std::pair<UTF16String, UTF16String>>;

/// The values of a cue point. Changing them changes no marker: hand them to one with IGlintCueMarker.
class IGlintCueMarkerData : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"FC513647-87F9-4EE4-9260-265AA8B9739B"};
    CV_SETTING(bool, IsNavigationType)
    CV_SETTING(CV::NameValuePairs, NameValuePairs)
};

/// The cue-point data of a marker. It is a property of the marker: projects keep it, the media's file does not, and its
/// actions send PropertiesChangedMessage in place of MarkerChangedMessage.
class IGlintCueMarker : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"B5D469B8-C2D8-4F7E-8E89-2326E1A2050B"};
    virtual bool HasGlintCueMarkerData() = 0;

    /// A new copy; empty when the marker has none.
    virtual IGlintCueMarkerDataRef GetGlintCueMarkerData() = 0;

    /// The action stores a copy of the data as it is now.
    virtual IActionRef CreateSetGlintCueMarkerDataAction(const IGlintCueMarkerDataRef& inGlintCueMarkerData) = 0;

    virtual IActionRef CreateClearGlintCueMarkerDataAction() = 0;
};
/// The property of a marker that holds its cue-point data.
inline const ImmutableString kPropertyKey_GlintCueMarkerData =
    ImmutableString::CreateStatic("CV.Marker.GlintCueMarkerData");

/// Makes markers that are in no list. Start and duration are native times, and must not be below zero: see
/// IMarkers::ConvertToNativeTime.
namespace MarkerFactory {

/// The speed and the time offset hold until the marker joins a list.
IMarkerRef CreateMarker(const UTF16String& inName, const TickTime& inStartTime, const TickTime& inDuration,
                        double inSpeed, const TickTime& inTimeOffset, const UTF16String& inComment,
                        const UTF16String& inType);

/// A marker of the type "FLVCuePoint", with empty cue-point data. The name must not be empty.
IMarkerRef CreateGlintCueMarker(const TickTime& inStartTime, const UTF16String& inName);

IGlintCueMarkerDataRef CreateGlintCueMarkerData(bool inIsNavigationType, const NameValuePairs& inNameValuePairs);
}

/// Sent by a marker, mParam1, when its start, its duration or one of its texts has changed.
struct MarkerChangedMessage : SimpleMessage<MarkerChangedMessage, IMarkerRef> {
    using SimpleMessage::SimpleMessage;
};

/// Sent by a list, mParam1, when a marker has been added, changed or removed. Its owner then sends ClipChangedMessage
/// or SequenceChangedMessage.
struct MarkersChangedMessage : SimpleMessage<MarkersChangedMessage, IMarkersRef> {
    using SimpleMessage::SimpleMessage;
};
}
