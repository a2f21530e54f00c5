#pragma once
#include <Audio/AudioSourceItem.h>
#include <CV/Audio/ISourceFactory.h>
#include <CV/Core/Types.h>
#include <CV/Media/IPreviewCache.h>
#include <vector>

namespace CV {
class PostProcessContext;
class PreProcessContext;

/// A sound that may be heard from a file, as it is now.
struct RenderedSound {
    IAudioRenderableRef mRenderable; // what the file is rendered from
    UlvoUnknownRef mNode{};          // whose footage it plays, if the renderable is no node
    UTF16String mPreviewID;          // what the file is found by
    FrameRate mFrameRate;

    // The stretch of the renderable that the file holds.
    TickTime mSourceStart;
    TickTime mSourceDuration;

    // Where an AudioSourceItem says that it belongs.
    TickTime mStart;
    TickTime mEnd;
    UInt32 mTrackID = 0;
};
using RenderedSounds = std::vector<RenderedSound>;

/// Finds, makes, builds, records and copies the rendered files of one owner: a track group, a clip track or a nested
/// sequence. The owner says what its sounds are; the files themselves are kept by the preview cache, and the host's
/// source factory makes them. Make one of these for each use: the owner may move to another project.
class AudioSourceFiles {
public:
    /// Without a factory, files are found but never made.
    AudioSourceFiles(const ConstString& inProjectKey, const ISourceFactoryRef& inSourceFactory);

    /// Whether there is a file of any sound that this track, clip or group has had. It takes no hash to tell.
    static bool HasFilesOf(const Guid& inOwnerID);

    /// The file of this sound, complete or not. Empty when there is none.
    SN::IAudioSourceFileRef FindSource(const RenderedSound& inSound) const;
    SN::IAudioSourceFileRef FindCompleteSource(const RenderedSound& inSound) const;

    /// A file that has to be made is not built yet. Empty when it can't be made.
    SN::IAudioSourceFileRef GetOrCreateSource(const RenderedSound& inSound) const;

    /// How many files Build would render.
    UInt32 CountToBuild(const RenderedSounds& inSounds) const;

    /// Renders the file unless it is complete. Name the sound just before, since controls may move while another file is
    /// rendered. A lost file stays until the new one is complete: its disk may come back. Answers false when it was
    /// aborted.
    bool Build(const RenderedSound& inSound, const ZB::IAbortRef& inAbort) const;

    /// The bytes of the complete files.
    UInt64 GetSize(const RenderedSounds& inSounds) const;

    /// For the pass before a save: the complete files are not to be deleted when the project closes, and neither are
    /// those that could not be opened.
    void KeepFiles(const RenderedSounds& inSounds, const PreProcessContext& inContext) const;

    /// After a load: notes that the document names these files. One that is missing may be rendered again.
    static void KeepFilesOfDocument(const AudioSourceItems& inItems, PostProcessContext& ioContext);

    /// Records of these files, for the document.
    AudioSourceItems Collect(const RenderedSounds& inSounds) const;

    /// After a load: opens the files whose records still match a sound in place, track and preview ID.
    /// With inValidate it answers their records. Otherwise it puts the files into the cache, or the record of a file that
    /// this host can't open or whose disk is away, so that a save doesn't lose it. Then it answers the records
    /// that wait: while a media is missing or being looked up no hash can match, so a file is entered under its record's
    /// ID, where it is found if the sound turns out to be the same.
    AudioSourceItems Reopen(const AudioSourceItems& inItems, const RenderedSounds& inSounds, bool inValidate) const;

    /// The sounds to give to KeepFiles and Collect. One whose record waits gets that record's ID, so that a save loses no
    /// file of it. Once nothing is missing, the records are those of this save: a film's disk may go away later.
    RenderedSounds NameForSave(RenderedSounds inSounds, AudioSourceItems& ioWaitingItems) const;

    /// Copies the files of validated records into a folder. Each record then names the copy, and the preview ID
    /// that its sound has now. Stops at the first failure.
    static Result Copy(const AudioSourceItems& inItems, const RenderedSounds& inSounds, const UTF16String& inFolder);

    /// Where a copy of the file goes in a folder. A number is added to a name that is taken, by a file of the user's or by
    /// another sound. The same sound is there since the folder was last collected into.
    static UTF16String FindPlaceOfCopy(const UTF16String& inFilePath, const UTF16String& inFolder,
                                       const UTF16String& inName);

    /// Copies one complete file into a folder; the object then stands for the copy.
    static Result CopyFile(const SN::IAudioSourceFileRef& ioFile, const UTF16String& inFolder);

private:
    SN::IAudioSourceFileRef CreateSource(const RenderedSound& inSound) const;
    /// Of the file that was built, or of the one that a document names and that could not be opened. Empty without either.
    UTF16String FindFilePath(const RenderedSound& inSound) const;

    ConstString mProjectKey;
    ISourceFactoryRef mSourceFactory;
};

/// inAbort may be empty.
bool IsAborted(const ZB::IAbortRef& inAbort);

/// Whether there is a file, and it can be played. It looks at the disk: somebody may have deleted the file.
bool IsComplete(const SN::IAudioSourceFileRef& inFile);

/// Whether the file was built, and is gone or damaged now.
bool IsLost(const SN::IAudioSourceFileRef& inFile);

namespace AudioSourceUtilities {

/// The place of one sound in the preview cache.
class AudioSourceCacheItem {
public:
    /// Sounds without a project key share one section of the cache.
    AudioSourceCacheItem(const UTF16String& inPreviewID, const ConstString& inProjectKey);

    SN::IAudioSourceFileRef FindInCache() const;

    /// The document's record of a file that could not be opened.
    AudioSourceItemRef FindRecord() const;
    void AddRecord(const AudioSourceItemRef& inRecord) const;

    void AddToCache(const SN::IAudioSourceFileRef& inFile) const;

private:
    UlvoUnknownRef Find() const { return mPreviewCache->FindPreviewFile(mKey, mSubKey, mCacheName); }

    IPreviewCacheRef mPreviewCache;
    UTF16String mKey;
    UTF16String mSubKey;
    ConstString mCacheName;
};

/// The greatest entry of a sorted list that is not above inIndex. An index outside the list's range gives itself.
UInt32 GetSourceIndex(const std::vector<UInt32>& inVector, UInt32 inIndex);

/// Appends an index that is greater than all before it.
void SaveSourceIndex(std::vector<UInt32>& ioVector, UInt32 inIndex);

/// The GUID, "-", and the number.
UTF16String FormatGuidIndex(const Guid& inID, UInt32 inIndex);

}
}
