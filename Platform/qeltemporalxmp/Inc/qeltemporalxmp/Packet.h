#pragma once
#include <HalvornXMP/XMP.h>

namespace qeltemporalxmp {

/// Whether the packet has the property that ReadAllMarkers reads, though it may be empty: then the last marker has been
/// removed. Without it, nobody has written markers there.
bool HasMarkers(const TXMPMeta& inMeta);

}
