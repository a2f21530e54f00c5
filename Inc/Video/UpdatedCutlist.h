#pragma once
#include <CV/Core/Types.h>
#include <UlvoFoundation/CriticalSection.h>

namespace Ulvo {
class UlvoUnknown;
using UlvoUnknownRef = InterfaceRef<UlvoUnknown>;
}
namespace ZB {
class IRenderableCutlist;
using IRenderableCutlistRef = Ulvo::InterfaceRef<IRenderableCutlist>;
}
namespace CV {
class UpdatedCutlist { // the cut list of a track or track group, and what has changed since it was made
public:
    void Invalidate(const TickTime& inStart, const TickTime& inEnd); // any thread
    bool Update(
        const UlvoUnknownRef&
            inProvider); // under the model lock; asks the factory for the changed range alone. False: it is the same as before
    const ZB::IRenderableCutlistRef& Get() const
    {
        return mCutlist;
    } // empty: none could be made; the next Update tries again
private:
    Ulvo::CriticalSection mLock; // of the range; not held while the factory works
    TickTime mStart = kTime_Min, mEnd = kTime_Max;
    ZB::IRenderableCutlistRef mCutlist;
};
}
