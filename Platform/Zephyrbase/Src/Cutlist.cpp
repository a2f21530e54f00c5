/*
 * Keeps the process-wide cutlist factory behind a lock, and supplies a cutlist made from a ready
 * list of segments. CreateRenderableCutlist checks that the segments are in order and don't
 * overlap, then hands them to RenderableCutlist, which never changes them and can therefore search
 * them by halving. The factory methods here are the simple answers that need no knowledge of a
 * particular factory.
 */
#include <UlvoFoundation/Object.h>
#include <Zephyrbase/Cutlist.h>
#include <algorithm>
#include <functional>
#include <mutex>
#include <unordered_map>
#include <utility>

namespace ZB {
namespace {
std::mutex sFactoryLock;
IRenderableCutlistFactoryRef sFactory;

class RenderableCutlist : public IRenderableCutlist {
    ULVO_OBJECT(RenderableCutlist, IRenderableCutlist)
public:
    RenderableCutlist(const qelcore::utility::Guid& inID, std::vector<RenderableSegment> inSegments)
        : mID(inID), mSegments(std::move(inSegments))
    {
        // Reads mSegments, because inSegments has been moved from by now. try_emplace leaves an ID
        // that is already there untouched.
        for (const RenderableSegment& segment : mSegments) mNodes.try_emplace(segment.mID, segment.mNode);
    }

    qelcore::utility::Guid GetID() const override { return mID; }
    bool GetSegment(Ulvo::UInt32 inIndex, CutlistSegment& outSegment) const override
    {
        if (inIndex >= mSegments.size()) return false;
        outSegment = mSegments[inIndex];
        return true;
    }
    bool FindSegment(const TickTime& inTime, CutlistSegment& outSegment) const override
    {
        // Finds the first segment that ends after inTime; the start belongs to a segment, the end
        // doesn't. With 0 to 10, 10 to 20 and 30 to 40, time 10 finds the second, while 25 reaches
        // the third, starts before it and so lies in a gap.
        const auto found = std::ranges::upper_bound(mSegments, inTime, std::less(), &RenderableSegment::mEnd);
        if (found == mSegments.end() || inTime < found->mStart) return false;
        outSegment = *found;
        return true;
    }
    IRenderableNodeRef GetNode(const qelcore::utility::Guid& inSegmentID) const override
    {
        const auto found = mNodes.find(inSegmentID);
        return found == mNodes.end() ? IRenderableNodeRef() : found->second;
    }

private:
    const qelcore::utility::Guid mID;
    const std::vector<RenderableSegment> mSegments;
    std::unordered_map<qelcore::utility::Guid, IRenderableNodeRef> mNodes; // the first of each ID
};
}

Ulvo::Result IRenderableCutlistFactory::UpdateCutlist(Unknown inProvider, const TickTime&, const TickTime&,
                                                      IRenderableCutlistRef, IRenderableCutlistRef& outCutlist)
{
    // Ignores the changed range and the former cutlist, and builds the whole cutlist anew.
    return CreateCutlist(inProvider, outCutlist);
}

Ulvo::Result IRenderableCutlistFactory::CreateCutlistWithPreviews(IRenderableCutlistRef inCutlist, const PreviewMap&,
                                                                  IRenderableCutlistRef& outCutlist)
{
    // Passes the same cutlist on, without the previews.
    outCutlist = inCutlist;
    return Ulvo::kResult_Success;
}

Ulvo::Result IRenderableCutlistFactory::CreateMulticamCutlist(Unknown&, Unknown, Unknown,
                                                              const std::map<TickTime, Ulvo::SInt32>&, bool, bool,
                                                              IRenderableCutlistRef&)
{
    return Ulvo::kResult_Failure;
}

IRenderableCutlistFactoryRef GetCutlistFactory()
{
    const std::lock_guard lock(sFactoryLock);
    // The caller gets a reference of its own, so a factory replaced meanwhile lives on until the
    // caller lets go.
    return sFactory;
}

void SetCutlistFactory(IRenderableCutlistFactoryRef inFactory)
{
    const std::lock_guard lock(sFactoryLock); // the factory before goes with inFactory, when the lock is free again
    sFactory.Swap(inFactory);
}

IRenderableCutlistRef CreateRenderableCutlist(const qelcore::utility::Guid& inID,
                                              std::vector<RenderableSegment> inSegments)
{
    // FindSegment depends on these rules. Gaps and touching segments are allowed, and so is an
    // empty list.
    const RenderableSegment* previous = nullptr;
    for (const RenderableSegment& segment : inSegments) {
        QELCORE_REQUIRE(segment.mStart < segment.mEnd);
        QELCORE_REQUIRE(previous == NULL || segment.mStart >= previous->mEnd);
        previous = &segment;
    }
    return Ulvo::MakeObject<RenderableCutlist>(inID, std::move(inSegments));
}
}
