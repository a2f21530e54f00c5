#pragma once
#include <CV/Content/IContent.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/Types.h>
#include <CV/Marker/IMarkers.h>
#include <Core/Node.h>
#include <Marker/Marker.h>
#include <Marker/MarkerTimes.h>
#include <UlvoFoundation/Object.h>
#include <map>
#include <qeltemporalxmp/Marker.h>
#include <set>
#include <string>
#include <vector>

namespace CV {
class Marker;
using MarkerRef = InterfaceRef<Marker>;
}
namespace CV {
struct FileMarkers; // what a media's file has

class Markers : public IMarkers, public ISerializeable, public Node {
    ULVO_OBJECT(Markers, IMarkers, ISerializeable, Node, Markers)
public:
    static constexpr Guid kInterfaceID{"CF96E695-C410-45F1-9071-2E5DA80E4CF0"};
    Markers() : Node("Markers") {}
    ~Markers() override; // lets go of its markers

    void AddMarker(const IMarkerRef& inMarker); // gives it the list's times. These three notify
    void RemoveMarker(const IMarkerRef& inMarker);
    void MoveMarker(const IMarkerRef& inMarker, const TickTime& inNativeStartTime,
                    UInt32 inPlace = 0);             // 0: behind all others that start there
    void OffsetAllMarkers(const TickTime& inOffset); // these three are quiet
    void OffsetRangeOfMarkersWithNativeTime(const TickTime& inOffset, const TickTime& inFrom,
                                            const TickTime& inTo); // those that land from inFrom to inTo
    void SetSpeedAndTimeOffset(const MarkerTimes& inTimes);        // of the list and every marker
    void TakeOwner(const Markers& inFormer);                       // times and content of the owner's former list

    void SetContent(const IContentRef& inContent); // whose media's file the list follows; empty: none
    void OnContentMediaOnline(const IContentRef& inContent) { SetContent(inContent); }
    void OnContentMetadataChanged(const IContentRef& inContent, UInt32 inID);
    void OnContentMetadataWriteComplete(const UTF16String& inFilePath, UInt32 inID);
    void FinishReading(const IMediaMetaDataRef& inMetaData,
                       const FileMarkers& inFile); // the tasks call these two, on the main thread
    void FinishWriting(UInt32 inID, const Guid& inState, std::set<std::string> inEdited);

private:
    using MarkerMap = std::multimap<TickTime, MarkerRef>;   // by native start, then by place
    void OnChildMessage(const Message& inMessage) override; // a changed marker is a changed list
    void NotifyMarkersChanged(const MarkerRef& inMarker);
    MarkerMap::const_iterator
    FindMarkerIterator(const IMarkerRef& inMarker) const; // by its native start, then the object itself
    void Insert(const MarkerRef& inMarker);               // nothing else puts one in
    IMediaMetaDataRef GetMediaMetaData() const;           // empty: the content is no media, or not online
    TickTime GetContentStart() const;                     // where in its file the content begins
    bool CanWriteMarkers(const IMediaMetaDataRef& inMetaData) const;
    void UpdateFromMetadata();
    void WriteMarkersToMetadata(const IMediaMetaDataRef& inMetaData);
    void ApplyMetadataMarkers(const std::vector<qeltemporalxmp::MarkerRef>& inRecords);

    MarkerMap mMarkers;
    MarkerTimes mTimes;
    UInt32 mLastPlace = 0;
    IContentRef mContent;
    Guid mLastMetadataState;              // the file's, when list and file last agreed
    std::set<std::string> mEditedMarkers; // the IDs of markers added, changed and removed since
    std::set<UInt32> mPendingWrites;      // the IDs of writes whose messages may still come
    bool mHasNewEdits = false;
    bool mIsBusy = false; // a task reads or writes the file
public:
    const StoredClass& GetStoredClass() const override;
    void Serialize(StoredPart& ioPart) override;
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
    double GetSpeed() const override;
    TickTime GetTimeOffset() const override;
    TickTime ConvertToNativeTime(const TickTime& inTime) const override;
    TickTime ConvertFromNativeTime(const TickTime& inTime) const override;
    IMarkersRef Clone() const override;
};
using MarkersRef = InterfaceRef<Markers>;
}
