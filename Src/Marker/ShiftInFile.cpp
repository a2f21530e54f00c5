/*
 * Compares the files behind two contents, and tells how far marker times move when one replaces
 * the other.
 */
#include <CV/Content/IContent.h>
#include <CV/Media/IMedia.h>
#include <Content/Played.h>
#include <Marker/ShiftInFile.h>

namespace CV {

static UTF16String GetFileOfMarkers(const IContentRef& inContent)
{
    const IMediaRef media = GetPlayedMedia(inContent);
    return media && !inContent->IsInfinite() ? media->GetFilePath() : UTF16String();
}

TickTime GetStartInFile(const IContentRef& inContent)
{
    TickTime start, end;
    return inContent && inContent->GetBoundaries(start, end) ? start : kTime_Zero;
}

std::optional<TickTime> GetShiftInFile(const IContentRef& inFormer, const IContentRef& inNew)
{
    const UTF16String path = GetFileOfMarkers(inFormer);
    if (path.empty() || path != GetFileOfMarkers(inNew)) return std::nullopt;
    // With the former content starting at 10 s and the new one at 4 s, the shift is 6 s: a marker
    // at 2 s goes to 8 s, still 12 s into the file.
    return GetStartInFile(inFormer) - GetStartInFile(inNew);
}

bool PlaySameFile(const IContentRef& inFirst, const IContentRef& inSecond)
{
    const IMediaRef first = GetPlayedMedia(inFirst), second = GetPlayedMedia(inSecond);
    return first && second ? first->GetFilePath() == second->GetFilePath() : !first && !second;
}

}
