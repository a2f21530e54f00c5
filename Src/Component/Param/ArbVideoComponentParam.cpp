#include <CV/Component/IVideoFilterArbData.h>
#include <CV/Core/ClassIDs.h>
#include <Component/Param/CreateComponentParam.h>
#include <Component/Param/KeyframeInterpolator.h>
#include <Component/Param/KeyframedParam.h>
#include <Core/CreatableClass.h>
#include <mutex>

namespace CV {

/// A parameter of a video effect whose values are bytes that only the effect understands, and blends.
class ArbVideoComponentParam final : public KeyframedParam<BinaryData> {
    ULVO_OBJECT(ArbVideoComponentParam, KeyframedParam<BinaryData>)
public:
    static constexpr StoredClass kStored{"ArbVideoComponentParam", kArbVideoComponentParamClassID, 2};

    ArbVideoComponentParam() : KeyframedParam("ArbVideoComponentParam") {}

    void CopyInit(const ArbVideoComponentParam& inSource)
    {
        KeyframedParam::CopyInit(inSource);
        mHandler = inSource.GetHandler();
    }

    IComponentParamRef Clone() const override { return MakeCopy(*this); }
    IComponentParamRef GetSnapshot() override
    {
        return GetSnapshotOfStorage(mSnapshot, [this](const StoragePtr&) { return Clone(); });
    }

    void SetArbitraryData(const IVideoFilterArbDataRef& inArbitraryData) override
    {
        IVideoFilterArbDataRef handler = inArbitraryData; // the old one is released when the lock is free again
        {
            const std::lock_guard lock(mHandlerLock);
            mHandler.Swap(handler);
        }
        Write([](Storage&) {}); // a new storage, since the snapshot of this one blends by the old handler
    }

    void SetOfflineBinaryKeyframeInfo(const BinaryKeyframeInfo& inInfo) override
    {
        SetStartValue(K(inInfo.mStartPosition, inInfo.mStartData));
        for (const auto& [time, data] : inInfo.mKeyframes) AddKeyframe(K(time, data), /*inNotify=*/true);
    }

    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override { SerializeFields(ioPart, /*inOldestVersion=*/1, {}); }

private:
    IVideoFilterArbDataRef GetHandler() const
    {
        const std::lock_guard lock(mHandlerLock);
        return mHandler;
    }

    void InterpolateValue(const Storage&, K* ioKeyframes) const override
    {
        const K &left = ioKeyframes[0], &right = ioKeyframes[2];
        K& target = ioKeyframes[1];
        // Only the effect knows what lies between two values. While it is not installed, each holds until the next.
        const IVideoFilterArbDataRef handler = GetHandler();
        if (!handler || left.mPosition == right.mPosition) {
            target.mValue = left.mValue;
            return;
        }
        const double fraction = GetTimeFraction(target.mPosition, left, right);
        handler->Interpolate(left.mValue, right.mValue, fraction, target.mValue);
    }

    KeptSnapshot mSnapshot;
    mutable std::mutex mHandlerLock; // an effect may be made, and hand over its handler, on a renderer's thread
    IVideoFilterArbDataRef mHandler;
};

CV_CREATABLE_CLASS(ArbVideoComponentParam)

IComponentParamRef CreateArbVideoComponentParam() { return Ulvo::MakeObject<ArbVideoComponentParam>(); }

}
