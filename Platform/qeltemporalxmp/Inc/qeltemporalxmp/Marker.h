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
#include <vector>

namespace qeltemporalxmp {
using qelcore::UTF16String;
using qelmediatypes::TickTime;

struct CustomMarkerParam { // an entry of the cue-point list
    UTF16String mKey;
    UTF16String mValue;
    bool operator==(const CustomMarkerParam&) const = default;
};

class Marker {
public:
    Marker();                                       // a new GUID, its text as marker ID, the rest empty and zero
    explicit Marker(const std::string& inMarkerID); // UTF-8
    const std::string& GetMarkerID() const;         // fixed, like the GUID
    const Ulvo::Guid& GetGUID() const;

    const UTF16String& GetName() const;
    void SetName(const UTF16String& inName);
    const UTF16String& GetComment() const;
    void SetComment(const UTF16String& inComment);
    const UTF16String& GetType() const;
    void SetType(const UTF16String& inType); // "Comment", "FLVCuePoint", …
    const UTF16String& GetLocation() const;
    void SetLocation(const UTF16String& inLocation);
    const UTF16String& GetTarget() const;
    void SetTarget(const UTF16String& inTarget);
    const UTF16String& GetCuePointType() const;
    void SetCuePointType(const UTF16String& inCuePointType);
    const UTF16String& GetSpeaker() const;
    void SetSpeaker(const UTF16String& inSpeaker);
    const UTF16String& GetProbability() const;
    void SetProbability(const UTF16String& inProbability);
    TickTime GetStartTime() const;
    void SetStartTime(const TickTime& inStartTime); // unchecked
    TickTime GetDuration() const;
    void SetDuration(const TickTime& inDuration);
    const std::vector<CustomMarkerParam>& GetCuePointList() const;
    void SetCuePointList(const std::vector<CustomMarkerParam>& inCuePointList);

    bool operator==(const Marker& inOther) const; // all but marker ID and GUID
};
using MarkerRef = std::shared_ptr<Marker>;

class MarkerTypeFilter {
public:
    MarkerTypeFilter() = default; // no types, exclusive: everything passes
    MarkerTypeFilter(std::set<UTF16String> inTypes, bool inExclusive);
    const std::set<UTF16String>& GetFilterList() const { return mFilterList; }
    bool GetExclusiveMode() const { return mExclusiveMode; }
    bool Validate(const UTF16String& inType) const { return mFilterList.contains(inType) != mExclusiveMode; }

private:
    std::set<UTF16String> mFilterList;
    bool mExclusiveMode = true;
};
using MarkerTypeFilterRef = Ulvo::ObjectPtr<const MarkerTypeFilter>; // may be null

void ReadAllMarkers(const TXMPMeta& inMeta, std::vector<MarkerRef>& ioMarkers);  // appends
void WriteAllMarkers(const std::vector<MarkerRef>& inMarkers, TXMPMeta& ioMeta); // in place of those it held
}
