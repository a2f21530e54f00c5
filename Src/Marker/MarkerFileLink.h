#pragma once
#include <CV/Content/IContent.h>
#include <CV/Core/Types.h>
#include <Core/MessagePool.h>
#include <Marker/MarkerFile.h>
#include <Marker/MarkerMerge.h>
#include <Marker/Markers.h>
#include <UlvoFoundation/Allocator.h>
#include <map>
#include <optional>
#include <set>
#include <string_view>
#include <vector>

namespace CV {
class MarkerExecutorManager;

/// Keeps a list of markers in step with the XMP packet of its media's file. It belongs to the main thread; what copies
/// take along changes under the model's lock, since renderers copy clips on their own threads.
///
/// It remembers what the file had when it was last read or written. Whatever differs from that in the list is an edit,
/// which no reading takes away, unless another clip has removed the marker. Whatever differs from it in the file is taken
/// over before anything is written.
class MarkerFileLink : public Ulvo::Allocated {
public:
    static constexpr UInt32 kChangeFromOutside = 0; // in place of the ID of a write
    static constexpr std::string_view kStateKey = "LastMetadataState";
    static constexpr std::string_view kUnwrittenMarkersKey = "UnwrittenMarkers";
    static constexpr std::string_view kChangedMarkersKey = "ChangedMarkers";

    explicit MarkerFileLink(Markers& inMarkers) : mMarkers(inMarkers) {}
    MarkerFileLink(const MarkerFileLink&) = delete;
    void CopyInit(const MarkerFileLink& inSource);

    /// Empty while the list follows no file.
    const IContentRef& GetContent() const { return mContent; }
    void SetContent(const IContentRef& inContent);

    /// Forgets the file. The markers that the list has now stay out of the next one, unless that has them itself.
    void LeaveFile();

    /// Requests an update if there is something to read or to write. It does not throw.
    void CheckFile();

    /// An edit of that marker, which the next update writes. It does not throw.
    void NoteEdit(const Guid& inMarkerID);

    void OnContentMetadataChanged(UInt32 inWriteID);
    void OnContentMetadataWriteComplete(UInt32 inWriteID, Result inResult);

    /// For the manager. Each Update is requested, and each reading or writing that it starts has one end.
    void Update(MarkerExecutorManager& ioManager, bool inForEditsOnly);
    void FinishReading(const IMediaMetaDataRef& inMetaData, const MarkerFileReport& inReport);
    void FinishWriting(const IMediaMetaDataRef& inMetaData, const MarkerFileReport& inReport);
    bool HasNewEdits() const { return mHasNewEdits; }
    const FileMarkersRef& GetKnownMarkers() const { return mKnown.mMarkers; } // null: unknown

    void Serialize(StoredPart& ioPart);

private:
    struct Known {
        FileMarkersRef mMarkers; // null: nothing is known
        /// None for markers that a document has told of, until the list knows its content. They are in the list's time.
        std::optional<UTF16String> mFilePath;
        std::optional<UTF16String> mRealPath{}; // once the file has been read
    };
    /// A marker of which mKnown doesn't tell what the file had: it is lost, foreign or unknown.
    struct Exception {
        FormerMarker::Kind mKind;
        MarkerRecords::List mLost{}; // what the file said of it last; of a foreign one, how it came from its own film
    };
    /// What has become of a marker since a film brought it, also if that has been written to some film.
    struct Change {
        MarkerRecords::List mFormer; // differs from the marker in each value that has changed
        bool mIsAddedHere = false;   // by an edit: no film has brought it
    };
    enum Activity { kActivity_None, kActivity_Asked, kActivity_Busy, kActivity_BusyAndAsked };

    /// Empty unless the media is online.
    IMediaMetaDataRef GetMediaMetaData() const;
    UTF16String GetFilePath() const;
    TickTime GetOrigin() const;
    bool CanWriteMarkers(const IMediaMetaDataRef& inMetaData) const;
    bool IsOfOtherPath() const;
    bool HasRead() const { return mKnown.mMarkers && mKnown.mRealPath; }
    bool MustRead(const Guid& inState) const;
    FormerMarker::Kind GetKind(const Guid& inMarkerID) const;

    Marker::RecordRef ToFileTime(const Marker::RecordRef& inRecord) const;
    Marker::RecordRef FromFileTime(const Marker::RecordRef& inRecord) const;
    MarkerRecords::List GetRecords(const Guid& inMarkerID) const; // of the list, in the file's time
    MarkerRecords::Group FindKnown(const Guid& inMarkerID) const;
    MarkerRecords::Group FindLast(const Guid& inMarkerID) const; // also of a marker that the file has not
    FormerMarker GetFormer(const Guid& inMarkerID, std::size_t inNumber, const MarkerFileReport& inReport,
                           bool inIsWritable) const;

    /// For a document. When that is opened, the file may have got what is being written now, or not.
    MarkerRecords::List GetKnownForDocument(const Guid& inMarkerID, const MarkerRecords::List& inOwn) const;

    std::set<Guid> GetOwnMarkerIDs() const;

    /// The IDs of the markers that the list wants to have otherwise in the file.
    std::set<Guid> FindEdits() const;
    MarkerFileChange MakeChange() const;

    void FindMissedEdits();
    Change GetChange(const Guid& inMarkerID, MarkerRecords::Group inNow, bool inIsOwn) const;
    void GoToOtherFilm();
    bool EndTask();
    void Learn(const MarkerFileReport& inReport, const std::optional<UTF16String>& inFilePath, bool inIsWritable);
    bool ApplyMetadataMarkers(const MarkerFileReport& inReport, bool inIsWritable);
    bool TakeOver(Markers::Entry* inEntry, const MarkerVersions& inVersions);
    void WriteUnwrittenMarkers(StoredPart& ioPart) const;
    void ReadUnwrittenMarkers(StoredPart& ioPart);
    void WriteChangedMarkers(StoredPart& ioPart) const;
    void ReadChangedMarkers(StoredPart& ioPart);

    Markers& mMarkers;
    IContentRef mContent;

    std::optional<Guid> mState{Guid()}; // of the file when it was last read or written; none: it must be read
    Known mKnown;
    std::map<Guid, Exception> mExceptions;
    std::map<Guid, Change> mChanged; // goes along when another film is linked
    MarkerFileChange mWriting;       // empty unless a write is under way
    FileMarkersRef mBeforeWrite;     // what was known before a write that may still turn out to have failed

    /// The markers in which list and file may differ, while mOrigin is where the list's time zero lies.
    std::set<Guid> mEdited;
    std::set<Guid> mEditedHere; // since it was copied or read from a document
    TickTime mOrigin = kTime_Invalid;
    UInt32 mLossCount = MessagePool::GetLossCount();

    UInt32 mLastWriteID = 0; // 0 after a reading
    bool mHasNewEdits = false;
    Activity mActivity = kActivity_None;
};
}
