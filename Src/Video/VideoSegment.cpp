/*
 * Checks the limits of a video segment as it is built, and reduces a segment node to a hash for a
 * given time, rate and speed. The data for the hash comes from AppendHashData.
 */
#include <CV/Video/VideoSegment.h>
#include <utility>

namespace CV {

VideoSegment::VideoSegment(const TickTime& inStart) : mStart(inStart)
{
    QELCORE_REQUIRE(inStart >= -qelmediatypes::kTime_Max);
    QELCORE_REQUIRE(inStart <= qelmediatypes::kTime_Max);
}

VideoSegment::VideoSegment(const TickTime& inStart, const TickTime& inEnd, ObjectPtr<VideoSegmentNode> inTree)
    : mStart(inStart), mEnd(inEnd)
{
    QELCORE_REQUIRE(mStart >= -qelmediatypes::kTime_Max);
    QELCORE_REQUIRE(mEnd > mStart);
    QELCORE_REQUIRE(mEnd <= qelmediatypes::kTime_Max);
    QELCORE_REQUIRE(inTree != NULL);
    // Moved after the checks, since a move in the initializer list would leave inTree null for
    // them.
    mTree = std::move(inTree);
}

VideoSegmentNode::~VideoSegmentNode() = default;

void VideoSegmentNode::Hash(Ulvo::HashValue& outValue, const TickTime& inTime, const FrameRate& inRate,
                            const double& inSpeed) const
{
    constexpr std::size_t kUsualSize = 1000;
    Ulvo::HashData data;
    data.reserve(kUsualSize);
    AppendHashData(data, inTime, inRate, inSpeed);
    outValue = data.GetHash();
}

void VideoSegmentNode::AppendHash(Ulvo::HashData& ioData, const TickTime& inTime, const FrameRate& inRate,
                                  const double& inSpeed) const
{
    // Adds the finished hash, so the caller's data grows by one value however much this node has
    // to hash.
    Ulvo::HashValue value;
    Hash(value, inTime, inRate, inSpeed);
    ioData.AddValue(value);
}

}
