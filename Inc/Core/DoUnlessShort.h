#pragma once
#include <Core/Transaction.h>
#include <new>

namespace CV {

/// Does what a roll-back can do without: there may be no memory for it. At other times the step must fail then.
template <class Work> void DoUnlessShort(const Work& inWork)
{
    try {
        inWork();
    } catch (const std::bad_alloc&) {
        if (!Transaction::IsTakingBack()) throw;
    }
}

}
