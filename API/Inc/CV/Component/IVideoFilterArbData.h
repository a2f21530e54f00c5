#pragma once
#include <CV/Core/Types.h>
#include <Zephyrbase/BinaryData.h>

namespace CV {

/// Knows what the bytes of an effect's data parameter mean. A host's video filter implements it.
class IVideoFilterArbData : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"B6F1B66A-6475-4E8D-A702-0787955BD4F7"};

    /// Orders two values: below, at or above 0. It is for the host's own use; the library compares bytes.
    virtual Result Compare(const ZB::BinaryData& inLeft, const ZB::BinaryData& inRight, SInt32& outOrder) = 0;

    /// Blends two values; inFraction is 0 at inLeft and 1 at inRight. It is called on the thread that reads the
    /// parameter, with no lock held, so it may read other parameters. outData is used whatever the result.
    virtual Result Interpolate(const ZB::BinaryData& inLeft, const ZB::BinaryData& inRight, double inFraction,
                               ZB::BinaryData& outData) = 0;
};

}
