/*
 * Stores the clips as a list named "Clips" of "Clip" entries.
 */
#include "SharedClipVector.h"
#include <CV/Core/StoredPart.h>
#include <Core/CreatableClass.h>

namespace CV {

CV_CREATABLE_CLASS(SharedClipVector)

void SharedClipVector::Serialize(StoredPart& ioPart) { ioPart.Objects("Clips", "Clip", mClips); }

}
