/*
 * Checks when nodes count as showing the same picture, when they cover a frame, and which ranges a
 * segment list validates. The fixture builds nodes over one shared media file; tests of state,
 * fields and alpha edit that file before making the node they look at. Hashes are compared as
 * digests, or as raw bytes where the layout matters.
 */
#include "TestTracks.h"
#include <CV/Video/VideoSegment.h>

namespace CV {
namespace {

class VideoSegmentTest : public TrackTest {
protected:
    static Ulvo::HashValue Hash(const VideoSegmentNode& inNode, double inTime, double inSpeed = 1)
    {
        Ulvo::HashValue value;
        inNode.Hash(value, Seconds(inTime), kRate, inSpeed);
        return value;
    }
    // Gives the bytes before they are hashed, so that layout and size can be compared. Without a
    // time it passes kTime_Invalid, for which the node writes other bytes.
    static Ulvo::HashData GetHashData(const VideoSegmentNode& inNode, const TickTime& inTime = kTime_Invalid)
    {
        Ulvo::HashData data;
        inNode.AppendHashData(data, inTime, kRate, 1.0);
        return data;
    }
    ImportedVideoSegmentNode MakeNode(const ImportedVideoSettings& inSettings = {})
    {
        return ImportedVideoSegmentNode(mProject.AddMedia(mFile), 0, inSettings);
    }

    const TestMediaInfo::Ref mFile = MakeFile(100, {});
};

TEST_F(VideoSegmentTest, TheHashOfANodeIsMadeOfFixedBytes)
{
    mFile->mModificationState = BinaryData("v1", 2);
    ImportedVideoSettings settings;
    settings.mFieldProcessing = 7;
    settings.mScaleToFrameSize = settings.mFrameBlend = true;
    settings.mFrameRateRatio = 2;
    const ImportedVideoSegmentNode node = MakeNode(settings);

    Ulvo::HashData expected;
    // The casts in the calls below fix the width of each value, so they are part of the expected
    // layout.
    const auto add = [&](const auto&... inValues) { (expected.AddValue(inValues), ...); };
    for (const char16_t unit : node.GetMedia()->GetFileKey()) add(unit);
    add('v', '1', UInt32(1), UInt32(1), SInt32(0), SInt32(0), UInt8(0), UInt8(0),
        UInt8(0));                                     // state, ratio, fields, alpha
    // Frame 50 is 2 seconds at 25 frames a second; the rate ratio of 2 leaves that number as it
    // is.
    add(UInt32(0), SInt64(50), 1.0, 2.0, false, true); // stream, frame, speed, rate ratio, flag, scaling
    add(false, UInt32(7), false, true, false, false, false);
    EXPECT_EQ(GetHashData(node, Seconds(2)), expected);
    EXPECT_EQ(Hash(*node.Clone(), 2), expected.GetHash());
    // Without a valid time the three 8-byte values (frame, speed, rate ratio) go and one of 4
    // bytes comes: 20 bytes fewer.
    EXPECT_EQ(GetHashData(node).size(), expected.size() - 3 * sizeof(double) + sizeof(SInt32));
}

TEST_F(VideoSegmentTest, TimesHashAlikeWhileTheyShowTheSamePicture)
{
    // A frame lasts 0.04 s: second 1 starts frame 25, 1.02 is its middle and 1.04 starts frame 26.
    const double halfFrame = 0.02;
    const ImportedVideoSegmentNode frames = MakeNode();
    EXPECT_EQ(Hash(frames, 1), Hash(frames, 1 + halfFrame));
    EXPECT_NE(Hash(frames, 1), Hash(frames, 1 + 2 * halfFrame));
    // At half speed even half a frame must change the hash, while at speed -1 it must not.
    EXPECT_NE(Hash(frames, 1, 0.5), Hash(frames, 1 + halfFrame, 0.5));
    EXPECT_EQ(Hash(frames, 1, -1), Hash(frames, 1 + halfFrame, -1));

    mFile->mVideo[0]->mFieldType = qelmediatypes::kFieldType_UpperFirst;
    const ImportedVideoSegmentNode fields = MakeNode();
    // With fields, the second half of a frame is a picture of its own.
    EXPECT_NE(Hash(fields, 1), Hash(fields, 1 + halfFrame));

    const ImportedVideoSegmentNode still(mProject.AddMedia(MakeStill()), 0, {});
    EXPECT_EQ(Hash(still, 1), Hash(still, 9));
}

TEST_F(VideoSegmentTest, ANodeOfMediaThatIsNotWholeStillAnswers)
{
    const ImportedVideoSegmentNode node = MakeNode();
    const IMediaRef media = node.GetMedia();
    mProject.Execute(media->CreateSetOfflineAction(kMediaOffline_UserRequest));
    // A node made while its media is offline has a short hash, may not be cached and covers even a
    // huge frame.
    const ImportedVideoSegmentNode placeholder(media, 0, {});
    EXPECT_EQ(GetHashData(placeholder, Seconds(1)).size(), 10u);
    EXPECT_FALSE(placeholder.IsCacheable());
    EXPECT_TRUE(placeholder.Opaque({0, 0, 9999, 9999}, kRatio));

    mProject.Undo();
    // The node made earlier must still answer once its video is gone, whereas a new node for
    // stream 0 is refused.
    media->RemoveStreams(/*inKeepVideo=*/false, /*inKeepAudio=*/true);
    EXPECT_NE(Hash(node, 1), Hash(node, 2));
    EXPECT_FALSE(node.Opaque(kFrameRect, kRatio));
    EXPECT_THROW(ImportedVideoSegmentNode(media, 0, {}), Ulvo::NullInterfaceException);
    EXPECT_EQ(mReports.Take().size(), 1u);
}

TEST_F(VideoSegmentTest, FramesOfMediaThatMayNotBeCachedNeverMatch)
{
    struct LiveFeed : TestMediaInfo {
        bool IsCacheable() const override { return false; }
    };
    const auto feed = MakeObject<LiveFeed>();
    feed->mVideo = mFile->mVideo;
    const ImportedVideoSegmentNode node(mProject.AddMedia(TestMediaInfo::Ref(feed)), 0, {});
    // Even the same node at the same time must hash differently on each call, or an old frame
    // could pass for a new one.
    EXPECT_NE(Hash(node, 1), Hash(node, 1));
}

TEST_F(VideoSegmentTest, APictureIsOpaqueWhereItCoversTheFrameWithoutAlpha)
{
    const PixelAspectRatio square = qelmediatypes::kPixelAspectRatio_Square;
    EXPECT_TRUE(MakeNode().Opaque({0, 0, 1920, 1080}, square));
    // Pixels twice as wide as high make 960 columns as wide as 1920 square ones; 961 would need
    // 1922.
    EXPECT_TRUE(MakeNode().Opaque({0, 0, 960, 1080}, {2, 1}));
    EXPECT_FALSE(MakeNode().Opaque({0, 0, 961, 1080}, {2, 1}));
    ImportedVideoSettings scaled;
    scaled.mScaleToFrameSize = true;
    // Scaling keeps the picture's shape: 3840 by 2160 is 16:9 too and gets filled, but 640 by 480
    // is 4:3 and keeps uncovered strips.
    EXPECT_TRUE(MakeNode(scaled).Opaque({0, 0, 3840, 2160}, square));
    EXPECT_FALSE(MakeNode(scaled).Opaque({0, 0, 640, 480}, square));
    mFile->mVideo[0]->mAlphaType = qelmediatypes::kAlphaChannel_Straight;
    EXPECT_FALSE(MakeNode().Opaque({0, 0, 1920, 1080}, square));
}

TEST_F(VideoSegmentTest, ASegmentHasALengthAndATree)
{
    const ObjectPtr<VideoSegmentNode> tree = MakeNode().Clone();
    EXPECT_EQ(VideoSegment(Seconds(1), Seconds(2), tree).GetTree(), tree);
    // The end must lie after the start, so a segment of no length is refused.
    ExpectBrokenContract([&] { VideoSegment(Seconds(1), Seconds(1), tree); });
    ExpectBrokenContract([&] { VideoSegment(Seconds(1), Seconds(2), nullptr); });
}

TEST_F(VideoSegmentTest, ACheckValidatesWhatWasInvalidatedSinceTheLastOneBegan)
{
    struct Segments : VideoSegmentsImpl {
        ULVO_WEAK_OBJECT(Segments, VideoSegmentsImpl)
    public:
        void ValidateSegments(TickTime& ioStart, TickTime& ioEnd, SInt32 inArgument) override
        {
            mValidated += Text(ioStart, ioEnd) + ' ';
            // A range invalidated during validation must survive the end of that check and wait
            // for the next one.
            if (inArgument) InvalidateRange(Seconds(1), Seconds(2));
        }
        std::string mValidated;
    };
    const auto segments = MakeObject<Segments>();
    segments->CheckSegments(0);
    // The first check covers all time; this one finds nothing invalid and must not validate.
    segments->CheckSegments(0);
    segments->InvalidateRange(Seconds(30), Seconds(40));
    // Both ranges become one that spans them, so the gap from 20 to 30 is validated too.
    segments->InvalidateRange(Seconds(10), Seconds(20));
    segments->CheckSegments(1);
    segments->CheckSegments(0);
    EXPECT_EQ(segments->mValidated, "min-max 10-40 1-2 ");
}

}
}
