/*
 * Makes the data of a cue point and stores it as a flag, a count and numbered pairs of name and
 * value. Writing goes by the count, while reading also checks that each pair is there.
 */
#include "GlintCueMarkerData.h"
#include <CV/Core/StoredPart.h>
#include <Core/CreatableClass.h>

namespace CV {

CV_CREATABLE_CLASS(GlintCueMarkerData)

IGlintCueMarkerDataRef MarkerFactory::CreateGlintCueMarkerData(bool inIsNavigationType,
                                                               const NameValuePairs& inNameValuePairs)
{
    const IGlintCueMarkerDataRef data = MakeObject<GlintCueMarkerData>();
    data->SetIsNavigationType(inIsNavigationType);
    data->SetNameValuePairs(inNameValuePairs);
    return data;
}

// False: the document has no such pair.
static bool SerializePair(StoredPart& ioPart, UInt32 inIndex, NameValuePairs::value_type& ioPair)
{
    // Both calls must run before the results are joined: a || of the calls would skip the value
    // once a name was found.
    const bool hasName = ioPart.Value(NumberedKey("NamePair", inIndex), ioPair.first);
    const bool hasValue = ioPart.Value(NumberedKey("ValuePair", inIndex), ioPair.second);
    return hasName || hasValue;
}

void GlintCueMarkerData::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(1, kStored.mName);
    ioPart.Value("IsNavigationType", mIsNavigationType);
    // Stays zero if a document has no count, which then gives no pairs.
    UInt64 count = ioPart.IsWriting() ? mNameValuePairs.size() : 0;
    ioPart.Value("NameValuePairsCount", count);
    if (ioPart.IsWriting()) {
        for (UInt32 index = 0; index < count; ++index) SerializePair(ioPart, index, mNameValuePairs[index]);
        return;
    }

    NameValuePairs pairs;
    for (UInt32 index = 0; index < count; ++index) {
        NameValuePairs::value_type pair;
        // With a count of 1000 but two stored pairs, reading ends at index 2. A pair with only one
        // half is kept.
        if (!SerializePair(ioPart, index, pair)) break; // a damaged count may be any number
        pairs.push_back(std::move(pair));
    }
    // Replaced at the end, so a failure while reading leaves the former pairs in place.
    mNameValuePairs = std::move(pairs);
}

}
