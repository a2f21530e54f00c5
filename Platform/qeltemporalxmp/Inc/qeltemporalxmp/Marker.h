#pragma once
#include <HalvornXMP/XMP.h>
#include <UlvoFoundation/Types.h>
#include <UlvoFoundation/Unknown.h>
#include <array>
#include <compare>
#include <iterator>
#include <memory>
#include <qelcore/String.h>
#include <qelmediatypes/TickTime.h>
#include <set>
#include <string>
#include <utility>
#include <vector>

namespace qeltemporalxmp {
using qelcore::UTF16String;
using qelmediatypes::TickTime;

/// An entry of a marker's cue-point list.
struct CustomMarkerParam {
    UTF16String mKey;
    UTF16String mValue;
    bool operator==(const CustomMarkerParam&) const = default;
};

/// The texts of a marker, each with its field in a packet. This is all that a new one needs here: the record then has
/// GetName and SetName for it, and it is stored, compared and merged. Documents have them in this order, with the key
/// "mName".
#define QEL_MARKER_TEXTS(Text)                                                                                         \
    Text(Type, "type") Text(Name, "name") Text(Comment, "comment") Text(Location, "location") Text(Target, "target")   \
        Text(CuePointType, "cuePointType") Text(Speaker, "speaker") Text(Probability, "probability")

#define QEL_MARKER_NUMBER(Name, Field) kMarkerText_##Name,
enum MarkerText : std::size_t { QEL_MARKER_TEXTS(QEL_MARKER_NUMBER) };
#undef QEL_MARKER_NUMBER

#define QEL_MARKER_KEYS(Name, Field) {Field, u"m" #Name},
inline constexpr struct {
    const char* mField;
    const char16_t* mKey;
} kMarkerTexts[] = {QEL_MARKER_TEXTS(QEL_MARKER_KEYS)};
#undef QEL_MARKER_KEYS

/// All that is known of one marker, in the time of its media or sequence. It is a plain value and checks nothing.
class Marker {
public:
    /// An empty marker with a new GUID, whose text is its marker ID.
    Marker() : Marker(std::string()) {}

    /// The ID is UTF-8, and always gives the same GUID: the one that it spells, or else its hash. An empty ID gives a
    /// new GUID.
    explicit Marker(const std::string& inMarkerID);

    const std::string& GetMarkerID() const { return mMarkerID; }
    const Ulvo::Guid& GetGUID() const { return mGUID; }

#define QEL_MARKER_ACCESS(Name, Field)                                                                                 \
    const UTF16String& Get##Name() const { return GetText(kMarkerText_##Name); }                                       \
    void Set##Name(const UTF16String& in##Name) { SetText(kMarkerText_##Name, in##Name); }
    QEL_MARKER_TEXTS(QEL_MARKER_ACCESS)
#undef QEL_MARKER_ACCESS
    const UTF16String& GetText(std::size_t inText) const { return mContent.mTexts[inText]; }
    void SetText(std::size_t inText, const UTF16String& inValue) { mContent.mTexts[inText] = inValue; }

    TickTime GetStartTime() const { return mContent.mStartTime; }
    void SetStartTime(const TickTime& inStartTime) { mContent.mStartTime = inStartTime; }
    TickTime GetDuration() const { return mContent.mDuration; }
    void SetDuration(const TickTime& inDuration) { mContent.mDuration = inDuration; }
    const std::vector<CustomMarkerParam>& GetCuePointList() const { return mContent.mCuePointList; }
    void SetCuePointList(const std::vector<CustomMarkerParam>& inCuePointList)
    {
        mContent.mCuePointList = inCuePointList;
    }

    /// Compares everything but the marker ID and the GUID.
    bool operator==(const Marker& inOther) const { return mContent == inOther.mContent; }

private:
    struct Content {
        TickTime mStartTime, mDuration;
        std::array<UTF16String, std::size(kMarkerTexts)> mTexts;
        std::vector<CustomMarkerParam> mCuePointList;
        bool operator==(const Content&) const = default;
    };
    std::string mMarkerID;
    Ulvo::Guid mGUID;
    Content mContent;
};
using MarkerRef = std::shared_ptr<Marker>;

/// The marker as a packet gives it back: mostly the marker itself. But no packet holds all characters, and a time below
/// zero would make the whole packet unreadable.
MarkerRef AsInPacket(const MarkerRef& inMarker);

/// Chooses markers by their type, which is compared exactly.
class MarkerTypeFilter {
public:
    /// Lets everything pass.
    MarkerTypeFilter() = default;

    /// An exclusive filter lets the types pass that are not listed, any other one those that are.
    MarkerTypeFilter(std::set<UTF16String> inTypes, bool inExclusive)
        : mFilterList(std::move(inTypes)), mExclusiveMode(inExclusive)
    {
    }

    const std::set<UTF16String>& GetFilterList() const { return mFilterList; }
    bool GetExclusiveMode() const { return mExclusiveMode; }
    bool Validate(const UTF16String& inType) const { return mFilterList.contains(inType) != mExclusiveMode; }

private:
    std::set<UTF16String> mFilterList;
    bool mExclusiveMode = true;
};
using MarkerTypeFilterRef = Ulvo::ObjectPtr<const MarkerTypeFilter>;

/// Appends the markers of a packet: the property "markers" of the namespace urn:qel:temporalxmp:1. One that has no ID
/// there gets the same one each time. Answers whether the packet has the property, which may be empty. Throws XMP_Error,
/// and appends nothing, when the property is damaged.
bool ReadAllMarkers(const TXMPMeta& inMeta, std::vector<MarkerRef>& ioMarkers);

/// Puts the markers in place of those that the packet held. Its other properties stay. Null entries are skipped. When
/// the last marker goes, an empty property tells other readers so.
void WriteAllMarkers(const std::vector<MarkerRef>& inMarkers, TXMPMeta& ioMeta);
}
