/*
 * Declares the video kind of media content, which fixes the media type in its constructor and
 * overrides the hooks for a default stream and for a change of proxy.
 */
#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Video/IVideoSegments.h>
#include <Content/MediaContent.h>
#include <Video/SourceCutlistProvider.h>

namespace CV {
class VideoMediaContent : public MediaContent,
                          public IVideoSegments,
                          public SourceCutlistProvider,
                          public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(VideoMediaContent, MediaContent, IVideoSegments, SourceCutlistProvider,
                     Ulvo::IWeakReferenceCapable)
public:
    VideoMediaContent() : MediaContent(kMediaType_Video) {}
    static constexpr StoredClass kStored{"VideoMediaSource", kVideoMediaContentClassID, 2};
    const StoredClass& GetStoredClass() const override { return kStored; }

private:
    // Asks the part for its video interface anew at each call, so no second reference to it is
    // kept here.
    IVideoSegmentsRef GetVideoPart() const override { return IVideoSegmentsRef(GetPart()); }
    IMediaStreamRef CreateMissingStream() const override;
    /// Gives the proxy's pictures the size of the original.
    void OnProxyChanged() override;
};
}
