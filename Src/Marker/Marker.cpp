/*
 * Makes, edits and stores timed markers whose values sit in a record that copies share until one
 * of them is edited. EditRecord() separates a shared record and numbers the edit; the setter then
 * changes the value and sends the message. The record has native times, which MarkerTimes converts
 * for display. Cue point data is not in the record but in a property of the marker.
 */
#include "GlintCueMarkerData.h"
#include "MarkerJSON.h"
#include <CV/Core/StoredPart.h>
#include <Core/CreatableClass.h>
#include <Marker/Marker.h>
#include <Utils/MakeCopy.h>

namespace CV {

CV_CREATABLE_CLASS(Marker)

constexpr UInt32 kVersionWithNode = 2;

IMarkerRef MarkerFactory::CreateMarker(const UTF16String& inName, const TickTime& inTime, const TickTime& inDuration,
                                       double inSpeed, const TickTime& inTimeOffset, const UTF16String& inComment,
                                       const UTF16String& inType)
{
    QELCORE_REQUIRE(inTime >= qelmediatypes::kTime_Zero);
    QELCORE_REQUIRE(inDuration >= qelmediatypes::kTime_Zero);
    const auto record = std::make_shared<Marker::Record>();
    record->SetName(inName);
    record->SetStartTime(inTime);
    record->SetDuration(inDuration);
    record->SetComment(inComment);
    record->SetType(inType);
    return MakeObject<Marker>(record, MarkerTimes{inSpeed, inTimeOffset});
}

IMarkerRef MarkerFactory::CreateGlintCueMarker(const TickTime& inStartTime, const UTF16String& inName)
{
    QELCORE_REQUIRE(inStartTime >= qelmediatypes::kTime_Zero);
    QELCORE_REQUIRE(!inName.empty());
    const IMarkerRef marker = CreateMarker(inName, inStartTime, kTime_Zero, /*inSpeed=*/1.0,
                                           /*inTimeOffset=*/TickTime(1.0), /*inComment=*/{}, u"FLVCuePoint");
    // Attached at once, still without pairs, so that GetGlintCueMarkerData() finds data on a new
    // cue marker.
    IPropertiesRef(marker)->SetOpaqueUnknown(kPropertyKey_GlintCueMarkerData, MakeObject<GlintCueMarkerData>(),
                                             /*inPersistent=*/true);
    return marker;
}

Marker::Marker(RecordRef inRecord, const MarkerTimes& inTimes)
    : NodeWithNoChildren("Marker"), mRecord(std::move(inRecord)), mTimes(inTimes)
{
}

void Marker::CopyInit(const Marker& inSource)
{
    PropertiesImpl::CopyInit(inSource);
    // Shares the record instead of copying it; the first edit on either side gives that side its
    // own.
    mRecord = inSource.ShareRecord();
    mEdits = inSource.mEdits;
    mTimes = inSource.mTimes;
}

IMarkerRef Marker::Clone() const
{
    const MarkerRef copy = MakeCopy(*this);
    copy->mIsCopy = true;
    return copy;
}

const Marker::RecordRef& Marker::ShareRecord() const
{
    // Made when first needed, so that no caller gets a null.
    if (!mRecord) mRecord = std::make_shared<Record>();
    return mRecord;
}

// A record that nobody shares is edited in place, so that an edit is taken back without memory.
Marker::Record& Marker::EditRecord(MarkerValue inValue)
{
    // Counted by a second reference, whose release orders this after the reads of a thread that has let go of it.
    const bool isShared = RecordRef(ShareRecord()).use_count() > 2;
    // With the temporary reference, a record of this marker alone counts 2. From 3 on somebody
    // else has it too, and keeps the old values while this marker goes on with a copy.
    if (isShared) mRecord = std::make_shared<Record>(*mRecord);
    // Follows the copying, which may fail, so that no edit is numbered that never happened.
    mEdits[inValue] = NumberEdit();
    return *mRecord;
}

TickTime Marker::GetDuration() const
{
    // Converts the end rather than the duration, so that start and duration add up to the end as
    // displayed. If native 10 and 14 show as 5 and 7, the duration is 2.
    return mTimes.ToDisplayTime(GetNativeStartTime() + GetNativeDuration()) - GetStartTime();
}

void Marker::SetDuration(const TickTime& inDuration)
{
    QELCORE_REQUIRE(inDuration >= qelmediatypes::kTime_Zero);
    SetNativeDuration(mTimes.ToNativeDuration(inDuration));
}

void Marker::SetNativeDuration(const TickTime& inDuration)
{
    EditRecord(kMarkerValue_Duration).SetDuration(inDuration);
    NotifyChanged();
}

IGlintCueMarkerDataRef Marker::GetGlintCueMarkerData()
{
    // An object for GetOpaque() to fill from the stored property. Changing it does not change the
    // marker; that takes CreateSetGlintCueMarkerDataAction().
    IGlintCueMarkerDataRef data = MakeObject<GlintCueMarkerData>();
    return GetOpaque(kPropertyKey_GlintCueMarkerData, data) ? data : IGlintCueMarkerDataRef();
}

IActionRef Marker::CreateSetGlintCueMarkerDataAction(const IGlintCueMarkerDataRef& inGlintCueMarkerData)
{
    // Null is no way to remove the data: that has an action of its own.
    QELCORE_REQUIRE(inGlintCueMarkerData != NULL);
    return CreateSetOpaqueAction(kPropertyKey_GlintCueMarkerData, ISerializeableRef(inGlintCueMarkerData));
}

IActionRef Marker::CreateClearGlintCueMarkerDataAction()
{
    return CreateClearValueAction(kPropertyKey_GlintCueMarkerData);
}

static Marker::RecordRef ReadOldFields(StoredPart& ioPart)
{
    const auto record = std::make_shared<Marker::Record>();
    UTF16String name, comment;
    TickTime start, duration;
    ioPart.Value("Name", name);
    ioPart.Value("Time", start);
    ioPart.Value("Duration", duration);
    ioPart.Value("Comments", comment);
    record->SetName(name);
    record->SetStartTime(start);
    record->SetDuration(duration);
    record->SetComment(comment);
    // The old fields name no type, so each such marker becomes a comment.
    record->SetType(u"Comment");
    return record;
}

void Marker::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(1, kStored.mName);
    // Version 1 has only the old fields, version 2 puts the node before them, and from version 3
    // on one JSON text replaces them.
    if (ioPart.GetVersion() >= kVersionWithNode) Node::Serialize(ioPart);
    UTF16String text = ioPart.IsWriting() ? MarkerToJSON(GetRecord()) : UTF16String();
    ioPart.Value("QELMarker", text, Since{3});
    if (ioPart.IsWriting()) return;
    // An empty text means that none was stored, as before version 3. The record is replaced, not
    // edited, so those who share the former one keep it, and no edit is numbered.
    mRecord = text.empty() ? ReadOldFields(ioPart) : MarkerFromJSON(text);
}

}
