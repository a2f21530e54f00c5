#pragma once
#include <CV/Core/Types.h>
#include <optional>

namespace CV {

/// Where the part of its media or sequence begins that a content plays. It may be empty.
TickTime GetStartInFile(const IContentRef& inContent);

/// How much later a picture lies in inNew than in inFormer. The markers of a clip that goes from one to the other have
/// to move by that, or their next edit would move them all in the file. Empty unless both play the same file, and for
/// stills, whose markers are never written. Either content may be empty.
std::optional<TickTime> GetShiftInFile(const IContentRef& inFormer, const IContentRef& inNew);

/// Whether the markers of both contents lie in the same file, or in none. Either may be empty.
bool PlaySameFile(const IContentRef& inFirst, const IContentRef& inSecond);

/// For an owner that is about to play another file: a copy whose markers stay out of that file.
IMarkersRef CloneForOtherFile(const IMarkersRef& inMarkers);

}
