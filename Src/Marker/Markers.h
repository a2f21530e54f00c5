#pragma once
#include <CV/Content/IContent.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/Types.h>
#include <CV/Marker/IMarkers.h>
#include <Core/Node.h>
#include <Marker/Marker.h>
#include <Marker/MarkerTimes.h>
#include <UlvoFoundation/Object.h>
#include <compare>
#include <map>
#include <memory>
#include <vector>

namespace CV {
class MarkerExecutorManager;
class MarkerRecords;
struct FileMarkers;
struct MarkerFileReport;

/// The markers of a clip or a sequence, each a child node of the list. A marker may stand in it twice. It belongs to
/// the main thread.
///
/// To keep in step with its media's file, the list remembers what the file had when it was last read or written.
/// Whatever differs from that in the list is an edit, which no reading takes away; whatever differs from it in the file
/// is taken over before anything is written.
class Markers : public IMarkers, public ISerializeable, public Node {
    ULVO_OBJECT(Markers, IMarkers, ISerializeable, Node, Markers)

    /// The place orders markers of one start: a greater one was added later.
    struct Position {
        TickTime mStart;
        UInt64 mPlace;
        auto operator<=>(const Position&) const = default;
    };
    using MarkerMap = std::multimap<Position, MarkerRef>;
    using MarkerIndex = std::multimap<const Marker*, MarkerMap::const_iterator>;

public:
    static constexpr Guid kInterfaceID{"CF96E695-C410-45F1-9071-2E5DA80E4CF0"};
    static constexpr StoredClass kStored{"Markers", kMarkersClassID, 3};

    /// The entry of a marker while it is out of the list. Putting it back needs no memory, and gives the marker its
    /// former place among those of the same start.
    struct Entry {
        MarkerMap::node_type mInMap;
        MarkerIndex::node_type mInIndex;
        TickTime mOffset; // of the list, as the marker left it
        explicit operator bool() const { return bool(mInMap); }
    };

    Markers() : Node("Markers") {}
    ~Markers() override;
    void CopyInit(const Markers& inSource);

    /// The steps of edits: each sends the list's message and asks for a write. A marker that is not found is reported,
    /// and nothing changes. AddMarker uses up ioEntry, which may be empty.
    void AddMarker(const MarkerRef& inMarker, Entry& ioEntry);
    Entry RemoveMarker(const MarkerRef& inMarker);
    void MoveMarker(const MarkerRef& inMarker, const TickTime& inNativeStartTime, UInt64 inPlace);

    /// A place behind all that there are.
    UInt64 NewPlace() { return ++mLastPlace; }

    /// 0 for a marker that is not in the list.
    UInt64 GetPlace(const MarkerRef& inMarker) const;

    /// Shift markers in native time: all, or those that land from inFrom to inTo. They send and write nothing.
    void OffsetAllMarkers(const TickTime& inOffset);

    /// How far OffsetAllMarkers has shifted the list so far. That happens outside the history too, so a native time
    /// that a step keeps is put back with what has been added since.
    const TickTime& GetOffset() const { return mOffset; }
    void OffsetRangeOfMarkersWithNativeTime(const TickTime& inOffset, const TickTime& inFrom, const TickTime& inTo);

    void SetSpeedAndTimeOffset(const MarkerTimes& inTimes);

    /// Takes the times and the content of the list whose owner this one gets.
    void TakeOwner(const Markers& inFormer);

    /// Names the content whose media's file the list follows. With any other content, or none, it follows no file.
    void SetContent(const IContentRef& inContent);

    void OnContentMediaOnline() { CheckFile(); }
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

private:
    void OnChildMessage(const Message& inMessage) override;
    void NotifyMarkersChanged();

    /// The first entry of the marker; the end when it has none.
    MarkerMap::const_iterator FindMarkerIterator(const MarkerRef& inMarker) const;

    /// The entries that start at a time of the owner's.
    std::pair<MarkerMap::const_iterator, MarkerMap::const_iterator> FindStartingAt(const TickTime& inTime) const;

    void Insert(const MarkerRef& inMarker);
    void Insert(const MarkerRef& inMarker, Entry& ioEntry);
    Entry Extract(MarkerMap::const_iterator inEntry);

    /// Files entries under the starts that their markers have now.
    void Refile(MarkerMap::const_iterator& ioEntry, UInt64 inPlace);
    void Refile(const Marker& inMarker);

    void OffsetMarkersOf(const std::vector<MarkerMap::const_iterator*>& inEntries, const TickTime& inOffset);

    // What follows is in MarkersMetadata.cpp. The manager calls UpdateFromMetadata, FinishReading and FinishWriting.
    friend class MarkerExecutorManager;

    /// Empty while the list follows no file, or its media is not online.
    IMediaMetaDataRef GetMediaMetaData() const;

    UTF16String GetFilePath() const;

    /// Where in its file the content begins.
    TickTime GetContentStart() const;

    MarkerRecords GetRecordsInFileTime() const;
    bool CanWriteMarkers(const IMediaMetaDataRef& inMetaData) const;
    bool NeedsReading(const IMediaMetaDataRef& inMetaData) const;

    /// Requests an update if there is something to read or to write.
    void CheckFile();

    /// Has UpdateFromMetadata called once, after whatever is changing the model now. It does not throw.
    void RequestUpdate();

    void UpdateFromMetadata(MarkerExecutorManager& ioManager);
    void WriteMarkersToMetadata(const IMediaMetaDataRef& inMetaData, MarkerExecutorManager& ioManager);
    void FinishReading(const IMediaMetaDataRef& inMetaData, const MarkerFileReport& inReport);
    void FinishWriting(const IMediaMetaDataRef& inMetaData, const MarkerFileReport& inReport);

    /// Takes over what has changed in the file from inBefore to inNow. Answers whether the list has changed.
    bool ApplyMetadataMarkers(const MarkerRecords& inBefore, const MarkerRecords& inNow, bool inMayRemove);

    void WriteUnwrittenMarkers(StoredPart& ioPart) const;
    void ReadUnwrittenMarkers(StoredPart& ioPart);

    MarkerMap mMarkers;
    MarkerIndex mIndex; // an entry for each of mMarkers
    MarkerTimes mTimes;
    UInt64 mLastPlace = 0;
    TickTime mOffset;

    IContentRef mContent;

    /// The state and the markers of the file when it was last read or written. Null: it had none, as far as is known.
    Guid mLastMetadataState;
    std::shared_ptr<const FileMarkers> mFileMarkers;

    UInt32 mLastWriteID = 0;
    bool mHasNewEdits = false;
    bool mIsUpdateRequested = false;
    bool mIsBusy = false; // a task reads or writes the file

    /// The state after an own write is noted without reading, and might be that of a change from outside.
    bool mHasWrittenSinceReading = false;
    bool mMustRead = false;
};
using MarkersRef = InterfaceRef<Markers>;
}
