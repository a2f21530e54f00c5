#pragma once
#include <CV/Content/IContent.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/Types.h>
#include <CV/Marker/IMarkers.h>
#include <Core/Node.h>
#include <Marker/Marker.h>
#include <Marker/MarkerTimes.h>
#include <Marker/MarkerVersion.h>
#include <UlvoFoundation/Object.h>
#include <compare>
#include <map>
#include <memory>
#include <utility>
#include <vector>

namespace CV {
class MarkerFileLink;

/// The markers of a clip or a sequence, each a child node of the list. A marker may stand in it twice. It belongs to
/// the main thread.
///
/// The list remembers each marker that it has had. So the history finds it again, whether an edit has taken it out or
/// the media's file, and it comes back with all that the file doesn't hold.
class Markers : public IMarkers, public ISerializeable, public Node {
    ULVO_OBJECT(Markers, IMarkers, ISerializeable, Node, Markers)

    /// The place orders markers of one start: a greater one was added later.
    struct Position {
        TickTime mStart;
        UInt64 mPlace;
        auto operator<=>(const Position&) const = default;
    };
    using MarkerMap = std::multimap<Position, MarkerRef>;

public:
    static constexpr Guid kInterfaceID{"CF96E695-C410-45F1-9071-2E5DA80E4CF0"};
    static constexpr StoredClass kStored{"Markers", kMarkersClassID, 3};

    /// One standing of a marker in the list. It exists for as long as the list, so that putting a marker back needs no
    /// memory, and gives it its former place among those of the same start.
    class Entry {
    public:
        enum State {
            kState_InList,
            kState_Lost,   // the file had the marker no more
            kState_Removed // by an edit
        };
        State GetState() const { return mState; }
        bool IsInList() const { return mState == kState_InList; }
        const MarkerRef& GetMarker() const { return IsInList() ? mInList->second : mOutside.mapped(); }
        const Position& GetPosition() const { return IsInList() ? mInList->first : mOutside.key(); }
        /// One that was cut and pasted, or stands there twice, has several entries. The one with the highest rank counts.
        std::pair<bool, EditNumber> GetRank() const { return {IsInList(), mPlacing}; }

        EditNumber mPlacing = 0;             // what has added it to the list or removed it
        qeltemporalxmp::MarkerRef mInFilm{}; // as the document tells of it, until the list has met the film

    private:
        friend class Markers;
        State mState = kState_Removed;
        MarkerMap::iterator mInList;   // while it is there
        MarkerMap::node_type mOutside; // while it is not
    };

    Markers();
    ~Markers() override;
    void CopyInit(const Markers& inSource);

    /// The steps of edits. Those that change the list send its message and ask for a write. A marker that the list has
    /// never had is reported: the answer is then null, and nothing changes.
    Entry* AddMarker(const MarkerRef& inMarker);
    Entry* RemoveMarker(const MarkerRef& inMarker);

    /// Go back and forth between what AddMarker and RemoveMarker have done. They heed what the file has done meanwhile.
    void PutBack(Entry& ioEntry);
    void TakeOut(Entry& ioEntry);

    void MoveMarker(Entry& ioEntry, const TickTime& inNativeStartTime, UInt64 inPlace);

    /// The first entry of the marker, preferably one in the list. Null is reported.
    Entry* FindEntry(const MarkerRef& inMarker);

    /// A place behind all that there are.
    UInt64 NewPlace() { return ++mLastPlace; }

    using Records = std::map<Marker*, Marker::RecordRef>;

    /// Shift markers in native time: all, or those that land from inFrom to inTo. They send and write nothing. With the
    /// records that it answers, the former ones, all are shifted back without memory.
    Records OffsetAllMarkers(const TickTime& inOffset, Records inRecords = {});
    void OffsetRangeOfMarkersWithNativeTime(const TickTime& inOffset, const TickTime& inFrom, const TickTime& inTo);

    /// How far OffsetAllMarkers has moved all markers so far. That happens outside the history too, so a step that keeps
    /// a start adds what has come since.
    const TickTime& GetTotalOffset() const { return mTotalOffset; }

    void SetSpeedAndTimeOffset(const MarkerTimes& inTimes);

    /// Takes the times and the content of the list whose owner this one gets.
    void TakeOwner(const Markers& inFormer);

    /// Names the content whose media's file the list follows. With any other content, or none, it follows no file. If
    /// another content object plays another file, the markers stay out of that one.
    void SetContent(const IContentRef& inContent);

    /// The markers that it has now stay out of the file of the next content.
    void LeaveFile();

    void OnContentMediaOnline();
    void OnContentMetadataChanged(UInt32 inWriteID);
    void OnContentMetadataWriteComplete(UInt32 inWriteID, Result inResult);

    UInt32 GetMarkerCount(const MarkerTypeFilterRef& inFilter) const override;
    void GetMarkersAtTime(const TickTime& inTime, MarkerList& ioMarkers,
                          const MarkerTypeFilterRef& inFilter) const override;
    void GetMarkersOfType(MarkerList& ioMarkers, const MarkerTypeFilterRef& inFilter) const override;
    IMarkerRef GetMarker(const UTF16String& inName, const MarkerTypeFilterRef& inFilter) const override;
    IMarkerRef GetMarker(const TickTime& inTime, const MarkerTypeFilterRef& inFilter) const override;
    IMarkerRef GetNextMarker(const IMarkerRef& inMarker, const MarkerTypeFilterRef& inFilter) const override;
    IMarkerRef GetNextMarker(const TickTime& inTime, const MarkerTypeFilterRef& inFilter) const override;
    IMarkerRef GetPreviousMarker(const IMarkerRef& inMarker, const MarkerTypeFilterRef& inFilter) const override;
    IMarkerRef GetPreviousMarker(const TickTime& inTime, const MarkerTypeFilterRef& inFilter) const override;
    IActionRef CreateAddMarkerAction(const IMarkerRef& inMarker) override;
    IActionRef CreateMoveMarkerAction(const IMarkerRef& inMarker, const TickTime& inTime) override;
    IActionRef CreateOffsetMarkersWithNativeTimeAction(const TickTime& inOffset) override;
    IActionRef CreateRemoveMarkerAction(const IMarkerRef& inMarker) override;
    IActionRef CreateRemoveMarkersAction(const MarkerTypeFilterRef& inFilter) override;
    double GetSpeed() const override { return mTimes.mSpeed; }
    TickTime GetTimeOffset() const override { return mTimes.mTimeOffset; }
    TickTime ConvertToNativeTime(const TickTime& inTime) const override { return mTimes.ToNativeTime(inTime); }
    TickTime ConvertFromNativeTime(const TickTime& inTime) const override { return mTimes.ToDisplayDuration(inTime); }
    IMarkersRef Clone() const override;

    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

    /// For the dialogue with the file, which sends the messages itself.
    MarkerFileLink* GetFileLink() const { return mFileLink.get(); }
    std::vector<Entry*> FindEntries(const Guid& inMarkerID); // those in the list first, in its order
    bool HasHadMarkers() const { return !mEntries.empty(); }
    std::vector<Entry*> GetEntries(); // also those that are out of the list
    Entry& Insert(const MarkerRef& inMarker);
    Entry& InsertRemoved(const MarkerRef& inMarker);
    void SetState(Entry& ioEntry, Entry::State inState);
    void TakeRecord(const Entry& inEntry, const Marker::RecordRef& inRecord); // with the same ID
    static void SetEdits(const Entry& inEntry, const MarkerEdits& inEdits) { inEntry.GetMarker()->mEdits = inEdits; }
    static void NumberStart(const Entry& inEntry) // for what has moved it without a message
    {
        inEntry.GetMarker()->mEdits[kMarkerValue_StartTime] = NumberEdit();
    }

private:
    /// Sorted by the GUIDs of the marker IDs, which clones share.
    using EntryKey = std::pair<Guid, const Marker*>;
    using EntryMap = std::multimap<EntryKey, Entry>;
    static EntryKey GetKey(const MarkerRef& inMarker) { return {inMarker->GetGUID(), inMarker.Get()}; }

    void OnChildMessage(const Message& inMessage) override;
    void NotifyMarkersChanged(const Marker& inMarker);
    void WriteMarkersToMetadata(const Marker& inMarker);

    /// The entry of the marker that comes first in the list; the end when it has none.
    MarkerMap::const_iterator FindMarkerIterator(const MarkerRef& inMarker) const;

    /// The entries that start at a time of the owner's.
    std::pair<MarkerMap::const_iterator, MarkerMap::const_iterator> FindStartingAt(const TickTime& inTime) const;

    bool IsInList(const EntryKey& inKey) const;
    EntryMap::iterator Remember(const MarkerRef& inMarker); // outside of the list
    void PutIntoList(Entry& ioEntry);
    void TakeOutOfList(Entry& ioEntry, Entry::State inState);

    /// Files an entry under the start that its marker has now.
    void Refile(Entry& ioEntry, UInt64 inPlace);
    void RefileAll(const EntryKey& inKey);
    static Records MakeShiftedRecords(const std::vector<Entry*>& inEntries, const TickTime& inOffset);
    static void ExchangeRecords(Records& ioRecords);

    MarkerMap mMarkers;
    EntryMap mEntries; // of these, and of all that were there before
    MarkerTimes mTimes;
    UInt64 mLastPlace = 0;
    TickTime mTotalOffset;
    const std::unique_ptr<MarkerFileLink> mFileLink;
};
using MarkersRef = InterfaceRef<Markers>;
}
