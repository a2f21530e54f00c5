#pragma once
#include <CV/Core/Types.h>
#include <CV/Media/IMedia.h>
#include <CV/Media/IMediaInfo.h>
#include <UlvoFoundation/Hash.h>
#include <Zephyrbase/BinaryData.h>
#include <memory>

namespace CV {

/// A node of the tree that says what a picture is made of. Nodes with equal hashes show the same picture, which is
/// how rendered frames are found again. A node never changes, so any thread may use it.
class VideoSegmentNode {
public:
    virtual ~VideoSegmentNode() = 0;

    /// Whether it draws nothing.
    virtual bool Empty() const = 0;
    /// Whether it covers the whole rectangle with opaque pixels.
    virtual bool Opaque(const ParamRect& inFrameRect, const PixelAspectRatio& inPixelAspectRatio) const = 0;
    virtual ObjectPtr<VideoSegmentNode> Clone() const = 0;
    /// Whether its frames may be kept and shown again.
    virtual bool IsCacheable() const { return true; }
    /// Appends all that decides its picture at the time, which may be kTime_Invalid.
    virtual void AppendHashData(Ulvo::HashData& ioData, const TickTime& inTime, const FrameRate& inRate,
                                const double& inSpeed) const = 0;

    /// Tells the derived classes apart.
    SInt32 GetKind() const { return mKind; }
    /// The hash of the node itself, whatever the time.
    void Hash(Ulvo::HashValue& outValue) const { Hash(outValue, kTime_Invalid, FrameRate(), 1.0); }
    /// The hash of its picture at the time.
    void Hash(Ulvo::HashValue& outValue, const TickTime& inTime, const FrameRate& inRate, const double& inSpeed) const;
    /// Appends the twelve bytes of that hash: for a node that is made of others.
    void AppendHash(Ulvo::HashData& ioData, const TickTime& inTime, const FrameRate& inRate,
                    const double& inSpeed) const;

protected:
    explicit VideoSegmentNode(SInt32 inKind) : mKind(inKind) {}

private:
    SInt32 mKind;
};

/// A range of time and the tree of its picture. Copies share the tree.
class VideoSegment {
public:
    VideoSegment() = default;
    explicit VideoSegment(const TickTime& inStart);
    /// The end has to be after the start, and the tree must not be null.
    VideoSegment(const TickTime& inStart, const TickTime& inEnd, ObjectPtr<VideoSegmentNode> inTree);

    const TickTime& GetStart() const { return mStart; }
    const TickTime& GetEnd() const { return mEnd; }
    ObjectPtr<VideoSegmentNode> GetTree() const { return mTree; }

private:
    TickTime mStart, mEnd;
    ObjectPtr<VideoSegmentNode> mTree;
};

/// How a clip shows its media.
struct ImportedVideoSettings {
    TickTime mClipIn, mClipOut; // media time
    bool mReverseFieldDominance = false;
    UInt32 mFieldProcessing = 0;
    bool mLowSpeedDeinterlace = false;
    bool mFrameBlend = false;
    bool mIgnoreAlpha = false;
    bool mInvertAlpha = false;
    bool mScaleToFrameSize = false;
    bool mRemovePulldown = false;
    double mFrameRateRatio = 1.0; // the rate of the clip over that of the media
};

/// The leaf that shows one media. It keeps what the media had when the node was made: make a new one after the
/// media has come online.
class ImportedVideoSegmentNode : public VideoSegmentNode {
public:
    static constexpr SInt32 kKind = 1;

    /// Throws Ulvo::NullInterfaceException for a media without a video stream.
    /// inIndex stands for the position in a hash without a time.
    ImportedVideoSegmentNode(const IMediaRef& inMedia, SInt32 inIndex, const ImportedVideoSettings& inSettings);

    IMediaRef GetMedia() const { return mMedia; }
    /// Empty unless the media was online when the node was made.
    IMediaInfoRef GetMediaInfo() const { return mMediaInfo; }
    IVideoStreamRef GetVideoStream() const { return mVideoStream; }
    /// Empty when the stream had no source.
    IVideoSourceRef GetVideoSource() const { return mVideoSource; }
    SInt32 GetIndex() const { return mIndex; }
    const ImportedVideoSettings& GetSettings() const { return mSettings; }
    virtual double GetFrameRateRatio() const { return mSettings.mFrameRateRatio; }
    virtual ZB::BinaryData GetMediaOpaqueData() const { return mMediaOpaqueData; }

    bool Empty() const override { return false; }
    bool Opaque(const ParamRect& inFrameRect, const PixelAspectRatio& inPixelAspectRatio) const override;
    ObjectPtr<VideoSegmentNode> Clone() const override;
    bool IsCacheable() const override;
    void AppendHashData(Ulvo::HashData& ioData, const TickTime& inTime, const FrameRate& inRate,
                        const double& inSpeed) const override;

private:
    void AppendMediaHashData(Ulvo::HashData& ioData, const TickTime& inTime, const FrameRate& inRate,
                             double inSpeed) const;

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
