#pragma once
#include <CV/Core/Types.h>
#include <UlvoFoundation/CriticalSection.h>
#include <Utils/ChangedTimes.h>
#include <Zephyrbase/Cutlist.h>

namespace CV {

/// The cut list of a track or of a track group, and the range that has changed since it was made.
class UpdatedCutlist {
public:
    /// Any thread may call it, also while the list is being made: that range is then left for the next update.
    void Invalidate(const TickTime& inStart, const TickTime& inEnd);
    /// Whether Update would ask the factory.
    bool IsOutOfDate() const;
    /// Has the factory make the changed range anew. After a failure there is no list, and the next call makes a
    /// whole one. Call it under the model lock.
    Result Update(const UlvoUnknownRef& inProvider, ZB::IRenderableCutlistRef& outCutlist);

private:
    /// Guards the range alone. The factory is called without it, since it reads the model.
    mutable Ulvo::CriticalSection mLock;
    ChangedTimes mChanged;
    ZB::IRenderableCutlistRef mCutlist;
};

}
