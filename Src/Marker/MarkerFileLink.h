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
/// the file is taken over before anything is written. Where both have changed, the later one holds. For an edit that comes
/// from a document, that is the file's.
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

    /// An edit of that marker, which the next update writes. Another one with its ID may have come from another clip, and
    /// be about to go. It does not throw.
    void NoteEdit(const Marker& inMarker, MarkerEdit inEdit);

    void OnContentMetadataChanged(UInt32 inWriteID);
    void OnContentMetadataWriteComplete(UInt32 inWriteID, Result inResult);

    /// For the manager. Each Update is requested, and each reading or writing that it starts has one end.
    void Update(MarkerExecutorManager& ioManager, bool inForEditsOnly);
    void FinishReading(const IMediaMetaDataRef& inMetaData, const MarkerFileReport& inReport);
    void FinishWriting(const IMediaMetaDataRef& inMetaData, const MarkerFileReport& inReport);
    bool HasNewEdits() const { return mHasNewEdits; }
    const FileMarkersRef& GetKnownMarkers() const { return mKnownMarkers; } // null: unknown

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
    static MarkerEdits GetEditsInFilm(const Entry& inEntry, const std::optional<UTF16String>& inRealPath);
    bool IsRemovedInFilm(const Entry& inEntry) const;
    bool IsPlacedAnew(const Entry& inEntry, const MarkerEdits& inInFilm) const;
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
    FormerMarker GetFormer(const Entry& inEntry, const Marker::RecordRef& inNow, const MarkerFileReport& inReport,
                           bool inIsWritable) const;
    bool TakeOver(Entry* inEntry, const MarkerVersions& inVersions, const MarkerEdits& inEdits,
                  const Marker::RecordRef& inWritten, bool inIsWritable);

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
    UInt64 mSavedEdit = 0;                // the edits of the document have this number; 0 in the next film
    Write mWriting;                       // empty unless a write is under way
    Write mLastWrite;                     // it may still turn out to have failed

    /// The markers in which list and file may differ, while the list's time zero lies at mOrigin. None: any may.
    std::optional<std::set<Entry*>> mEdited;
    TickTime mOrigin{};
    UInt32 mLossCount = MessagePool::GetLossCount();

    UInt32 mLastWriteID = 0; // 0 after a reading
    bool mHasNewEdits = false;
    Activity mActivity = kActivity_None;
};
}
