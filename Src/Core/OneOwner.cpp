/*
 * Counts down a per-thread allowance of copies, refusing once none is left.
 */
#include <Core/OneOwner.h>

namespace CV {

thread_local UInt32 CopyAllowance::sCopiesLeft = kMostCopies;

bool CopyAllowance::TakeOne()
{
    if (sCopiesLeft == 0) return false;
    --sCopiesLeft;
    return true;
}

}
