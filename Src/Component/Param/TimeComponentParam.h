#pragma once
#include <CV/Core/ClassIDs.h>
#include <Component/Param/KeyframedParam.h>

namespace CV {

/// The speed curve of a clip. Its values are seconds of the content, so its slope is the speed of play. Where it has no
/// keyframes, time runs by itself. Between two straight stretches a keyframe of mode kfInterpolation_RampStart has the
/// speed change gradually.
class TimeComponentParam final : public KeyframedParam<double>,
                                 public ITimeComponentParam,
                                 public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(TimeComponentParam, KeyframedParam<double>, ZB::IControl, ITimeComponentParam,
                     Ulvo::IWeakReferenceCapable, TimeComponentParam)
public:
    static constexpr Guid kInterfaceID{"5B0E7C52-9A41-4D3E-8F67-2C1D94B7E3A8"};
    static constexpr StoredClass kStored{"TimeComponentParam", kTimeComponentParamClassID, 8};

    TimeComponentParam() : KeyframedParam("TimeComponentParam") {}
    using KeyframedParam::CopyInit;

    /// The upkeep of a clip's speed curve. It is no edit, so no lock stops it, and nothing is sent.
    template <class F> void Maintain(const F& inChange) { Write(inChange); }

    IComponentParamRef Clone() const override { return MakeCopy(*this); }
    IComponentParamRef GetSnapshot() override { return this; }
    void SetVolatile(bool) override {}
    bool SupportsInterpolationMode(UInt32 inMode) const override;
    std::string AsUTF8String() const override { return GetText('\n', /*inIsTrimmed=*/false); }

    TickTime CalculateDuration(const ZB::KeyframeVectorBase& inKeyframes, const TickTime& inDistance) const override;
    TickTime CalculateCurrentDuration(const TickTime& inDistance) const override;
    void CalculateNewClipRange(const ZB::KeyframeVectorBase& inKeyframes, const TickTime& inStart, TickTime& ioEnd,
                               TickTime& ioInPoint, TickTime& outDifference) const override;

    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    void MakeConstantKeyframe(K& outKeyframe, const TickTime& inTime, const double& inStartValue) const override;
    void MakeLeadingKeyframe(K& ioKeyframe, const double& inStartValue) const override;
    void MakeTrailingKeyframe(K& ioKeyframe) const override;
    void InterpolateValue(const Storage& inStorage, K* ioKeyframes) const override;
    double InterpolateVelocity(const Storage& inStorage, const TickTime& inTime) const override;

    const std::vector<K>& GetKeyframesOf(const ZB::KeyframeVectorBase& inKeyframes) const;
};

}
