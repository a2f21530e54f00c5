/*
 * Stands in for the effects side of a host: a video and an audio effect kept in memory, a factory
 * for the intrinsic effects of a clip, and a load support that finds installed effects by match
 * name. The Create functions wrap a filter in a component, and the factory builds on them.
 * TestEffectLoadSupport can install filters with the names and parameters that the factory uses,
 * so intrinsic components that were saved find their filters when they are loaded. Both filters
 * count many of their calls through Call, which lets a test make an effect break at a chosen
 * point.
 */
#pragma once
#include <CV/Component/ComponentFactory.h>
#include <CV/Component/IComponentChain.h>
#include <CV/Component/IComponentParam.h>
#include <CV/Component/IVideoFilterArbData.h>
#include <CV/Project/IPluginDependencyRegistry.h>
#include <CV/Sequence/ITrackItem.h>
#include <Component/ComponentChain.h>
#include <Component/Param/IComponentParamPrivate.h>
#include <Project/TestLoadSupport.h>
#include <Sonarium/Sonarium.h>
#include <Zephyrbase/Control.h>
#include <atomic>
#include <map>
#include <stdexcept>
#include <string>
#include <variant>
#include <vector>

// What a host brings for effects, for the tests of all areas. Members are public, to be set and looked at.

/// A video effect that is a table of parameters.
class TestVideoFilter : public CV::IVideoFilter, public CV::IVideoFilterArbData, public CV::IPluginDependency {
    ULVO_OBJECT(TestVideoFilter, CV::IVideoFilter, CV::IVideoFilterArbData, CV::IPluginDependency)
public:
    using Point = Ulvo::ParamPoint<double>;
    // One row of the table. The type that mDefault holds is the type of the parameter, so the
    // literal matters: 10.0f makes a float, 18 a whole number, false a bool. Fields that are left
    // out of the braces keep the values below.
    struct Param {
        std::string mName;
        std::variant<CV::SInt32, CV::UInt32, float, bool, Point, ZB::BinaryData> mDefault;
        CV::SInt32 mID = CV::kInvalidParameterID;
        CV::SInt32 mControlType = 1;
        float mLowerBound = -1000; // of a float; other types have their whole range
        float mUpperBound = 1000;
    };
    using Params = std::vector<Param>;

    explicit TestVideoFilter(std::string_view inMatchName, Params inParams = {})
        : mMatchName(CV::ImmutableString::CreateDynamic(inMatchName)), mParams(std::move(inParams))
    {
    }

    CV::ImmutableString GetMatchName() const override { return mMatchName; }
    CV::UTF16String GetDisplayName() const override { return u"The " + Ulvo::MakeString(mMatchName); }
    CV::SInt32 GetVideoFilterType() const override
    {
        // Only the prefix counts: "OJ.KVRN Motion" is of type OJ, while "UW.Blur" and a name with
        // no prefix are UW.
        return std::string_view(mMatchName).starts_with("OJ.") ? CV::kVideoFilterType_OJ : CV::kVideoFilterType_UW;
    }
    bool GetFilterFlag() const override { return Call(), mFilterFlag; }
    CV::UInt32 GetNumParameters() const override { return Call(), static_cast<CV::UInt32>(mParams.size()); }
    CV::SInt32 GetParameterType(CV::UInt32 inIndex) const override
    {
        // The visitor needs only the type of the default, not its value.
        return std::visit([]<class T>(const T&) { return ZB::ParamTypeOf<T>::value; }, Get(inIndex).mDefault);
    }
    void GetParameterRange(CV::UInt32 inIndex, ZB::ParamValueBase& outLower,
                           ZB::ParamValueBase& outUpper) const override
    {
        const Param& param = Get(inIndex);
        // A float gets the bounds of its row. Whole numbers get the limits of their type, and so
        // does bool, which counts as integral: false to true. Points and binary data have no
        // range, and the out values stay as the caller made them.
        const auto setRange = [&]<class T>(const T&) {
            if constexpr (std::is_same_v<T, float>) {
                Set(outLower, param.mLowerBound);
                Set(outUpper, param.mUpperBound);
            } else if constexpr (std::is_integral_v<T>) {
                Set(outLower, std::numeric_limits<T>::min());
                Set(outUpper, std::numeric_limits<T>::max());
            }
        };
        std::visit(setRange, param.mDefault);
    }
    void GetParameterDefaultValue(CV::UInt32 inIndex, ZB::ParamValueBase& outValue) const override
    {
        std::visit([&](const auto& inValue) { Set(outValue, inValue); }, Get(inIndex).mDefault);
    }
    CV::UTF16String GetParameterName(CV::UInt32 inIndex) const override { return Ulvo::MakeString(Get(inIndex).mName); }
    CV::SInt32 GetParameterControlType(CV::UInt32 inIndex) const override { return Get(inIndex).mControlType; }
    CV::SInt32 GetParameterID(CV::UInt32 inIndex) const override { return Get(inIndex).mID; }

    // Stores before it counts the call, so the parameters are kept even when Call throws.
    void SetComponentParams(const CV::ComponentParams& inParams) override { mComponentParams = inParams, Call(); }
    CV::IVideoFilterArbDataRef GetParameterArbData(CV::UInt32) override { return Call(), this; }
    // The copy takes the countdown along, after this call was counted: with 3 calls left before,
    // the filter and its clone each go on with 2.
    CV::IVideoFilterRef Clone() const override { return Call(), Ulvo::MakeObject<TestVideoFilter>(*this); }
    void SetSequence(const CV::ISequenceRef& inSequence) override { Call(), mSequence = inSequence.Get(); }
    CV::IClipTrackItemRef GetClipTrackItem() const override { return Call(), CV::IClipTrackItemRef(mItem.Get()); }
    void SetClipTrackItem(const CV::IClipTrackItemRef& inItem) override { Call(), mItem = Ulvo::WeakReference(inItem); }
    ZB::BinaryData GetPrivateData() const override { return Call(), mPrivateData; }
    void SetPrivateData(const ZB::BinaryData& inData) override { Call(), mPrivateData = inData; }

    CV::Result Compare(const ZB::BinaryData& inLeft, const ZB::BinaryData& inRight, CV::SInt32& outOrder) override
    {
        // Tells equal from different and no more: 0 or 1, whichever side would be the greater.
        outOrder = inLeft != inRight;
        return CV::kResult_Success;
    }
    CV::Result Interpolate(const ZB::BinaryData& inLeft, const ZB::BinaryData& inRight, double inFraction,
                           ZB::BinaryData& outData) override
    {
        // There is no blend. The left value holds below one half, the right one from 0.5 on: 0.49
        // gives left, 0.5 gives right.
        outData = inFraction < 0.5 ? inLeft : inRight;
        return CV::kResult_Success;
    }
    void GetPluginDependencies(CV::PluginDependencyMap& outMap) override { Call(), outMap = mDependencies; }
    void SetPluginDependencies(const CV::PluginDependencyMap& inMap) override { Call(), mDependencies = inMap; }

    CV::ImmutableString mMatchName;
    Params mParams;
    bool mFilterFlag = false;
    CV::ComponentParams mComponentParams;
    // Holds no reference, so the sequence is not kept alive by the filter.
    const CV::ISequence* mSequence = nullptr;
    // Weak, so that the filter does not keep alive the item it was given.
    Ulvo::WeakReference mItem;
    ZB::BinaryData mPrivateData;
    CV::PluginDependencyMap mDependencies;
    mutable int mCallsLeft = -1; // then every call throws; -1: never

private:
    template <class T> static void Set(ZB::ParamValueBase& outValue, const T& inValue)
    {
        // The cast is not checked: the caller must pass a ParamValue of exactly the type that the
        // parameter has. GetParameterType tells which one that is.
        static_cast<ZB::ParamValue<T>&>(outValue).SetValue(inValue);
    }
    // Counts first, then looks up. An index past the end throws std::out_of_range.
    const Param& Get(CV::UInt32 inIndex) const { return Call(), mParams.at(inIndex); }
    // With mCallsLeft at 2, two calls pass and the third throws, as does each one after it,
    // because 0 is not counted down further. Setting -1 mends the filter. The counter is mutable
    // since const getters count too. The names, the filter type, Compare and Interpolate are not
    // counted and work on a broken filter.
    void Call() const
    {
        if (mCallsLeft == 0) throw std::runtime_error("The filter is broken.");
        if (mCallsLeft > 0) --mCallsLeft;
    }
};

/// An audio effect that is a list of values. Its preset n sets them all to n / 10.
class TestAudioFilter : public SN::IAudioFilter, public CV::IAudioProcessor {
    ULVO_OBJECT(TestAudioFilter, SN::IAudioFilter, CV::IAudioProcessor)
public:
    explicit TestAudioFilter(std::string_view inMatchName, std::vector<float> inValues = {}, CV::SInt32 inDelay = 0)
        : mMatchName(CV::ImmutableString::CreateDynamic(inMatchName)), mValues(std::move(inValues)), mDelay(inDelay)
    {
    }

    CV::UTF16String GetDisplayName() const override { return Ulvo::MakeString(mMatchName); }
    CV::ImmutableString GetMatchName() const override { return mMatchName; }
    bool GetFilterFlag() const override { return Call(), false; }
    CV::SInt32 GetPresetCount() const override { return 3; }
    CV::SInt64 SelectPreset(CV::SInt32 inPreset, bool) override
    {
        // Keeps the number of values and replaces each of them. The cast comes before the
        // division, or preset 1 would give 0 instead of 0.1.
        mValues.assign(mValues.size(), static_cast<float>(inPreset) / 10);
        return inPreset;
    }
    CV::UTF16String GetPresetName(CV::SInt32 inPreset) const override { return Numbered("Preset ", inPreset); }
    CV::UInt32 GetNumParameters() const override { return Call(), static_cast<CV::UInt32>(mValues.size()); }
    float GetParameterValue(CV::SInt32 inIndex) const override { return Call(), GetValue(inIndex).load(); }
    void SetParameterValue(CV::SInt32 inIndex, float inValue) override { Call(), GetValue(inIndex) = inValue; }
    CV::UTF16String GetParameterName(CV::SInt32 inIndex) const override { return Call(), Numbered("Value ", inIndex); }
    CV::UTF16String GetParameterUnits(CV::SInt32) const override { return {}; }
    void GetOpaqueData(ZB::BinaryData& outData) const override { Call(), outData = mOpaqueData; }
    void SetOpaqueData(const ZB::BinaryData& inData) override { Call(), mOpaqueData = inData; }
    CV::SInt32 GetDelay() const override { return Call(), mDelay; }
    SN::IAudioFilterRef Clone() const override { return Call(), Ulvo::MakeObject<TestAudioFilter>(*this); }
    void SetParameterControls(const std::vector<ZB::IControlRef>& inControls) override
    {
        // Stored before the call is counted, so the controls are kept even when Call throws.
        mControls = inControls, Call();
    }
    // A test may hold the filter longer than its component lives, and the controls must not stay
    // with it.
    void ComponentDestroyed() override { mControls.clear(); }
    bool NeedsOwnInstance() const override { return Call(), mNeedsOwnInstance; }

    CV::Result CreateRenderer(const SN::IAudioRenderContextRef&, SN::IAudioProcessorRef&) override
    {
        // Offers no node: the caller gets this result, and the processor it passed in is left
        // untouched.
        return SN::kNoProcessorNode;
    }
    // Made of the match name and the values in their order, so a change of the delay or the opaque
    // data does not show in it. The force flag is ignored because no hash is kept here. The whole
    // hash counts as one call, however many values there are.
    void AppendHash(CV::AudioHashAccumulator& ioHash, bool) override
    {
        const std::string_view name = mMatchName;
        Call(), ioHash.AddData(name.data(), name.size());
        for (std::size_t index = 0; index < mValues.size(); ++index) ioHash.AddValue(GetValue(index).load());
    }

    CV::ImmutableString mMatchName;
    std::vector<float> mValues;
    CV::SInt32 mDelay;
    bool mNeedsOwnInstance = false;
    ZB::BinaryData mOpaqueData;
    std::vector<ZB::IControlRef> mControls;
    mutable int mCallsLeft = -1; // then every call throws; -1: never

private:
    // The user moves it while a renderer asks.
    std::atomic_ref<float> GetValue(std::size_t inIndex) const
    {
        // The cast is there because atomic_ref wants an object that is not const, even for a load.
        // It refers to the element itself, so the vector must not change its size while one is in
        // use.
        return std::atomic_ref(const_cast<float&>(mValues.at(inIndex)));
    }
    static CV::UTF16String Numbered(const char* inText, int inNumber)
    {
        return Ulvo::MakeString(inText + std::to_string(inNumber));
    }
    // The same countdown as in TestVideoFilter. Names, units, presets, CreateRenderer and
    // ComponentDestroyed are not counted, so a broken filter can still be named and let go.
    void Call() const
    {
        if (mCallsLeft == 0) throw std::runtime_error("The filter is broken.");
        if (mCallsLeft > 0) --mCallsLeft;
    }
};

inline constexpr CV::FrameRate kTestSampleRate(48000);

/// CreateTestVideoEffect("UW.Blur", {{"Amount", 10.0f}, {"Repeat", false}})
inline CV::IComponentRef CreateTestVideoEffect(std::string_view inMatchName,
                                               TestVideoFilter::Params inParams = {{"Amount", 10.0f}})
{
    // Each call makes a filter of its own, so two effects with the same match name share no state.
    return CV::ComponentFactory::CreateVideoFilterComponent(Ulvo::MakeObject<TestVideoFilter>(inMatchName, inParams));
}

/// A stereo effect; a chain that it joins gives it its own channels.
inline CV::IComponentRef CreateTestAudioEffect(std::string_view inMatchName, std::vector<float> inValues = {0.5f},
                                               CV::SInt32 inDelay = 0)
{
    const auto filter = Ulvo::MakeObject<TestAudioFilter>(inMatchName, inValues, inDelay);
    return CV::ComponentFactory::CreateAudioFilterComponent(filter, ZB::kAudioChannelType_Stereo, kTestSampleRate);
}

/// Makes opacity, motion and volumes, and counts them. Mono has no channel volume. The first save asks for one of each
/// kind, to compare with.
class TestIntrinsicFactory : public CV::IIntrinsicVideoFilterFactory, public CV::IIntrinsicAudioFilterFactory {
    ULVO_OBJECT(TestIntrinsicFactory, CV::IIntrinsicVideoFilterFactory, CV::IIntrinsicAudioFilterFactory)
public:
    // Also used by TestEffectLoadSupport::InstallIntrinsic, so an opacity that is made and one
    // that is found on load have the same parameters in the same order. CreateOpacityComponent
    // relies on "Opacity" being at index 0.
    static TestVideoFilter::Params GetOpacityParams() { return {{"Opacity", 100.0f}, {"Blend Mode", 18}}; }
    static TestVideoFilter::Params GetMotionParams()
    {
        const TestVideoFilter::Point center{0.5, 0.5};
        // The order gives the indices by which tests reach a parameter: Position is 0, Scale 1,
        // Rotation 4, Anchor 5 and Crop 7.
        return {{"Position", center}, {"Scale", 100.0f},  {"Scale Width", 100.0f}, {"Uniform", true},
                {"Rotation", 0.0f},   {"Anchor", center}, {"Anti-flicker", 0.0f},  {"Crop", 0.0f}};
    }

    CV::IComponentRef CreateOpacityComponent() override
    {
        const CV::IComponentRef opacity = CreateTestVideoEffect("OJ.KVRN Opacity", GetOpacityParams());
        // Opacity varies in time from the start, unlike the parameters of motion; nobody is
        // notified.
        CV::IComponentParamPrivateRef(opacity->GetParam(0))->SetTimeVarying(true, /*inNotify=*/false);
        return Made(opacity);
    }
    CV::IComponentRef CreateMotionComponent() override
    {
        return Made(CreateTestVideoEffect("OJ.KVRN Motion", GetMotionParams()));
    }
    CV::IComponentRef CreateVolumeComponent(ZB::AudioChannelType, const CV::FrameRate&) override
    {
        // The channel type and the rate that were asked for play no part here.
        return Made(CreateTestAudioEffect("Internal Volume Stereo"));
    }
    CV::IComponentRef CreateChannelVolumeComponent(ZB::AudioChannelType inType, const CV::FrameRate&) override
    {
        // Returns before Made, so nothing is counted. AppendTo thus raises mMadeCount by 1 for a
        // mono chain and by 2 for a stereo one.
        if (inType == ZB::kAudioChannelType_Mono) return {};
        return Made(CreateTestAudioEffect("Internal Channel Volume Stereo", {0.5f, 0.5f}));
    }

    // Atomic, so that the count stays right if components are made on more than one thread.
    std::atomic<int> mMadeCount{0};

private:
    // The components of this factory pass through here, to be marked as intrinsic and counted.
    CV::IComponentRef Made(const CV::IComponentRef& inComponent)
    {
        inComponent->SetIntrinsic(true);
        ++mMadeCount;
        return inComponent;
    }
};

/// While it exists, the library has a TestIntrinsicFactory for video and for audio.
class TestIntrinsicFactories {
public:
    TestIntrinsicFactories() { Register(mFactory); }
    // A copy would take the registration away with its destructor while the first object is still
    // in use.
    TestIntrinsicFactories(const TestIntrinsicFactories&) = delete;
    // Registers nothing in place of the factory and does not bring back an earlier one, so let
    // only one of these exist at a time.
    ~TestIntrinsicFactories() { Register({}); }
    TestIntrinsicFactory* operator->() const { return mFactory.Get(); }

    /// Gives an empty chain what a host does when it places a clip. There is no undo.
    static void AppendTo(const CV::IComponentChainRef& inChain)
    {
        using namespace CV::ComponentFactory;
        const CV::ComponentChainRef chain(inChain);
        // A chain that is not one for audio is taken for a video chain.
        if (const CV::IAudioComponentChainRef audio(inChain); audio) {
            // Asks the library and not mFactory, since this method is static. A factory must be
            // registered when it is called.
            const CV::IIntrinsicAudioFilterFactoryRef factory = GetIntrinsicAudioFilterFactory();
            const ZB::AudioChannelType type = audio->GetChannelType();
            chain->AppendComponent(factory->CreateVolumeComponent(type, kTestSampleRate));
            // Empty for mono, which then has its volume alone.
            if (const CV::IComponentRef channels = factory->CreateChannelVolumeComponent(type, kTestSampleRate))
                chain->AppendComponent(channels);
        } else {
            const CV::IIntrinsicVideoFilterFactoryRef factory = GetIntrinsicVideoFilterFactory();
            // Opacity goes before motion; ComponentFixture::GetNames shows the result as "Opacity
            // Motion".
            chain->AppendComponent(factory->CreateOpacityComponent());
            chain->AppendComponent(factory->CreateMotionComponent());
        }
    }

private:
    static void Register(const CV::InterfaceRef<TestIntrinsicFactory>& inFactory)
    {
        // One object serves both kinds, so its count covers video and audio together.
        CV::ComponentFactory::RegisterIntrinsicVideoFilterFactory(inFactory);
        CV::ComponentFactory::RegisterIntrinsicAudioFilterFactory(inFactory);
    }
    CV::InterfaceRef<TestIntrinsicFactory> mFactory = Ulvo::MakeObject<TestIntrinsicFactory>();
};

/// Finds copies of the filters that are installed in it, and keeps the log of the load.
class TestEffectLoadSupport : public TestLoadSupport, public CV::IProjectLoadStatus {
    ULVO_DERIVED_OBJECT(TestEffectLoadSupport, TestLoadSupport, CV::IProjectLoadStatus)
public:
    using TestLoadSupport::TestLoadSupport;
    void InstallVideo(const std::string& inMatchName, TestVideoFilter::Params inParams = {{"Amount", 10.0f}})
    {
        // A name that is installed again replaces the earlier filter. What was found before is a
        // copy and does not change.
        mVideoFilters[inMatchName] = Ulvo::MakeObject<TestVideoFilter>(inMatchName, std::move(inParams));
    }
    void InstallAudio(const std::string& inMatchName, std::vector<float> inValues = {0.5f}, CV::SInt32 inDelay = 0)
    {
        mAudioFilters[inMatchName] = Ulvo::MakeObject<TestAudioFilter>(inMatchName, std::move(inValues), inDelay);
    }

    CV::IVideoFilterRef FindVideoFilter(const CV::ImmutableString& inMatchName) override
    {
        return FindCopy(mVideoFilters, inMatchName);
    }
    // Found by match name alone; the channel type and the rate are not looked at.
    SN::IAudioFilterRef FindAudioFilter(const CV::ImmutableString& inMatchName, ZB::AudioChannelType,
                                        const CV::FrameRate&) override
    {
        return FindCopy(mAudioFilters, inMatchName);
    }
    // The object is its own load status, so the entries of a load end up in mLog.
    CV::IProjectLoadStatusRef GetLoadStatus() override { return this; }
    void AddMissingItem(const CV::UlvoUnknownRef&) override {}
    void AddLogEntry(const CV::UTF16String&, const CV::ProjectLoadLogEntry& inEntry) override
    {
        // Keeps the result and the match name in the order of arrival, and drops the message text.
        mLog.emplace_back(inEntry.GetResult(), inEntry.GetPluginMatchName().c_str());
    }
    void SetPixelAspectRatiosCorrected() override {}

    // Names and parameters must agree with what TestIntrinsicFactory makes. The parameters for
    // video come from there, but the names and the audio values are written out in both places, so
    // change them together.
    void InstallIntrinsic()
    {
        InstallVideo("OJ.KVRN Opacity", TestIntrinsicFactory::GetOpacityParams());
        InstallVideo("OJ.KVRN Motion", TestIntrinsicFactory::GetMotionParams());
        InstallAudio("Internal Volume Stereo");
        InstallAudio("Internal Channel Volume Stereo", {0.5f, 0.5f});
    }

    using Log = std::vector<std::pair<CV::Result, std::string>>;
    // A test may change an installed filter here before a load, for instance set its mCallsLeft;
    // the copies that are found later take that over.
    std::map<std::string, CV::InterfaceRef<TestVideoFilter>> mVideoFilters;
    std::map<std::string, CV::InterfaceRef<TestAudioFilter>> mAudioFilters;
    Log mLog;

private:
    template <class Filter>
    static CV::InterfaceRef<Filter> FindCopy(const std::map<std::string, CV::InterfaceRef<Filter>>& inFilters,
                                             const CV::ImmutableString& inMatchName)
    {
        const auto found = inFilters.find(inMatchName.c_str());
        // A copy for each search, so that two loaded components do not share one filter. It has
        // the present state of the installed one. An unknown name gives an empty reference.
        return found == inFilters.end() ? CV::InterfaceRef<Filter>() : Ulvo::MakeObject<Filter>(*found->second.Get());
    }
};
