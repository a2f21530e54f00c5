#include <CV/Content/IContent.h>
#include <CV/Media/IMedia.h>
#include <Marker/ShiftInFile.h>

namespace CV {

static UTF16String GetFileOfMarkers(const IContentRef& inContent)
{
    const IMediaContentRef mediaContent(inContent);
    const IMediaRef media = mediaContent ? mediaContent->GetMedia() : IMediaRef();
    return media && !inContent->IsInfinite() ? media->GetFilePath() : UTF16String();
}

static TickTime GetStartInFile(const IContentRef& inContent)
{
    TickTime start, end;
    return inContent->GetBoundaries(start, end) ? start : kTime_Zero;
}

std::optional<TickTime> GetShiftInFile(const IContentRef& inFormer, const IContentRef& inNew)
{
    const UTF16String path = GetFileOfMarkers(inFormer);
    if (path.empty() || path != GetFileOfMarkers(inNew)) return std::nullopt;
    return GetStartInFile(inFormer) - GetStartInFile(inNew);
}

}
