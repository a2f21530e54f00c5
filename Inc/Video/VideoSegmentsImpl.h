#pragma once
#include <CV/Core/Types.h>
#include <CV/Sequence/IVideoTrackGroup.h>
#include <CV/Video/IVideoSegments.h>
#include <UlvoFoundation/Object.h>
#include <UlvoFoundation/Unknown.h>

namespace Ulvo {
class IWeakReferenceCapable;
using IWeakReferenceCapableRef = InterfaceRef<IWeakReferenceCapable>;
}
namespace CV {
class VideoSegmentsImpl : public IVideoSegments,
                          public Ulvo::IWeakReferenceCapable { // knows which part of a picture has to be made anew
public:
    using Interfaces = Ulvo::InterfaceList<VideoSegmentsImpl, IVideoSegments, Ulvo::IWeakReferenceCapable>;
    virtual void InvalidateRange(const TickTime& inStart, const TickTime& inEnd); // any thread
    void InvalidateAll() { InvalidateRange(-kTime_Max, kTime_Max); }
    virtual void
    CheckSegments(SInt32 inArgument); // makes the range anew, if there is one: the two below, under the model lock
protected:
    virtual void ValidateSegments(TickTime& /*ioStart*/, TickTime& /*ioEnd*/, SInt32 /*inArgument*/) {}
    virtual void SegmentsValidated(const TickTime& /*inStart*/, const TickTime& /*inEnd*/) {}

private:
    TickTime mInvalidStart = -kTime_Max, mInvalidEnd = kTime_Max;
};

class TrackVideoSegments : public VideoSegmentsImpl { // of one track of a group; answers with the group's format
    ULVO_WEAK_OBJECT(TrackVideoSegments, VideoSegmentsImpl)
public:
    static IVideoSegmentsRef Create(const IVideoTrackGroupRef& inTrackGroup, SInt32 inTrackIndex);

private:
    IVideoSegmentsRef GetVideoPart() const override { return IVideoSegmentsRef(mTrackGroup); }
    IVideoTrackGroupRef mTrackGroup;
    SInt32 mTrackIndex = 0;
};
}
