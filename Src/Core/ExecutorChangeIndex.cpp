/*
 * Stores a new index first, then announces it to listeners.
 */
#include "ExecutorChangeIndex.h"
#include <CV/Core/ChangeMessage.h>

namespace CV {

void ExecutorChangeIndex::SetIndex(UInt32 inIndex)
{
    mIndex = inIndex;
    Notify(ChangeIndexChangedMessage(this));
}

}
