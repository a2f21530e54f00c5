#pragma once
#include <CV/Component/IComponentParam.h>
#include <CV/Core/Types.h>
#include <Component/Param/KeyframeStorage.h>
#include <UlvoFoundation/Object.h>
#include <UlvoFoundation/SharedObject.h>
#include <mutex>
#include <utility>

namespace CV {

/// The read side of every parameter, and its hold on the storage. Each operation takes the storage that is there and
/// works on it without a lock, so readers wait for nobody and the host's code may be called while a value is computed.
template <class T> class ComponentParamImpl : public IComponentParam {
public:
    using K = ParamKeyframe<T>;
    using Storage = KeyframeStorage<T>;
    using StoragePtr = ObjectPtr<const Storage>;
    using Interfaces = Ulvo::InterfaceList<ComponentParamImpl, IComponentParam>;

    /// The storage as it is now. It stays like that for as long as it is held.
    StoragePtr Read() const { return mKeyframeStorage.Share(); }

    ImmutableString GetImmutableName() const { return Read()->mName; }
    UTF16String GetName() const override;
    void SetName(const ImmutableString& inName) override;
    ZB::ParamType GetType() const final { return K::kType; }
    bool IsTimeVarying() const final;
    bool IsLocked() const final;
    bool IsInverted() const override { return false; }
    bool IsArbitraryDataType() const final { return K::kType == ZB::kParamType_ArbData; }
    bool IsEmpty() const override;
    bool KeyframeExists(const TickTime& inTime) const final;
    bool FindNearestKeyframe(const TickTime& inTime, const TickTime& inMaxDistance, TickTime& outTime) const final;
    void FindPreviousKeyframe(TickTime& ioTime) const final;
    void FindNextKeyframe(TickTime& ioTime) const final;
    void GetKeyframeList(const TickTime& inStart, const TickTime& inEnd, std::vector<TickTime>& outTimes) const final;
    void GetKeyframeList(const TickTime& inStart, const TickTime& inEnd, ZB::KeyframeRangeBase& outList) const final;
    ZB::KeyframePtr GetKeyframe(const TickTime& inTime) const final;
    void GetKeyframe(const TickTime& inTime, ZB::KeyframeBase& outKeyframe) const final;
    ZB::KeyframePtr GetStartValue() const final;
    void GetValue(const TickTime& inTime, ZB::KeyframeCacheBase* ioCache, ZB::KeyframeBase* outKeyframe) const override;
    double GetVelocity(const TickTime& inTime) const final;
    SInt32 GetParameterControlType() const final;
    SInt32 GetParameterGroupControlType() const final;
    bool SupportsInterpolationMode(UInt32 inMode) const override;
    void SetVolatile(bool inVolatile) override;
    std::string AsUTF8String() const override;
    void SetOfflineBinaryKeyframeInfo(const BinaryKeyframeInfo& inInfo) override;

protected:
    explicit ComponentParamImpl(StoragePtr inStorage = std::make_shared<const Storage>());

    /// Has inEdit change a copy of the storage, which then takes its place. When inEdit throws, nothing has changed.
    /// It may run under a lock that other parameters share: it must call no host, and send no message.
    template <class F> void Write(F inEdit, const char* inLockName = std::source_location::current().function_name())
    {
        inEdit(*mKeyframeStorage.Write(inLockName));
    }

    /// Puts a storage in the place of inExpected. False: that one is no longer there, and nothing changes.
    bool Replace(const StoragePtr& inExpected, const StoragePtr& inStorage,
                 const char* inLockName = std::source_location::current().function_name()) const
    {
        return mKeyframeStorage.Replace(inExpected, inStorage, inLockName);
    }

    /// The storage, with the paths measured that begin in a span. The parameter keeps it for the next reader.
    StoragePtr ReadMeasured(const TickTime& inStart = -kLastTick, const TickTime& inEnd = kLastTick) const;

    /// A snapshot, and the storage that it shows. Renderers ask for it on threads of their own, so it is kept under the
    /// storage's lock.
    struct KeptSnapshot {
        IComponentParamRef mParam;
        StoragePtr mStorage;
    };

    /// Answers the kept snapshot for as long as the storage is the one that it shows. Otherwise inMake makes a new one.
    template <class F> IComponentParamRef GetSnapshotOfStorage(KeptSnapshot& ioKept, F inMake) const
    {
        const StoragePtr storage = ReadMeasured(); // or each snapshot would measure the paths for itself
        const auto isKept = [&] { return ioKept.mStorage == storage; };
        {
            const auto lock = LockSnapshot();
            if (isKept()) return ioKept.mParam;
        }
        KeptSnapshot made{inMake(storage), storage};
        const auto lock = LockSnapshot();
        if (!isKept()) std::swap(ioKept, made); // the former one ends after the lock
        return ioKept.mParam;
    }

    /// Checks the contracts of GetValue.
    void RequireKeyframe(const ZB::KeyframeBase* outKeyframe) const;
    static ZB::KeyframeCache<K>* GetTypedCache(ZB::KeyframeCacheBase* inCache);

    /// Computes the value at a time. Between keyframes it fills the first three slots of ioCache, which may be null.
    void Evaluate(const Storage& inStorage, const TickTime& inTime, ZB::KeyframeCache<K>* ioCache,
                  K& outKeyframe) const;

    /// Gives the value at a time while the keyframes don't.
    virtual void MakeConstantKeyframe(K& outKeyframe, const TickTime& inTime, const T& inStartValue) const;

    /// Turns a copy of the first keyframe into the left neighbour of the times before it.
    virtual void MakeLeadingKeyframe(K& ioKeyframe, const T& inStartValue) const { ioKeyframe.mPosition = kTime_Min; }

    /// Turns a copy of the last keyframe into the right neighbour of the times after it.
    virtual void MakeTrailingKeyframe(K& ioKeyframe) const { ioKeyframe.mPosition = kTime_Max; }

    /// Computes the middle one of three keyframes.
    virtual void InterpolateValue(const Storage& inStorage, K* ioKeyframes) const;

    virtual double InterpolateVelocity(const Storage& inStorage, const TickTime& inTime) const;

    /// The text of AsUTF8String, with a separator after each of its three parts.
    std::string GetText(char inSeparator, bool inIsTrimmed) const;

    /// Makes this parameter share the storage that another one has now.
    void ShareStorage(const ComponentParamImpl& inSource);

private:
    std::unique_lock<Ulvo::CriticalSection> LockSnapshot() const
    {
        return std::unique_lock(*mKeyframeStorage.GetCriticalSection());
    }

    mutable Ulvo::SharedObject<Storage> mKeyframeStorage; // reading a point may measure its paths
};

template <class T> using VideoComponentParamImpl = ComponentParamImpl<T>;

/// A snapshot: one small object that shares a storage, and answers IComponentParam alone.
template <class T> class ThinVideoComponentParam final : public ComponentParamImpl<T> {
    ULVO_OBJECT(ThinVideoComponentParam, ComponentParamImpl<T>)
public:
    explicit ThinVideoComponentParam(ObjectPtr<const KeyframeStorage<T>> inStorage)
        : ComponentParamImpl<T>(std::move(inStorage))
    {
    }
    IComponentParamRef Clone() const override { return Ulvo::MakeObject<ThinVideoComponentParam>(this->Read()); }
    IComponentParamRef GetSnapshot() override { return Clone(); }
};

template <class T> IComponentParamRef MakeThinParam(const ObjectPtr<const KeyframeStorage<T>>& inStorage)
{
    return Ulvo::MakeObject<ThinVideoComponentParam<T>>(inStorage);
}

#define CV_DECLARE(T) extern template class ComponentParamImpl<T>;
CV_FOR_EACH_PARAM_TYPE(CV_DECLARE)
#undef CV_DECLARE

}
