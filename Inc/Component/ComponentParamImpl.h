/*
 * Answers what a parameter's value is at a given time, from keyframes that several objects may
 * share. A read takes one view of the storage through Read and works on that view, so an edit made
 * meanwhile cannot mix two states. Evaluate works on such a view, and the virtual hooks let a kind
 * of parameter change the result without keyframes, outside them or between them. The snapshot
 * class at the end adds only a way to share the storage.
 */
#pragma once
#include <CV/Component/IComponentParam.h>
#include <CV/Core/Types.h>
#include <Component/KeyframeInterpolator.h>
#include <Component/KeyframeStorage.h>
#include <UlvoFoundation/Object.h>
#include <UlvoFoundation/SharedObject.h>
#include <Zephyrbase/Keyframe.h>
#include <qelcore/Debug.h>

namespace CV {
template <class T> class ComponentParamImpl : public IComponentParam { // the read side of every parameter
public:
    using K = ParamKeyframe<T>;
    using Storage = KeyframeStorage<T>;
    using Interfaces = Ulvo::InterfaceList<ComponentParamImpl, IComponentParam>;
    // Returned by value, because the view that Read gives ends with this statement and a reference
    // into it could dangle.
    ImmutableString GetImmutableName() const { return Read()->mName; }
    bool IsTimeVarying() const override { return Read()->mIsTimeVarying; }
    void GetValue(const TickTime& inTime, ZB::KeyframeCacheBase* ioCache, ZB::KeyframeBase* outKeyframe) const override;
    UTF16String GetName() const override;
    void SetName(const ImmutableString& inName) override;
    ZB::ParamType GetType() const override;
    bool IsLocked() const override;
    bool IsInverted() const override;
    bool IsArbitraryDataType() const override;
    bool IsEmpty() const override;
    bool KeyframeExists(const TickTime& inTime) const override;
    bool FindNearestKeyframe(const TickTime& inTime, const TickTime& inMaxDistance, TickTime& outTime) const override;
    void FindPreviousKeyframe(TickTime& ioTime) const override;
    void FindNextKeyframe(TickTime& ioTime) const override;
    void GetKeyframeList(const TickTime& inStart, const TickTime& inEnd,
                         std::vector<TickTime>& outTimes) const override;
    void GetKeyframeList(const TickTime& inStart, const TickTime& inEnd, ZB::KeyframeRangeBase& outList) const override;
    ZB::KeyframePtr GetKeyframe(const TickTime& inTime) const override;
    void GetKeyframe(const TickTime& inTime, ZB::KeyframeBase& outKeyframe) const override;
    ZB::KeyframePtr GetStartValue() const override;
    double GetVelocity(const TickTime& inTime) const override;
    SInt32 GetParameterControlType() const override;
    SInt32 GetParameterGroupControlType() const override;
    bool SupportsInterpolationMode(UInt32 inMode) const override;
    std::string AsUTF8String() const override;
    void SetOfflineBinaryKeyframeInfo(const BinaryKeyframeInfo& inInfo) override;

protected:
    // Two calls may see two different states. A method that needs facts that match, such as the
    // time-varying flag and the keyframes, must keep one result and use it throughout.
    auto Read() const
    {
        return mKeyframeStorage.Read("SharedObject/VideoComponentParamImpl");
    } // as it is now, and stays
    // Gets the storage from its caller instead of calling Read, so the value fits whatever else
    // the caller takes from the same view.
    void Evaluate(const Storage& inStorage, const TickTime& inTime, ZB::KeyframeCache<K>* ioCache,
                  K& outKeyframe) const;
    // What a kind may do otherwise while it evaluates: without keyframes; before the first one, whose copy this gets; after the last one
    virtual void MakeConstantKeyframe(K& outKeyframe, const TickTime& inTime, const T& inStartValue) const;
    // Only the position changes. With a first keyframe of value 3 at time 10, the copy has value 3
    // at -kTime_Max, so time 4 lies between two keyframes of equal value.
    virtual void MakeLeadingKeyframe(K& ioKeyframe, const T& /* inStartValue */) const
    {
        ioKeyframe.mPosition = -kTime_Max;
    }
    // The mirror image: after a last keyframe at 50, time 80 lies between 50 and kTime_Max.
    virtual void MakeTrailingKeyframe(K& ioKeyframe) const { ioKeyframe.mPosition = kTime_Max; }
    virtual void InterpolateValue(K* ioKeyframes, UInt32 inVectorSize) const
    {
        KeyframeInterpolator<T>::InterpolateValue(ioKeyframes, inVectorSize);
    }
    Ulvo::SharedObject<Storage> mKeyframeStorage;
};
// A second name for the same type, so overloads and specializations cannot tell the two apart.
template <class T> using VideoComponentParamImpl = ComponentParamImpl<T>;

template <class T>
class ThinVideoComponentParam final
    : public ComponentParamImpl<T> { // a snapshot: one small object that shares the keyframes
    ULVO_OBJECT(ThinVideoComponentParam, ComponentParamImpl<T>)
public:
    explicit ThinVideoComponentParam(const Ulvo::SharedObject<KeyframeStorage<T>>& inStorage)
    {
        // The base depends on T, so without this-> the compiler would not look for the member
        // there. It is assigned in the body because an initializer list cannot name a base's
        // member.
        this->mKeyframeStorage = inStorage;
    }
    IComponentParamRef Clone() const override
    {
        return Ulvo::MakeObject<ThinVideoComponentParam>(this->mKeyframeStorage);
    }
    IComponentParamRef GetSnapshot() override { return Clone(); }
    // A snapshot has no such state to switch: the call trips the assertion and changes nothing.
    void SetVolatile(bool) override { QELCORE_ASSERT(false); }
};
}
