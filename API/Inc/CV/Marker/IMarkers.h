#pragma once
#include <CV/Core/ChangeMessage.h>
#include <CV/Core/Types.h>
#include <CV/Project/Setting.h>
#include <qeltemporalxmp/Marker.h>
#include <utility>
#include <vector>

namespace CV {
using qeltemporalxmp::MarkerTypeFilterRef; // empty: every marker
using MarkerList = std::vector<IMarkerRef>;

class IMarker
    : public UlvoUnknown { // a point or a range, in the time of the clip or sequence that owns it; also answers IGlintCueMarker
public:
    static constexpr Guid kInterfaceID{"5CD5DC2B-1106-4AB0-9608-9423DA2E751D"};
    virtual UTF16String GetName() const = 0;
    virtual IActionRef CreateSetMarkerNameAction(const UTF16String& inName) = 0;
    virtual TickTime GetStartTime() const = 0;          // IMarkers moves it
    TickTime GetTime() const { return GetStartTime(); } // the same
    virtual TickTime GetDuration() const = 0;           // below 0 in a clip that plays backwards
    virtual IActionRef CreateSetMarkerDurationAction(const TickTime& inDuration) = 0; // from 0 on, there too
    virtual UTF16String GetComment() const = 0;
    virtual IActionRef CreateSetMarkerCommentsAction(const UTF16String& inComment) = 0;
    virtual UTF16String GetType() const = 0; // "Comment", "FLVCuePoint", any other text
    virtual IActionRef CreateSetMarkerTypeAction(const UTF16String& inType) = 0;
    virtual Guid GetGUID() const = 0; // clones have the same one
    virtual UTF16String GetLocation() const = 0;
    virtual IActionRef CreateSetMarkerLocationAction(const UTF16String& inLocation) = 0;
    virtual UTF16String GetTarget() const = 0;
    virtual IActionRef CreateSetMarkerTargetAction(const UTF16String& inTarget) = 0;
    virtual IMarkerRef Clone() const = 0; // in no list
};

class IMarkers
    : public UlvoUnknown { // the markers of one clip or sequence, by start; equal starts in the order of adding
public:
    static constexpr Guid kInterfaceID{"8D14F8FD-BA9B-43D6-9EEA-5B7566FD945B"};
    virtual UInt32 GetMarkerCount(const MarkerTypeFilterRef& inFilter = {}) const = 0;
    virtual void GetMarkersAtTime(const TickTime& inTime, MarkerList& ioMarkers,
                                  const MarkerTypeFilterRef& inFilter = {}) const = 0; // ranges that cover it
    virtual void GetMarkersOfType(MarkerList& ioMarkers,
                                  const MarkerTypeFilterRef& inFilter = {}) const = 0; // both append
    virtual IMarkerRef
    GetMarker(const UTF16String& inName,
              const MarkerTypeFilterRef& inFilter = {}) const = 0; // the first one; empty without one, as the next five
    virtual IMarkerRef GetMarker(const TickTime& inTime,
                                 const MarkerTypeFilterRef& inFilter = {}) const = 0; // that starts there
    virtual IMarkerRef GetNextMarker(const IMarkerRef& inMarker, const MarkerTypeFilterRef& inFilter = {}) const = 0;
    virtual IMarkerRef GetNextMarker(const TickTime& inTime, const MarkerTypeFilterRef& inFilter = {}) const = 0;
    virtual IMarkerRef GetPreviousMarker(const IMarkerRef& inMarker,
                                         const MarkerTypeFilterRef& inFilter = {}) const = 0;
    virtual IMarkerRef GetPreviousMarker(const TickTime& inTime, const MarkerTypeFilterRef& inFilter = {}) const = 0;
    virtual IActionRef CreateAddMarkerAction(const IMarkerRef& inMarker) = 0;
    virtual IActionRef CreateMoveMarkerAction(const IMarkerRef& inMarker, const TickTime& inTime) = 0;
    virtual IActionRef CreateOffsetMarkersWithNativeTimeAction(
        const TickTime& inOffset) = 0; // all of them, in the media's time; sends nothing
    virtual IActionRef CreateRemoveMarkerAction(const IMarkerRef& inMarker) = 0;
    virtual IActionRef CreateRemoveMarkersAction(const MarkerTypeFilterRef& inFilter) = 0;
    virtual double GetSpeed() const = 0; // these two for MarkerFactory
    virtual TickTime GetTimeOffset() const = 0;
    virtual TickTime
    ConvertToNativeTime(const TickTime& inTime) const = 0; // a point of the owner's time to the media's
    virtual TickTime
    ConvertFromNativeTime(const TickTime& inTime) const = 0; // a length of the media's time to the owner's
    virtual IMarkersRef Clone() const = 0;
};

class IMarkerOwner : public UlvoUnknown { // clips and sequences answer it
public:
    static constexpr Guid kInterfaceID{"9C2DBDB3-70DE-425E-A289-6A80A0D4CBD3"};
    virtual IMarkersRef GetMarkers() const = 0;
};

using NameValuePairs = std::vector<std::pair<UTF16String, UTF16String>>; // in order, names may repeat
class IGlintCueMarkerData : public UlvoUnknown { // plain values; a marker keeps them as they are when it gets them
public:
    static constexpr Guid kInterfaceID{"FC513647-87F9-4EE4-9260-265AA8B9739B"};
    CV_SETTING(bool, IsNavigationType)
    CV_SETTING(CV::NameValuePairs, NameValuePairs)
};
class IGlintCueMarker : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"B5D469B8-C2D8-4F7E-8E89-2326E1A2050B"};
    virtual bool HasGlintCueMarkerData() = 0;
    virtual IGlintCueMarkerDataRef GetGlintCueMarkerData() = 0; // a copy; empty when it has none
    virtual IActionRef CreateSetGlintCueMarkerDataAction(
        const IGlintCueMarkerDataRef& inGlintCueMarkerData) = 0; // these two send PropertyChangedMessage alone
    virtual IActionRef CreateClearGlintCueMarkerDataAction() = 0;
};
inline const ImmutableString kPropertyKey_GlintCueMarkerData =
    ImmutableString::CreateStatic("CV.Marker.GlintCueMarkerData");

namespace MarkerFactory { // in no list. Start and duration are the media's time; speed and offset those of the list that it is for
IMarkerRef CreateMarker(const UTF16String& inName, const TickTime& inStartTime, const TickTime& inDuration,
                        double inSpeed, const TickTime& inTimeOffset, const UTF16String& inComment,
                        const UTF16String& inType);
IMarkerRef CreateGlintCueMarker(const TickTime& inStartTime,
                                const UTF16String& inName); // "FLVCuePoint", with empty data
IGlintCueMarkerDataRef CreateGlintCueMarkerData(bool inIsNavigationType, const NameValuePairs& inNameValuePairs);
}

struct MarkerChangedMessage : SimpleMessage<MarkerChangedMessage, IMarkerRef> {
    using SimpleMessage::SimpleMessage;
};
struct MarkersChangedMessage : SimpleMessage<MarkersChangedMessage, IMarkersRef> {
    using SimpleMessage::SimpleMessage;
}; // also when a marker in it has changed
}
