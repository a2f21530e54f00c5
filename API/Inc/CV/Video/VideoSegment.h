#pragma once
#include <CV/Core/Types.h>
#include <CV/Media/IMedia.h>
#include <CV/Media/IMediaInfo.h>
#include <UlvoFoundation/Hash.h>
#include <Zephyrbase/BinaryData.h>
#include <memory>

namespace CV {
class
    VideoSegmentNode { // of the tree that says what a picture is made of. Equal hashes: the same picture. Never changes; any thread
public:
    virtual ~VideoSegmentNode() = 0;
    virtual bool Empty() const = 0; // draws nothing
    virtual bool Opaque(const ParamRect& inFrameRect,
                        const PixelAspectRatio& inPixelAspectRatio) const = 0; // covers all of it
    virtual ObjectPtr<VideoSegmentNode> Clone() const = 0;
    virtual bool IsCacheable() const { return true; }
    virtual void AppendHashData(Ulvo::HashData& ioData, const TickTime& inTime, const FrameRate& inRate,
                                const double& inSpeed) const = 0;

    SInt32 GetKind() const { return mKind; }
    void Hash(Ulvo::HashValue& outValue) const
    {
        Hash(outValue, kTime_Invalid, FrameRate(), 1.0);
    } // of the node, whatever the time
    void Hash(Ulvo::HashValue& outValue, const TickTime& inTime, const FrameRate& inRate, const double& inSpeed) const;
    void AppendHash(Ulvo::HashData& ioData, const TickTime& inTime, const FrameRate& inRate,
                    const double& inSpeed) const;

protected:
    explicit VideoSegmentNode(SInt32 inKind) : mKind(inKind) {}

private:
    SInt32 mKind;
};

class VideoSegment { // a range and its tree, which copies share
public:
    VideoSegment() = default;
    explicit VideoSegment(const TickTime& inStart);
    VideoSegment(const TickTime& inStart, const TickTime& inEnd, ObjectPtr<VideoSegmentNode> inTree);
    const TickTime& GetStart() const { return mStart; }
    const TickTime& GetEnd() const { return mEnd; }
    ObjectPtr<VideoSegmentNode> GetTree() const { return mTree; }

private:
    TickTime mStart, mEnd;
    ObjectPtr<VideoSegmentNode> mTree;
};

struct ImportedVideoSettings { // how a clip shows its media
    TickTime mClipIn, mClipOut;
    bool mReverseFieldDominance = false;
    UInt32 mFieldProcessing = 0;
    bool mLowSpeedDeinterlace = false, mFrameBlend = false, mIgnoreAlpha = false, mInvertAlpha = false,
         mScaleToFrameSize = false, mRemovePulldown = false;
    double mFrameRateRatio = 1.0;
};
class ImportedVideoSegmentNode : public VideoSegmentNode { // a leaf: one media. Its kind is 1
public:
    ImportedVideoSegmentNode(const IMediaRef& inMedia, SInt32 inIndex,
                             const ImportedVideoSettings& inSettings); // throws without a video stream
    IMediaRef GetMedia() const { return mMedia; }
    IMediaInfoRef GetMediaInfo() const { return mMediaInfo; } // empty unless it was there when the node was made
    IVideoStreamRef GetVideoStream() const { return mVideoStream; }
    IVideoSourceRef GetVideoSource() const { return mVideoSource; } // may be empty
    SInt32 GetIndex() const { return mIndex; }
    const ImportedVideoSettings& GetSettings() const { return mSettings; } // for the getter of each one
    virtual double GetFrameRateRatio() const { return mSettings.mFrameRateRatio; }
    virtual ZB::BinaryData GetMediaOpaqueData() const { return mMediaOpaqueData; }
    bool Empty() const override { return false; }
    bool Opaque(const ParamRect& inFrameRect, const PixelAspectRatio& inPixelAspectRatio) const override;
    ObjectPtr<VideoSegmentNode> Clone() const override { return std::make_shared<ImportedVideoSegmentNode>(*this); }
    bool IsCacheable() const override;
    void AppendHashData(Ulvo::HashData& ioData, const TickTime& inTime, const FrameRate& inRate,
                        const double& inSpeed) const override;

private:
    IMediaRef mMedia;
    IMediaInfoRef mMediaInfo;
    IVideoStreamRef mVideoStream;
    IVideoSourceRef mVideoSource;
    SInt32 mIndex;
    ImportedVideoSettings mSettings;
    UInt32 mStreamNumber;
    ZB::BinaryData mMediaOpaqueData;
};
}
