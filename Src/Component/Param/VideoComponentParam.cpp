/*
 * Supplies the keyframed parameter for plain value types, and the factory that picks a parameter
 * class from a type number. The factory turns the number into a C++ type T: points and binary data
 * go to classes of their own, and the other types get VideoComponentParam of T. Each instance of
 * the template is stored under its own class ID, so a new value type also needs its line in the
 * list of CV_VIDEO_PARAM.
 */
#include <CV/Core/ClassIDs.h>
#include <Component/Param/CreateComponentParam.h>
#include <Component/Param/KeyframedParam.h>
#include <Core/CreatableClass.h>

namespace CV {

/// A parameter of a video effect whose values are numbers, colours, switches or strings.
template <class T> class VideoComponentParam final : public KeyframedParam<T> {
    ULVO_OBJECT(VideoComponentParam, KeyframedParam<T>, ZB::IControl)
public:
    static const Guid kClassID;

    VideoComponentParam() : KeyframedParam<T>("VideoComponentParam") {}

    void CopyInit(const VideoComponentParam& inSource)
    {
        KeyframedParam<T>::CopyInit(inSource);
        // An atomic can't be copied, so its value is loaded. The kept snapshot is not taken over;
        // the copy starts with its own.
        mIsVolatile = inSource.mIsVolatile.load();
    }

    IComponentParamRef Clone() const override { return MakeCopy(*this); }

    IComponentParamRef GetSnapshot() override
    {
        // A volatile parameter hands out itself, so whoever holds the result sees later changes of
        // the value.
        if (mIsVolatile) return this;
        return this->GetSnapshotOfStorage(mSnapshot, MakeThinParam<T>);
    }

    void SetVolatile(bool inVolatile) override { mIsVolatile = inVolatile; }

    void SetArbitraryData(const IVideoFilterArbDataRef&) override
    {
        QELCORE_ASSERT(false, "SetArbitraryData: this kind of parameter holds no data.");
    }

    // The value counts tracks from 1.
    void CollectIndexReferences(std::set<SInt32>& ioIndices) const override
    {
        constexpr UInt32 kNoTrack = 0xFFFFFFFF;
        if (this->GetParameterControlType() != kParamControlType_TrackPicker) return;
        ZB::Keyframe<UInt32> track;
        this->GetValue(kTime_Zero, nullptr, &track);
        // The value 3 goes in as index 2. The value for no track must be sorted out before the
        // subtraction, or it would go in as -2.
        if (track.mValue != kNoTrack) ioIndices.insert(static_cast<SInt32>(track.mValue - 1));
    }

    const StoredClass& GetStoredClass() const override
    {
        static const StoredClass sStored{"VideoComponentParam", kClassID, 8};
        return sStored;
    }

    void Serialize(StoredPart& ioPart) override
    {
        this->SerializeFields(ioPart, /*inOldestVersion=*/3, {.mFullFormSince = 7});
    }

private:
    typename KeyframedParam<T>::KeptSnapshot mSnapshot;
    std::atomic<bool> mIsVolatile = false;
};

#define CV_VIDEO_PARAM(T, ClassID)                                                                                     \
    template <> const Guid VideoComponentParam<T>::kClassID = ClassID;                                                 \
    CV_CREATABLE_CLASS(VideoComponentParam<T>)

CV_VIDEO_PARAM(SInt32, kVideoComponentParamClassID_SInt32)
CV_VIDEO_PARAM(UInt32, kVideoComponentParamClassID_UInt32)
CV_VIDEO_PARAM(SInt64, kVideoComponentParamClassID_SInt64)
CV_VIDEO_PARAM(UInt64, kVideoComponentParamClassID_UInt64)
CV_VIDEO_PARAM(float, kVideoComponentParamClassID_Float)
CV_VIDEO_PARAM(double, kVideoComponentParamClassID_Double)
CV_VIDEO_PARAM(bool, kVideoComponentParamClassID_Bool)
CV_VIDEO_PARAM(UTF16String, kVideoComponentParamClassID_String)

IComponentParamRef CreateVideoComponentParam(SInt32 inType)
{
    // The last branch must not be compiled for points and binary data, which have no kClassID
    // here; the constexpr conditions leave it out for them.
    return SwitchOnParamTypeClass::SwitchOnType(inType, []<class T>() -> IComponentParamRef {
        if constexpr (kIsPoint<T>) return CreatePointComponentParam();
        else if constexpr (std::is_same_v<T, BinaryData>) return CreateArbVideoComponentParam();
        else return Ulvo::MakeObject<VideoComponentParam<T>>();
    });
}

}
