#pragma once
#include <CV/Content/IContent.h>
#include <CV/Core/Types.h>
#include <Core/MessagePool.h>
#include <Marker/FilmMarkers.h>
#include <Marker/Markers.h>
#include <UlvoFoundation/Allocator.h>
#include <limits>
#include <map>
#include <optional>
#include <set>
#include <string_view>
#include <vector>

namespace CV {
class MarkerExecutorManager;

/// Keeps a list of markers in step with the film that its clip plays.
///
/// All lists of a film meet in its FilmMarkers. An update compares what has changed on either side since the last one. Of
/// each value the later edit holds. What is later in the film goes into the list at once, and what is later in the list
/// goes into the file, from where it reaches the other lists. When another film is linked, the list keeps what was made
/// here for that one too, and leaves behind what another program has done. A document stores the same numbers of edits, so
/// a list that is opened goes on where it was.
///
/// It belongs to the main thread; what copies take along changes under the model's lock, since renderers copy clips on their
/// own threads.
class MarkerFileLink : public Ulvo::Allocated {
public:
    static constexpr UInt32 kChangeFromOutside = 0; // in place of the ID of a write
    static constexpr UInt32 kWriteOfNothing = 0;    // an edit of markers that other clips have, but not the file

    explicit MarkerFileLink(Markers& inMarkers) : mMarkers(inMarkers) {}
    MarkerFileLink(const MarkerFileLink&) = delete;
    void CopyInit(const MarkerFileLink& inSource);

    /// Empty while the list follows no file.
    const IContentRef& GetContent() const { return mContent; }
    void SetContent(const IContentRef& inContent);

    /// Forgets the film. The markers that the list has now stay out of the next one, unless that has them itself.
    void LeaveFile();

    /// Requests an update if there is something to read or to write. It does not throw.
    void CheckFile();

    /// An edit of that marker, which the next update writes. It does not throw.
    void NoteEdit(const Marker& inMarker);

    void OnContentMetadataChanged(UInt32 inWriteID);
    void OnContentMetadataWriteComplete(UInt32 inWriteID, Result inResult);

    /// For the manager.
    void Update(MarkerExecutorManager& ioManager, bool inForEditsOnly);
    bool HasNewEdits() const { return mHasNewEdits; }

    void Serialize(StoredPart& ioPart);

private:
    using Entry = Markers::Entry;
    static constexpr EditNumber kNever = std::numeric_limits<EditNumber>::max();
    /// What a document tells of its film, until the list has met that.
    struct Told {
        Guid mState;    // of the file then
        bool mIsUnsure; // documents of earlier versions don't tell whether the film had the markers
        std::map<Guid, Marker::RecordRef> mFirstRecords{}; // what edited markers said at first, by marker ID
    };
    struct FormerFilm {
        FilmMarkersRef mFilm{};   // null if only a document tells of it
        EditNumber mLastEdit = 0; // that it has got, as the document says
    };
    /// A copy of the list takes all of this along.
    struct Known {
        FilmMarkersRef mFilm{};                           // null until the list has met it
        std::optional<UTF16String> mFilePath{};           // of the film
        std::size_t mChangeCount = 0;                     // how many of the film's changes the list has got
        TickTime mOrigin{};                               // where the list's time zero lies in the file
        EditNumber mArrival = 0;                          // when this film was linked, or its document opened
        std::map<UTF16String, FormerFilm> mFormerFilms{}; // by their paths
        std::optional<Told> mTold{};
    };

    /// Empty unless the media is online.
    IMediaMetaDataRef GetMediaMetaData() const;
    UTF16String GetFilePath() const;
    TickTime GetOrigin() const;
    Marker::RecordRef FromFileTime(const Marker::RecordRef& inRecord) const;
    bool CanWriteMarkers(const IMediaMetaDataRef& inMetaData) const;
    bool IsOfOtherPath() const { return mKnown.mFilePath && *mKnown.mFilePath != GetFilePath(); }

    std::vector<Entry*> FindEntries(const Guid& inFirstID) const;
    MarkerVersion GetVersion(const Entry& inEntry) const;
    bool IsForeign(const MarkerVersion& inOwn) const;

    void FindMissedEdits();
    bool IsInStep(const Guid& inState) const;
    void FindShift();
    FilmMarkers::Versions Follow(bool inIsWritable);
    void Insert(const MarkerVersion& inVersion);
    bool TakeOver(const std::vector<Entry*>& inEntries, const MarkerVersion& inOwn, const MarkerVersion& inMerged);

    void GoTo(const FilmMarkersRef& inFilm);
    template <class Predicate>
    static void ForgetEdits(const std::vector<Entry*>& inEntries, const Predicate& inIsForgotten);
    Marker::RecordRef GetLastInFilm(const Entry& inEntry) const;
    void FindIDs(const FilmMarkers& inFilm);
    void TellFormerFilm(FilmMarkers& ioFilm);
    void TellFilmOfDocument(FilmMarkers& ioFilm);
    void FindEditsOfOldDocument(const FilmMarkers& inFilm);
    void NumberDifferences(Entry& ioEntry);
    EditNumber GetLastEdit(const FormerFilm& inFilm) const;

    Marker::RecordRef GetInFilm(const Entry& inEntry) const;
    Marker::RecordRef GetFirstRecord(const Marker& inMarker) const;
    void WriteUnwrittenMarkers(StoredPart& ioPart) const;
    void WriteEditedMarkers(StoredPart& ioPart) const;
    void WriteFilms(StoredPart& ioPart) const;
    void ReadMarkers(StoredPart& ioPart);
    Entry& ReadMarker(StoredPart& ioItem, std::string_view inRecordKey);
    void ReadEditedMarker(StoredPart& ioItem);

    Markers& mMarkers;
    IContentRef mContent;
    Known mKnown;

    std::optional<std::set<Entry*>> mEdited; // that may differ from the film. None: any may.
    UInt32 mLossCount = MessagePool::GetLossCount();
    UInt64 mAskedAt = 0;       // the manager's number of tasks then
    bool mHasNewEdits = false; // that the film has not got yet
    bool mIsRefused = false;   // the film was locked when it should have got them
    bool mIsAsked = false;     // for an update
};
}
