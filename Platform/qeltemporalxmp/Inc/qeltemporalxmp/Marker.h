#pragma once
#include <HalvornXMP/XMP.h>
#include <UlvoFoundation/Types.h>
#include <UlvoFoundation/Unknown.h>
#include <compare>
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

    const UTF16String& GetName() const { return mContent.mName; }
    void SetName(const UTF16String& inName) { mContent.mName = inName; }
    const UTF16String& GetComment() const { return mContent.mComment; }
    void SetComment(const UTF16String& inComment) { mContent.mComment = inComment; }
    const UTF16String& GetType() const { return mContent.mType; }
    void SetType(const UTF16String& inType) { mContent.mType = inType; }
    const UTF16String& GetLocation() const { return mContent.mLocation; }
    void SetLocation(const UTF16String& inLocation) { mContent.mLocation = inLocation; }
    const UTF16String& GetTarget() const { return mContent.mTarget; }
    void SetTarget(const UTF16String& inTarget) { mContent.mTarget = inTarget; }
    const UTF16String& GetCuePointType() const { return mContent.mCuePointType; }
    void SetCuePointType(const UTF16String& inCuePointType) { mContent.mCuePointType = inCuePointType; }
    const UTF16String& GetSpeaker() const { return mContent.mSpeaker; }
    void SetSpeaker(const UTF16String& inSpeaker) { mContent.mSpeaker = inSpeaker; }
    const UTF16String& GetProbability() const { return mContent.mProbability; }
    void SetProbability(const UTF16String& inProbability) { mContent.mProbability = inProbability; }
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
        UTF16String mName, mComment, mType, mLocation, mTarget, mCuePointType, mSpeaker, mProbability;
        std::vector<CustomMarkerParam> mCuePointList;
        bool operator==(const Content&) const = default;
    };
    std::string mMarkerID;
    Ulvo::Guid mGUID;
    Content mContent;
};
using MarkerRef = std::shared_ptr<Marker>;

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
