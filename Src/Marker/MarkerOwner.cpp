/*
 * Holds the Markers object of its owner and passes calls and content messages on to it. Init,
 * CopyInit or a reading Serialize has to come first, because the other calls use mMarkers without
 * a check of their own, except for ReplaceMarkers, which demands that it is set. The content comes
 * through Init or SetMarkerContent.
 */
#include <Core/ExchangeChildren.h>
#include <Core/OneOwner.h>
#include <Marker/MarkerOwner.h>
#include <Marker/Markers.h>
#include <Utils/ExpectVersion.h>

namespace CV {

void MarkerOwner::Init(const IContentRef& inContent)
{
    const MarkersRef markers = MakeObject<Markers>();
    mMarkers = IMarkersRef(markers);
    markers->SetContent(inContent);
}

// Takes a clone, as with the same reference both owners would share one object.
void MarkerOwner::CopyInit(const MarkerOwner& inSource) { mMarkers = inSource.mMarkers->Clone(); }

void MarkerOwner::ReplaceMarkers(const IMarkersRef& inMarkers)
{
    QELCORE_REQUIRE(inMarkers != NULL);
    QELCORE_CONTRACT(mMarkers, "mMarkers != NULL", qelcore::config::kInputContractViolation);
    // Has to come before the assignment, which gives up the old object that is handed over here.
    MarkersRef(inMarkers)->TakeOwner(*MarkersRef(mMarkers.Get()).Get());
    mMarkers = inMarkers;
}

void MarkerOwner::ExchangeMarkers(MarkerOwner& ioOther) { ExchangeChildren(mMarkers, ioOther.mMarkers); }

void MarkerOwner::Serialize(StoredPart& ioPart)
{
    StoredPart section = ioPart.OptionalSection("MarkerOwner");
    ExpectVersion(section.GetVersion(), 1);
    SerializeOwned(section, "Markers", mMarkers);
    // A part that holds no markers still leaves an object for the other methods to call. It has no
    // content until SetMarkerContent gives it one.
    if (ioPart.IsReading() && !mMarkers) Init({});
}

void MarkerOwner::SetMarkerContent(const IContentRef& inContent) { MarkersRef(mMarkers.Get())->SetContent(inContent); }

void MarkerOwner::SetSpeedAndTimeOffset(double inSpeed, const TickTime& inTimeOffset)
{
    MarkersRef(mMarkers.Get())->SetSpeedAndTimeOffset({inSpeed, inTimeOffset});
}

void MarkerOwner::OffsetAllMarkers(const TickTime& inOffset) { MarkersRef(mMarkers.Get())->OffsetAllMarkers(inOffset); }

void MarkerOwner::OffsetRangeOfMarkersWithNativeTime(const TickTime& inOffset, const TickTime& inFrom,
                                                     const TickTime& inTo)
{
    MarkersRef(mMarkers.Get())->OffsetRangeOfMarkersWithNativeTime(inOffset, inFrom, inTo);
}

void MarkerOwner::HandleContentMessage(const Message& inMessage)
{
    const MarkersRef markers(mMarkers.Get());
    // Changed content takes the same path as content that has come online. Messages of kinds not
    // named here have no effect.
    if (MessageCast<ContentMediaOnlineMessage>(inMessage) || MessageCast<ContentChangedMessage>(inMessage))
        markers->OnContentMediaOnline();
    else if (const auto* const changed = MessageCast<ContentMetadataChangedMessage>(inMessage))
        markers->OnContentMetadataChanged(changed->mParam2);
    else if (const auto* const complete = MessageCast<ContentMetadataWriteCompleteMessage>(inMessage))
        markers->OnContentMetadataWriteComplete(complete->mParam1, complete->mParam3);
}

}
