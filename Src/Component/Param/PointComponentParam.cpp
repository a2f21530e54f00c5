/*
 * Gives video effects a keyframed point value on top of KeyframedParam<PointValue>, which handles
 * edits. Added here are cloning, a kept snapshot, the stored form and the filling of velocity
 * caches, which goes through ReadMeasured.
 */
#include <CV/Core/ClassIDs.h>
#include <Component/Param/CreateComponentParam.h>
#include <Component/Param/KeyframedParam.h>
#include <Core/CreatableClass.h>

namespace CV {

/// A parameter of a video effect whose value is a point, which moves along straight or curved paths.
class PointComponentParam final : public KeyframedParam<PointValue>, public IPointComponentParamPrivate {
    ULVO_OBJECT(PointComponentParam, KeyframedParam<PointValue>, IPointComponentParamPrivate)
public:
    static constexpr StoredClass kStored{"PointComponentParam", kPointComponentParamClassID, 3};

    PointComponentParam() : KeyframedParam("PointComponentParam") {}
    using KeyframedParam::CopyInit;

    IComponentParamRef Clone() const override { return MakeCopy(*this); }

    IComponentParamRef GetSnapshot() override { return GetSnapshotOfStorage(mSnapshot, MakeThinParam<PointValue>); }

    bool SupportsInterpolationMode(UInt32) const override { return true; }
    void SetParameterGroupControlType(SInt32) override {}

    void InitializeVelocityCache(const TickTime& inTime) override
    {
        // Holding the storage keeps the keyframe that left points into alive until the call ends,
        // even if the parameter takes another storage meanwhile.
        const StoragePtr storage = Read();
        // The keyframe at or before inTime: with keyframes at 1 and 3, a time of 3 finds the
        // second. Null before the first one.
        const K* const left = storage->mKeyframes.GetBefore(storage->mKeyframes.upper_bound(inTime));
        if (left && !left->mVelocityCache.IsInitialized()) ReadMeasured(left->mPosition, left->mPosition);
    }

    void InitializeVelocityCache() override { ReadMeasured(); }

    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override
    {
        SerializeFields(ioPart, /*inOldestVersion=*/3, {.mIsTrimmed = false});
    }

private:
    KeptSnapshot mSnapshot;
};

CV_CREATABLE_CLASS(PointComponentParam)

IComponentParamRef CreatePointComponentParam() { return Ulvo::MakeObject<PointComponentParam>(); }

}
