#pragma once
#include <CV/Clip/ITimeRemapping.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <Core/Node.h>
#include <Zephyrbase/TimeTransform.h>

namespace CV {

class TimeComponentParam;

/// A clip's speed curve as a node and as a time transform. All that it answers is read from the keyframes of its
/// parameter when it is asked, so it is right in the middle of an edit too, and on any thread.
class TimeRemapping : public ITimeRemapping,
                      public ZB::ITimeTransform,
                      public ISerializeable,
                      public Ulvo::IWeakReferenceCapable,
                      public Node {
    ULVO_WEAK_OBJECT(TimeRemapping, ITimeRemapping, ZB::ITimeTransform, ISerializeable, Ulvo::IWeakReferenceCapable,
                     Node)
public:
    static constexpr StoredClass kStored{"TimeRemapping", kTimeRemappingClassID, 2};

    /// One without keyframes.
    static ITimeRemappingRef Create();

    /// One that plays a content at normal speed, and cannot be edited to go beyond these ends.
    static ITimeRemappingRef Create(const TickTime& inStart, const TickTime& inEnd);

    /// It has no parameter until it is read from a document.
    TimeRemapping();
    ~TimeRemapping() override;

    bool IsIdentity() const override;
    TickTime GetDuration() const override;
    IComponentParamRef GetSpeedParam() const override;
    void InitializeKeyframes(const TickTime& inDuration) override;
    void ExtendToMediaDuration(const TickTime& inMediaDuration) override;
    ITimeRemappingRef Clone() const override;

    /// The upkeep of the curve, which no lock stops and nobody hears of. It moves with the pictures that it plays, in time
    /// and in value, and reaches the end of what its clip plays now. One that does nothing yet ends there. Its bounds are
    /// those of the content, or of its keyframes where they lie beyond. Take the steps back before the curve is edited, or
    /// never.
    void FollowPictures(const TickTime& inShift, const ITransactionRef& inSteps);
    void FollowEndOfContent(const TickTime& inContentDuration);

    /// From the first to the last picture that is played between two times of the curve.
    std::pair<TickTime, TickTime> GetPlayedContent(const TickTime& inStart, const TickTime& inEnd) const;

    TickTime TransformTime(const TickTime& inTime, bool inFirstOnly) const override;
    TickTime InverseTransformTime(const TickTime& inTime, bool inFirstOnly) const override { return inTime; }

    /// The bounds are the content times at which play freezes or turns round, near the given time.
    TickTime GetLowerTimeBound(const TickTime& inTime) const override;
    TickTime GetUpperTimeBound(const TickTime& inTime) const override;

    /// Never 0, so that callers can divide by it.
    double GetSpeed(const TickTime& inTime) const override;

    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    void OnChildMessage(const Message& inMessage) override;
    void InitSpeedParam();
    void SetEndOfContent(double inSeconds);

    ChildRef<TimeComponentParam> mSpeedParam;
};

}
