/*
 * Finds, makes, builds, records and copies the files of rendered sound that the preview cache
 * holds for a project. A sound's preview ID and the project key lead to its cache entry, which is
 * either an open file or the record of one that could not be opened. Without an entry, the host's
 * source factory makes a file, if there is a factory, and Build renders it. Collect turns sounds
 * into records and Reopen turns such records into cache entries again, while NameForSave keeps old
 * preview IDs alive as long as footage is missing.
 */
#include <Audio/AudioSourceFiles.h>
#include <CV/Core/Results.h>
#include <CV/FileCache/IFileCache.h>
#include <CV/Media/IMediaInfo.h>
#include <Core/Node.h>
#include <Core/PostProcessContext.h>
#include <Core/PreProcessContext.h>
#include <Core/ProjectPasses.h>
#include <FileCache/OwnFiles.h>
#include <Media/MissingFootage.h>
#include <UlvoFoundation/ClassFactory.h>
#include <UlvoFoundation/Path.h>
#include <algorithm>
#include <fstream>
#include <map>
#include <mutex>
#include <qelcore/String.h>

namespace CV {

using AudioSourceUtilities::AudioSourceCacheItem;

namespace {

/// A hash tells whether each media is online, so those of sounds that lack one change when its file is found.
bool HashesMayChange(const RenderedSounds& inSounds)
{
    NodeList nodes;
    for (const RenderedSound& sound : inSounds) {
        nodes.emplace_back(sound.mRenderable);
        nodes.emplace_back(sound.mNode);
    }
    return !FindMissingFootage(std::move(nodes), /*inMost=*/1).empty();
}

/// The part of a preview ID that names the track, clip or group.
UTF16String GetOwner(const UTF16String& inPreviewID) { return inPreviewID.substr(0, inPreviewID.find(u'+')); }

/// Finds the sound that a record is about.
class SoundsByPlace {
public:
    explicit SoundsByPlace(const RenderedSounds& inSounds)
    {
        // The map points into inSounds, which must therefore outlive it. Of two sounds with the
        // same track and start, the first one stays.
        for (const RenderedSound& sound : inSounds) mSounds.try_emplace({sound.mTrackID, sound.mStart}, &sound);
    }

    const RenderedSound* Find(const AudioSourceItemRef& inItem) const
    {
        const auto found = mSounds.find({inItem->GetTrackID(), inItem->GetStart()});
        // The end must agree too: a record from 2 s to 5 s finds nothing once its sound reaches to
        // 6 s.
        return found != mSounds.end() && found->second->mEnd == inItem->GetEnd() ? found->second : nullptr;
    }

private:
    std::map<std::pair<UInt32, TickTime>, const RenderedSound*> mSounds;
};

}

bool IsComplete(const SN::IAudioSourceFileRef& inFile) { return inFile && inFile->IsValid(/*inCheckDisk=*/true); }

// The file counts as finished until the disk is asked, so it has vanished since. One that was not
// built yet fails the first test and is merely incomplete.
bool IsLost(const SN::IAudioSourceFileRef& inFile)
{
    return inFile && inFile->IsValid(/*inCheckDisk=*/false) && !inFile->IsValid(/*inCheckDisk=*/true);
}

bool IsAborted(const ZB::IAbortRef& inAbort) { return inAbort && inAbort->IsAborted(); }

AudioSourceFiles::AudioSourceFiles(const ConstString& inProjectKey, const ISourceFactoryRef& inSourceFactory)
    : mProjectKey(inProjectKey), mSourceFactory(inSourceFactory)
{
}

bool AudioSourceFiles::HasFilesOf(const Guid& inOwnerID)
{
    return IPreviewCacheRef(Ulvo::CreateClassInstanceRef(kPreviewCacheClassID))->HasPreviewFiles(inOwnerID.AsString());
}

SN::IAudioSourceFileRef AudioSourceFiles::FindSource(const RenderedSound& inSound) const
{
    return AudioSourceCacheItem(inSound.mPreviewID, mProjectKey).FindInCache();
}

SN::IAudioSourceFileRef AudioSourceFiles::FindCompleteSource(const RenderedSound& inSound) const
{
    const SN::IAudioSourceFileRef file = FindSource(inSound);
    return IsComplete(file) ? file : SN::IAudioSourceFileRef();
}

SN::IAudioSourceFileRef AudioSourceFiles::GetOrCreateSource(const RenderedSound& inSound) const
{
    const IAudioRenderableRef& inAudioGenerator = inSound.mRenderable;
    QELCORE_REQUIRE(inAudioGenerator != NULL);
    const SN::IAudioSourceFileRef previewFile = FindSource(inSound);
    return previewFile || !mSourceFactory ? previewFile : CreateSource(inSound);
}

SN::IAudioSourceFileRef AudioSourceFiles::CreateSource(const RenderedSound& inSound) const
{
    const SN::IAudioSourceFileRef previewFile = mSourceFactory->CreateSource(
        inSound.mRenderable, inSound.mSourceDuration, inSound.mSourceStart, inSound.mFrameRate, inSound.mPreviewID);
    QELCORE_ASSERT(previewFile != NULL, "The host's source factory has made no file.");
    if (!previewFile) return {};
    if (IsComplete(previewFile)) OwnFiles::Accept(previewFile->GetFilePath());
    else OwnFiles::AcceptPlaceToWrite(previewFile->GetFilePath());
    const bool isMade = ResultSucceeded(previewFile->GetStatus());

    // Meanwhile another player, or one who renders, may have made the file that all go on with.
    static std::mutex sLock;
    // The lock is static, so it also covers other AudioSourceFiles objects. Looking up and adding
    // have to be one step, or two threads could both find nothing and both add a file.
    const std::lock_guard lock(sLock);
    const AudioSourceCacheItem cacheItem(inSound.mPreviewID, mProjectKey);
    const SN::IAudioSourceFileRef first = cacheItem.FindInCache();
    if (first && !IsLost(first)) return first;
    if (!isMade) return previewFile; // it would stand in the way of the next attempt
    // First, so that the cache can share it. Until then another project that closes may have let go of it.
    OwnFiles::DeleteWithProject(mProjectKey, previewFile->GetFilePath(), IFileOwnerRef(previewFile));
    // Registering comes too late if the path is already on its way out. The caller then gets
    // nothing instead of a file that is about to vanish.
    if (OwnFiles::IsBeingDeleted(previewFile->GetFilePath())) return {};
    if (IsLost(previewFile)) return {};
    // A lost entry is left in place here, and Build adds the new file once it is complete.
    if (!first) cacheItem.AddToCache(previewFile);
    return previewFile;
}

UInt32 AudioSourceFiles::CountToBuild(const RenderedSounds& inSounds) const
{
    return static_cast<UInt32>(std::ranges::count_if(inSounds, [this](const RenderedSound& inSound) {
        // A lost file counts, being incomplete. With one sound complete, one lost and one not in
        // the cache, the answer is 2 with a factory and 1 without.
        const SN::IAudioSourceFileRef file = FindSource(inSound);
        return file ? !IsComplete(file) : bool(mSourceFactory);
    }));
}

// Answers false for an abort and for nothing else; whether the file has become complete must be
// asked separately.
bool AudioSourceFiles::Build(const RenderedSound& inSound, const ZB::IAbortRef& inAbort) const
{
    if (IsAborted(inAbort)) return false;
    SN::IAudioSourceFileRef file = GetOrCreateSource(inSound);
    if (IsLost(file) && mSourceFactory) file = CreateSource(inSound);
    // A file that fails stays incomplete and says why in its status.
    if (file && !IsComplete(file)) file->Build(inAbort, {});
    // The lost entry gives way only now: until then FindFilePath can still tell its path, and an
    // aborted build leaves the entry as it was.
    if (IsComplete(file) && IsLost(FindSource(inSound)))
        AudioSourceCacheItem(inSound.mPreviewID, mProjectKey).AddToCache(file);
    return !IsAborted(inAbort);
}

UInt64 AudioSourceFiles::GetSize(const RenderedSounds& inSounds) const
{
    UInt64 size = 0;
    for (const RenderedSound& sound : inSounds)
        if (const SN::IAudioSourceFileRef file = FindCompleteSource(sound)) size += file->GetTotal();
    return size;
}

UTF16String AudioSourceFiles::FindFilePath(const RenderedSound& inSound) const
{
    const SN::IAudioSourceFileRef file = FindSource(inSound);
    // The disk isn't asked, so a lost file still has a path to be recorded.
    if (file && file->IsValid(/*inCheckDisk=*/false)) return file->GetFilePath();
    // Finds something where Reopen has left a record in place of a file that it could not open.
    const AudioSourceItemRef record = AudioSourceCacheItem(inSound.mPreviewID, mProjectKey).FindRecord();
    return record ? record->GetFilePath() : UTF16String();
}

void AudioSourceFiles::KeepFiles(const RenderedSounds& inSounds, const PreProcessContext& inContext) const
{
    for (const RenderedSound& sound : inSounds) {
        const UTF16String path = FindFilePath(sound);
        if (path.empty()) continue;
        KeepFile(inContext, path); // the file need not know that the library means to delete it
        if (inContext.mDeletionTag == 0) AudioSourceCacheItem(sound.mPreviewID, inContext.mKey).FindInCache();
        else if (const SN::IAudioSourceFileRef file = FindSource(sound))
            file->NotifyProjectSave(inContext.mKey, inContext.mDeletionTag);
    }
}

void AudioSourceFiles::KeepFilesOfDocument(const AudioSourceItems& inItems, PostProcessContext& ioContext)
{
    const PreProcessContext* const document = ioContext.GetDocument();
    if (!document) return;
    for (const AudioSourceItemRef& item : inItems)
        if (const UTF16String path = item->GetFilePath(); !path.empty()) KeepFile(*document, path);
}

AudioSourceItems AudioSourceFiles::Collect(const RenderedSounds& inSounds) const
{
    AudioSourceItems items;
    for (const RenderedSound& sound : inSounds) {
        const UTF16String path = FindFilePath(sound);
        // The answer can therefore be shorter than inSounds, which NameForSave takes as the sign
        // that some files are absent.
        if (path.empty()) continue;
        items.push_back(AudioSourceItem::Create(sound.mStart, sound.mEnd, sound.mTrackID, path, sound.mPreviewID));
    }
    return items;
}

// Works in two ways. Validating answers clones that have their complete file and renderable set,
// and leaves the cache alone. Otherwise the files go into the cache, and the answer has just the
// records that wait for missing footage, the kind that NameForSave takes as ioWaitingItems.
AudioSourceItems AudioSourceFiles::Reopen(const AudioSourceItems& inItems, const RenderedSounds& inSounds,
                                          bool inValidate) const
{
    if (inValidate) QELCORE_ASSERT(mSourceFactory != NULL, "Rendered files can't be validated without a factory.");
    if (inValidate && !mSourceFactory) return {};
    const SoundsByPlace sounds(inSounds);
    const bool hashesMayChange = !inValidate && !inItems.empty() && HashesMayChange(inSounds);
    AudioSourceItems keptItems;
    for (const AudioSourceItemRef& item : inItems) {
        const RenderedSound* const sound = sounds.Find(item);
        if (!sound) continue;
        const UTF16String previewID = item->GetPreviewID();
        const bool matches = sound->mPreviewID == previewID;
        // While footage is missing, the stored "clip7+ab" waits for a sound now called "clip7+cd",
        // since both belong to "clip7". Equal IDs wait too, because the sound's may yet change.
        const bool waits = hashesMayChange && GetOwner(sound->mPreviewID) == GetOwner(previewID);
        if (!matches && !waits) continue;
        if (waits) keptItems.push_back(item);
        // Made from the stored ID and not from the sound's present one, so the file is found again
        // when the sound gets its old ID back.
        const AudioSourceCacheItem cacheItem(previewID, mProjectKey);
        if (!inValidate && cacheItem.FindInCache()) continue;

        SN::IAudioSourceFileRef previewFile;
        if (mSourceFactory) {
            previewFile = mSourceFactory->CreateSourceFromFile(sound->mRenderable, sound->mSourceDuration,
                                                               sound->mFrameRate, previewID, item->GetFilePath());
            QELCORE_ASSERT(previewFile != NULL, "The host's source factory has opened no file.");
        }
        if (inValidate) {
            if (!IsComplete(previewFile)) continue;
            keptItems.push_back(item->Clone());
            keptItems.back()->SetPreviewFile(previewFile);
            keptItems.back()->SetRenderable(sound->mRenderable);
        } else if (IsComplete(previewFile)) {
            cacheItem.AddToCache(previewFile);
        } else if (!previewFile || !Ulvo::PathUtils::ExistsOnDisk(item->GetFilePath())) {
            // The record keeps the path known to FindFilePath, so the next save can still name the
            // file. An incomplete file that does exist is left out unless the test below lets it
            // be built over.
            cacheItem.AddRecord(item);
        } else if (matches && OwnFiles::MayChange(previewFile->GetFilePath())) {
            // It is built later, over whatever lies at the path that the document has named.
            cacheItem.AddToCache(previewFile);
        }
    }
    return keptItems;
}

// When nothing waits, every sound has a path or no footage is missing, ioWaitingItems becomes what
// is there now. Otherwise it stays as it is, and sounds without a path take over the stored ID of
// their owner and track.
RenderedSounds AudioSourceFiles::NameForSave(RenderedSounds inSounds, AudioSourceItems& ioWaitingItems) const
{
    AudioSourceItems present = Collect(inSounds);
    const bool areAllPresent = ioWaitingItems.empty() || present.size() == inSounds.size();
    if (areAllPresent || !HashesMayChange(inSounds)) { // looked at last, since that may take a walk over every clip
        ioWaitingItems = std::move(present);
        return inSounds;
    }

    std::map<std::pair<UTF16String, UInt32>, UTF16String> storedIDs; // by owner and track: a clip may have moved
    for (const AudioSourceItemRef& item : ioWaitingItems)
        storedIDs.try_emplace({GetOwner(item->GetPreviewID()), item->GetTrackID()}, item->GetPreviewID());
    for (RenderedSound& sound : inSounds) {
        const auto stored = storedIDs.find({GetOwner(sound.mPreviewID), sound.mTrackID});
        // On track 2, "clip7+cd" without a file is saved as "clip7+ab" if that is the waiting
        // record's ID. A sound whose own ID has a path keeps it.
        if (stored != storedIDs.end() && FindFilePath(sound).empty()) sound.mPreviewID = stored->second;
    }
    return inSounds;
}

Result AudioSourceFiles::Copy(const AudioSourceItems& inItems, const RenderedSounds& inSounds,
                              const UTF16String& inFolder)
{
    const SoundsByPlace sounds(inSounds);
    for (const AudioSourceItemRef& item : inItems) {
        const SN::IAudioSourceFileRef file = item->GetPreviewFile();
        if (!IsComplete(file)) continue;
        // A failure ends the work at once; the records before it already have their new paths.
        if (const Result result = CopyFile(file, inFolder); !ResultSucceeded(result)) return result;
        item->SetFilePath(file->GetFilePath());
        if (const RenderedSound* const sound = sounds.Find(item)) item->SetPreviewID(sound->mPreviewID);
    }
    return kResult_Success;
}

static bool HasSameBytes(const UTF16String& inPath, const UTF16String& inOtherPath)
{
    constexpr std::streamsize kChunk = 1 << 16;
    std::vector<char> bytes(kChunk), otherBytes(kChunk);
    std::ifstream file(Ulvo::PathUtils::ToNativePath(inPath), std::ios::binary);
    std::ifstream other(Ulvo::PathUtils::ToNativePath(inOtherPath), std::ios::binary);
    do {
        const std::streamsize count = file.read(bytes.data(), kChunk).gcount();
        // Different lengths show up here: of 70000 and 70001 bytes, the second reads bring 4464
        // and 4465.
        if (other.read(otherBytes.data(), kChunk).gcount() != count) return false;
        if (!std::equal(bytes.begin(), bytes.begin() + count, otherBytes.begin())) return false;
    } while (file && other);
    // A file that can't be opened or read stops without reaching its end, and so counts as
    // different.
    return file.eof() && other.eof();
}

UTF16String AudioSourceFiles::FindPlaceOfCopy(const UTF16String& inFilePath, const UTF16String& inFolder,
                                              const UTF16String& inName)
{
    using namespace Ulvo::PathUtils;
    const UTF16String start = AddTrailingSlash(inFolder) + inName, extension = GetExtensionPart(inFilePath);
    UTF16String path = start + extension;
    // Ends at the file's own path, at a free one or at a twin with the same bytes, so a path that
    // holds other contents is passed over. With the name "take" and the extension ".wav", it tries
    // take.wav, take_1.wav, take_2.wav and so on.
    for (UInt32 number = 1; path != inFilePath && ExistsOnDisk(path) && !HasSameBytes(inFilePath, path); ++number)
        path = start + u'_' + qelcore::utility::NumberToString(number) + extension;
    return path;
}

Result AudioSourceFiles::CopyFile(const SN::IAudioSourceFileRef& ioFile, const UTF16String& inFolder)
{
    const UTF16String oldPath = ioFile->GetFilePath();
    const UTF16String newPath = FindPlaceOfCopy(oldPath, inFolder, Ulvo::PathUtils::GetFilePart(oldPath));
    return newPath == oldPath ? kResult_Success : ioFile->MoveTo({}, newPath);
}

}
