/*
 * Derives default answers from the stream count, the file path and the stream source, so an
 * importer overrides a method just where it knows more. Creation through a provider is a search
 * with FindMediaInfo.
 */
#include <CV/Media/IMediaInfo.h>
#include <UlvoFoundation/Path.h>
#include <Zephyrbase/Source.h>

// What an importer answers unless it knows better.
namespace CV::Deprecated {

void IMediaInfo::GetStreamIndices(UInt32 inStreamNumber, SInt32& outAudioIndex, SInt32& outVideoIndex) const
{
    const auto getIndex = [&](const Guid& inMediaType) {
        // With one video and two audio streams, number 1 gives audio 1 and video -1, where -1
        // means there is no such stream.
        return inStreamNumber < GetStreamCount(inMediaType) ? static_cast<SInt32>(inStreamNumber) : -1;
    };
    outAudioIndex = getIndex(kMediaType_Audio);
    outVideoIndex = getIndex(kMediaType_Video);
}

UTF16String IMediaInfo::GetTitle(UInt32) const { return Ulvo::PathUtils::GetFullFilePart(GetFilePath()); }

Result IMediaInfo::CreateSource(const Guid& inMediaType, SInt32 inIndex, const BinaryData&, const FrameRate&,
                                const UTF16String&, ZB::ISourceRef& outSource)
{
    outSource = GetStreamSource(inMediaType, inIndex);
    return outSource ? kResult_Success : Ulvo::kResult_Failure;
}

Result IMediaInfo::OpenPreferences(const PluginDependencyMap&, BinaryData&, bool& outNeedsNewMediaInfo)
{
    outNeedsNewMediaInfo = false;
    return kResult_Success;
}

}

namespace CV {

Result IMediaInfoProvider::CreateMediaInfo(const MediaDescription& inDescription, IMediaInfoRef& outMediaInfo)
{
    // The search gets a copy, so the caller's description stays as it was.
    MediaDescription description = inDescription;
    return FindMediaInfo(description, outMediaInfo);
}

}
