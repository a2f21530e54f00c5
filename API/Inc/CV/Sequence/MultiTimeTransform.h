#pragma once
#include <CV/Core/Types.h>
#include <UlvoFoundation/Object.h>
#include <UlvoFoundation/Unknown.h>
#include <Zephyrbase/TimeTransform.h>
#include <vector>

namespace CV {

/// A chain of time transforms, applied in the order in which they were added. Fill it before you hand it out;
/// from then on any thread may read it. An empty chain leaves times as they are.
class MultiTimeTransform : public ZB::ITimeTransform,
                           public ZB::ITimeTransformData,
                           public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(MultiTimeTransform, ZB::ITimeTransform, ZB::ITimeTransformData, Ulvo::IWeakReferenceCapable)
public:
    void AddTimeTransform(const ZB::ITimeTransformRef& inTimeTransform);

    TickTime TransformTime(const TickTime& inTime, bool inFirstOnly) const override;
    TickTime InverseTransformTime(const TickTime& inTime, bool inFirstOnly) const override;

    /// The greatest of zero and the members' lower bounds.
    TickTime GetLowerTimeBound(const TickTime& inTime) const override;

    /// The least of kTime_Max and the members' upper bounds.
    TickTime GetUpperTimeBound(const TickTime& inTime) const override;

    /// The product of the members' speeds, each taken at the time that reaches it.
    double GetSpeed(const TickTime& inTime) const override;

    /// ZB::ITimeTransformData describes the first linear member; without one, a transform that changes nothing.
    TickTime GetOrigin() const override;
    double GetSpeed() const override;
    TickTime GetLowerLimit() const override;
    TickTime GetUpperLimit() const override;

private:
    ZB::ITimeTransformDataRef FindLinearMember() const;

    std::vector<ZB::ITimeTransformRef> mTimeTransforms;
};

}
