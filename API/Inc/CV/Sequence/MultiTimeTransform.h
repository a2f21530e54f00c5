#pragma once
#include <CV/Core/Types.h>
#include <UlvoFoundation/Object.h>
#include <UlvoFoundation/Unknown.h>
#include <Zephyrbase/TimeTransform.h>
#include <vector>

namespace ZB {
class ITimeTransformData;
using ITimeTransformDataRef = Ulvo::InterfaceRef<ITimeTransformData>;
}
namespace Ulvo {
class IWeakReferenceCapable;
using IWeakReferenceCapableRef = InterfaceRef<IWeakReferenceCapable>;
}
namespace CV {
// Members one after the other. Built, then only read: any thread
class MultiTimeTransform : public ZB::ITimeTransform,
                           public ZB::ITimeTransformData,
                           public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(MultiTimeTransform, ZB::ITimeTransform, ZB::ITimeTransformData, Ulvo::IWeakReferenceCapable)
public:
    void AddTimeTransform(const ZB::ITimeTransformRef& inTimeTransform);
    TickTime TransformTime(const TickTime& inTime, bool inFirstOnly) const override;
    TickTime GetLowerTimeBound(const TickTime& inTime) const override; // the greatest of zero and the members' answers
    TickTime GetUpperTimeBound(const TickTime& inTime) const override; // the least of kTime_Max and theirs
    TickTime InverseTransformTime(const TickTime& inTime, bool inFirstOnly) const override;
    double GetSpeed(const TickTime& inTime) const override; // the product, each at the time that reaches it
    TickTime GetOrigin() const override; // these four: of the first member that answers ITimeTransformData
    double GetSpeed() const override;
    TickTime GetLowerLimit() const override;
    TickTime GetUpperLimit() const override;

private:
    std::vector<ZB::ITimeTransformRef> mTimeTransforms;
};
}
