#pragma once
#include <CV/Core/Types.h>
#include <optional>

namespace CV {

/// How much later a picture lies in inNew than in inFormer. The markers of a clip that goes from one to the other have
/// to move by that, or their next edit would move them all in the file. Empty unless both play the same file, and for
/// stills, whose markers are never written. Either content may be empty.
std::optional<TickTime> GetShiftInFile(const IContentRef& inFormer, const IContentRef& inNew);

}
