#pragma once
#include <CV/Core/Types.h>
#include <Zephyrbase/BinaryData.h>

namespace CV {
class IVideoFilterArbData : public UlvoUnknown { // knows what an effect's bytes mean; hosts implement it.
public:
    static constexpr Guid kInterfaceID{"B6F1B66A-6475-4E8D-A702-0787955BD4F7"};
    virtual Result Compare(const ZB::BinaryData& inLeft, const ZB::BinaryData& inRight,
                           SInt32& outOrder) = 0; // nobody calls it
    virtual Result Interpolate(const ZB::BinaryData& inLeft, const ZB::BinaryData& inRight, double inFraction,
                               ZB::BinaryData& outData) = 0; // on any thread
};
}
