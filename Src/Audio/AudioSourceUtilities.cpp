/*
 * Splits a preview ID into the two keys under which the preview cache has an audio file or its
 * record, and keeps sorted lists of source indexes.
 */
#include <Audio/AudioSourceFiles.h>
#include <UlvoFoundation/ClassFactory.h>
#include <algorithm>

namespace CV::AudioSourceUtilities {

AudioSourceCacheItem::AudioSourceCacheItem(const UTF16String& inPreviewID, const ConstString& inProjectKey)
    : mPreviewCache(Ulvo::CreateClassInstanceRef(kPreviewCacheClassID)),
      mCacheName(inProjectKey.empty() ? ConstString(IPreviewCache::kNoProjectContext) : inProjectKey)
{
    constexpr char16_t kSeparator = u'+';
    // "A+B+C" gives the key A and the sub-key B, and C is ignored. Plus signs in a row count as
    // one. Without a sub-key, as in "A" or "A+", mSubKey stays empty.
    const std::size_t keyEnd = inPreviewID.find(kSeparator);
    mKey = inPreviewID.substr(0, keyEnd);
    const std::size_t start = inPreviewID.find_first_not_of(kSeparator, keyEnd);
    if (start != UTF16String::npos) mSubKey = inPreviewID.substr(start, inPreviewID.find(kSeparator, start) - start);
}

SN::IAudioSourceFileRef AudioSourceCacheItem::FindInCache() const
{
    const UlvoUnknownRef entry = Find();
    // A record under this key means that there is no open file; it has to be sorted out before the
    // assertion below.
    if (!entry || AudioSourceItemRef(entry)) return {};
    const SN::IAudioSourceFileRef previewFile(entry);
    QELCORE_ASSERT(previewFile != NULL, "The preview cache has something else than an audio file under this key.");
    return previewFile;
}

AudioSourceItemRef AudioSourceCacheItem::FindRecord() const { return AudioSourceItemRef(Find()); }

void AudioSourceCacheItem::AddRecord(const AudioSourceItemRef& inRecord) const
{
    mPreviewCache->AddPreviewFile(mKey, mSubKey, mCacheName, inRecord);
}

void AudioSourceCacheItem::AddToCache(const SN::IAudioSourceFileRef& inFile) const
{
    mPreviewCache->AddPreviewFile(mKey, mSubKey, mCacheName, inFile);
}

UInt32 GetSourceIndex(const std::vector<UInt32>& inVector, UInt32 inIndex)
{
    // Needs ascending indexes. With 3, 7 and 12 saved, 8 belongs to 7, while 2 and 15 lie outside
    // and are answered unchanged.
    const auto found = std::ranges::lower_bound(inVector, inIndex);
    const bool isOutside = found == inVector.begin() || found == inVector.end();
    return isOutside || *found == inIndex ? inIndex : *std::prev(found);
}

void SaveSourceIndex(std::vector<UInt32>& inVector, UInt32 inIndex)
{
    // The last index given again isn't stored twice.
    if (inVector.empty() || inIndex > inVector.back()) inVector.push_back(inIndex);
    QELCORE_ASSERT(GetSourceIndex(inVector, inIndex) == inIndex, "Source indexes are saved in ascending order.");
}

UTF16String FormatGuidIndex(const Guid& inID, UInt32 inIndex)
{
    return inID.AsString() + u'-' + Ulvo::MakeString(std::to_string(inIndex));
}

}
