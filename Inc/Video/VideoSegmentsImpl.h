#pragma once
#include <CV/Core/Types.h>
#include <CV/Sequence/IVideoTrackGroup.h>
#include <CV/Video/IVideoSegments.h>
#include <UlvoFoundation/Object.h>
#include <Utils/ChangedTimes.h>

namespace CV {

/// The base of objects that know which range of their picture is out of date. At first all of it is.
class VideoSegmentsImpl : public IVideoSegments, public Ulvo::IWeakReferenceCapable {
public:
    using Interfaces = Ulvo::InterfaceList<VideoSegmentsImpl, IVideoSegments, Ulvo::IWeakReferenceCapable>;

    /// Widens the range. Any thread may call it, and it never waits for the model lock.
    virtual void InvalidateRange(const TickTime& inStart, const TickTime& inEnd);
    void InvalidateAll() { InvalidateRange(-kTime_Max, kTime_Max); }
    /// Takes the range, if there is one, and calls ValidateSegments and SegmentsValidated with it under the model
    /// lock. What is invalidated meanwhile is left for the next check.
    virtual void CheckSegments(SInt32 inArgument);

protected:
    /// Makes the picture anew in the range, which it may change.
    virtual void ValidateSegments(TickTime& ioStart, TickTime& ioEnd, SInt32 inArgument) {}
    virtual void SegmentsValidated(const TickTime& inStart, const TickTime& inEnd) {}

private:
    ChangedTimes mInvalidRange = kAllTimes;
};

/// Stands for one track of a video track group. It keeps the group alive and has its format.
class TrackVideoSegments : public VideoSegmentsImpl {
    ULVO_WEAK_OBJECT(TrackVideoSegments, VideoSegmentsImpl)
public:
    static IVideoSegmentsRef Create(const IVideoTrackGroupRef& inTrackGroup, SInt32 inTrackIndex);
    SInt32 GetTrackIndex() const { return mTrackIndex; }

private:
    IVideoSegmentsRef GetVideoPart() const override { return IVideoSegmentsRef(mTrackGroup); }

    IVideoTrackGroupRef mTrackGroup;
    SInt32 mTrackIndex = 0;
};

}
