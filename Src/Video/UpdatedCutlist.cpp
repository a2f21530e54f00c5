/*
 * Holds a cutlist together with the time that has changed since it was made, so that Update can
 * have the factory rework that range instead of everything.
 */
#include <CV/Core/Results.h>
#include <Video/UpdatedCutlist.h>
#include <utility>

namespace CV {

void UpdatedCutlist::Invalidate(const TickTime& inStart, const TickTime& inEnd)
{
    const Ulvo::CriticalSectionLock lock(mLock);
    mChanged.Add(inStart, inEnd);
}

bool UpdatedCutlist::IsOutOfDate() const
{
    const Ulvo::CriticalSectionLock lock(mLock);
    return !mCutlist || !mChanged.IsEmpty();
}

Result UpdatedCutlist::Update(const UlvoUnknownRef& inProvider, ZB::IRenderableCutlistRef& outCutlist)
{
    if (!IsOutOfDate()) {
        outCutlist = mCutlist;
        return kResult_Success;
    }
    Ulvo::CriticalSectionLock lock(mLock);
    // Taken under the lock while the factory runs without it: an Invalidate that comes during the
    // update starts a new range, which the next Update handles.
    const ChangedTimes changed = std::exchange(mChanged, {});
    lock.Unlock();

    // Until the factory has succeeded there is no list, so neither a failure nor an exception loses the range.
    const ZB::IRenderableCutlistRef current = std::exchange(mCutlist, {});
    // With no list to start from, the changed range is not enough and all times are asked for.
    const ChangedTimes range = current ? changed : kAllTimes;
    outCutlist.Clear();
    const ZB::IRenderableCutlistFactoryRef factory = ZB::GetCutlistFactory();
    if (!factory) return ZB::kResult_NoCutlistFactory;
    ZB::IRenderableCutlistRef updated;
    const Result result = factory->UpdateCutlist(inProvider, range.mStart, range.mEnd, current, updated);
    if (ResultSucceeded(result)) outCutlist = mCutlist = updated;
    return result;
}

}
