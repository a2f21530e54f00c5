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
#include <utility>
#include <vector>

namespace CV {
class MarkerExecutorManager;

/// Keeps a list of markers in step with the XMP packet of its media's file. It belongs to the main thread; what copies
/// take along changes under the model's lock, since renderers copy clips on their own threads.
///
/// Each marker of the list remembers what the file had when it was last read or written. Whatever differs from that in the
/// list is an edit, which no reading takes away, unless another clip has removed the marker. Whatever differs from it in
/// the file is taken over before anything is written. Where both have changed, MarkerMerge.h tells what holds.
class MarkerFileLink : public Ulvo::Allocated {
public:
    static constexpr UInt32 kChangeFromOutside = 0; // in place of the ID of a write
    static constexpr UInt32 kWriteOfNothing = 0;    // an edit of markers that other clips have, but not the file
    static constexpr std::string_view kStateKey = "LastMetadataState";
    static constexpr std::string_view kUnwrittenMarkersKey = "UnwrittenMarkers";
    static constexpr std::string_view kChangedMarkersKey = "ChangedMarkers";

    explicit MarkerFileLink(Markers& inMarkers);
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
    void NoteEdit(const Marker& inMarker);

    void OnContentMetadataChanged(UInt32 inWriteID);
    void OnContentMetadataWriteComplete(UInt32 inWriteID, Result inResult);

    /// For the manager. Each Update is requested, and each reading or writing that it starts has one end.
    void Update(MarkerExecutorManager& ioManager, bool inForEditsOnly);
    void FinishReading(const IMediaMetaDataRef& inMetaData, const MarkerFileReport& inReport);
    void FinishWriting(const IMediaMetaDataRef& inMetaData, const MarkerFileReport& inReport);
    bool HasNewEdits() const { return mHasNewEdits; }
    const FileMarkersRef& GetKnownMarkers() const { return mKnownMarkers; } // null: unknown

    /// Those of an earlier version, which doesn't tell whether the film had them, as they were when it was saved.
    MarkerRecords GetMarkersOfDocument() const;

    void Serialize(StoredPart& ioPart);

private:
    using Entry = Markers::Entry;
    /// What is known of the markers of a write once the file has it, or what was known before.
    struct Write {
        FileMarkersRef mKnownMarkers;
        std::map<Entry*, FormerMarker> mMarkers;
    };
    enum Activity { kActivity_None, kActivity_Asked, kActivity_Busy, kActivity_BusyAndAsked };

    /// Empty unless the media is online.
    IMediaMetaDataRef GetMediaMetaData() const;
    UTF16String GetFilePath() const;
    TickTime GetOrigin() const;
    bool CanWriteMarkers(const IMediaMetaDataRef& inMetaData) const;
    bool IsOfOtherPath() const { return mFilePath && *mFilePath != GetFilePath(); }
    bool MustRead(const Guid& inState) const;

    Marker::RecordRef FromFileTime(const Marker::RecordRef& inRecord) const;
    Marker::RecordRef ToFileTime(const Marker::RecordRef& inRecord) const;
    Marker::RecordRef GetRecord(const Entry& inEntry) const;
    Marker::RecordRef FromPacket(const Marker::RecordRef& inRecord, const Entry* inEntry,
                                 const UTF16String& inRealPath) const;
    MarkerVersions GetVersions(const Entry& inEntry, const Marker::RecordRef& inNow,
                               const std::optional<UTF16String>& inRealPath) const;
    bool IsOutdated(const Entry& inEntry) const;
    bool IsEdited(const Entry& inEntry) const;
    std::set<Entry*> FindEdits();
    std::optional<MarkerFileChange> MakeChange();

    void ForgetState(); // so that the file is read again
    void FindMissedEdits();
    MarkerInFile GetInNextFilm(const Entry& inEntry) const;
    void GoToNextFilm();
    bool EndTask();
    void ExchangeKnown(Write& ioWrite);
    bool Merge(const MarkerFileReport& inReport, bool inIsWritable);
    bool TakeOver(Entry* inEntry, const MarkerVersions& inVersions, const UTF16String& inRealPath, bool inIsWritable);

    FormerMarker GetFormerForDocument(const Entry& inEntry) const;
    void WriteMarkers(StoredPart& ioPart) const;
    void ReadMarkers(StoredPart& ioPart);

    Markers& mMarkers;
    IContentRef mContent;

    std::optional<Guid> mState{Guid()};   // of the file when it was last read or written; none: it must be read
    FileMarkersRef mKnownMarkers;         // those of the file then; null: each marker must be compared
    std::optional<UTF16String> mFilePath; // none while nothing is known
    std::optional<UTF16String> mRealPath; // once the file has been read
    bool mIsOfDocument = false;           // what the markers remember is in the list's time until it knows its content
    bool mIsUnsure = false;               // the document has left open what the file had
    bool mIsNextFilm = false;             // not read yet
    UInt32 mSavedEdit = 0;                // the edits of the document have this number
    Write mWriting;                       // empty unless a write is under way
    Write mLastWrite;                     // it may still turn out to have failed

    /// The markers in which list and file may differ, while the list's time zero lies at mOrigin. None: any may.
    std::optional<std::set<Entry*>> mEdited;
    TickTime mOrigin{};
    UInt32 mLossCount = MessagePool::GetLossCount();

    UInt32 mLastWriteID = 0; // 0 after a reading
    bool mHasNewEdits = false;
    bool mHasLockedEdits = false; // they wait until the file can be written
    Activity mActivity = kActivity_None;
};
}
