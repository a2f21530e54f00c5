/*
 * Defines panners as small classes around a constant PannerKind, which holds the stored form, the
 * two channel types, the renderer's type and the parameters. A macro writes that constant and a
 * constructor that hands it to the base class, which does the common work. Classes with something
 * of their own override a few virtual methods: the choice or creation of the renderer, and
 * SerializeFields, which combines the base's fields with their own or brings old documents up to
 * date. Whether the base's fields come before or after a class's own steps differs by class, and
 * later steps may depend on it.
 */
#include <CV/Core/ClassIDs.h>
#include <Component/Mixer/AudioPanProcessor.h>
#include <Component/Mixer/DirectAudioPanProcessor.h>
#include <Component/Mixer/PanControls.h>
#include <Core/CreatableClass.h>

// The fourteen classes of panners. Most are no more than their kind; PanProcessorFactory chooses among them.
namespace CV {

// The start value of 0.5 lies midway between the 0 and 1 that MonoTo16ChannelPanProcessor uses for
// its two sides, so a new position begins in the middle.
static constexpr AudioParamKind Position(const char* inName)
{
    return {.mName = inName, .mCreateControl = MakeControl<PanPositionControl>, .mValue = 0.5f, .mIsInverted = true};
}
// The start value is left to the caller because it differs: StereoTo51PanProcessor begins with 0,
// MonoTo51PanProcessor with 1.
static constexpr AudioParamKind Center(float inValue)
{
    return {
        .mName = "Center", .mUnits = "Percent=%", .mCreateControl = MakeControl<PanCenterControl>, .mValue = inValue};
}
static constexpr AudioParamKind kPan = Position("Pan");
static constexpr AudioParamKind kBalance = Position("Balance");
static constexpr AudioParamKind kLeftRight = Position("Left-Right");
static constexpr AudioParamKind kFrontRear = Position("Front-Rear");
static constexpr AudioParamKind kLFE{.mName = "LFE", .mUnits = "dB=dB", .mCreateControl = MakeControl<AudioDBControl>};
static constexpr AudioParamKind kDummy{.mName = "Dummy",
                                       .mCreateControl = MakeControl<ZB::ParamValue<float>>,
                                       .mValue = 1,
                                       .mIsInverted = true,
                                       .mIsLocalized = false};

/// The first line of a panner's class: its stored form, its channel types, its renderer's type and its parameters.
#define CV_PANNER_KIND(Class, Base, ClassID, Version, Input, Output, Type, ...)                                        \
    ULVO_OBJECT(Class, Base)                                                                                           \
    static inline const PannerKind kKind{{#Class, ClassID, Version},                                                   \
                                         ZB::kAudioChannelType_##Input,                                                \
                                         ZB::kAudioChannelType_##Output,                                               \
                                         SN::kPan_##Type,                                                              \
                                         {__VA_ARGS__}};                                                               \
                                                                                                                       \
public:                                                                                                                \
    Class() : Base(kKind) {}

/// A whole class that has nothing of its own.
#define CV_PANNER(Class, Base, ...)                                                                                    \
    class Class final : public Base {                                                                                  \
        CV_PANNER_KIND(Class, Base, __VA_ARGS__)                                                                       \
    };                                                                                                                 \
    CV_CREATABLE_CLASS(Class)

// What follows the renderer's type becomes the parameter list, in that order. It may be left out,
// as for StereoToMonoPanProcessor, whose list is then empty. The channel types are pasted onto a
// prefix, so 51 turns into kAudioChannelType_51. The class name is also turned into the string in
// the stored form, so a rename changes that too. A C++ name can't begin with a digit, hence the S
// in S51ToMonoPanProcessor.
CV_PANNER(MonoToStereoPanProcessor, AudioPanProcessor, kMonoToStereoPanProcessorClassID, 1, Mono, Stereo, MonoToStereo,
          kPan)
CV_PANNER(StereoToMonoPanProcessor, AudioPanProcessor, kStereoToMonoPanProcessorClassID, 1, Stereo, Mono, StereoToMono)
CV_PANNER(StereoToStereoPanProcessor, AudioPanProcessor, kStereoToStereoPanProcessorClassID, 1, Stereo, Stereo,
          StereoToStereo, kBalance)
CV_PANNER(StereoTo51PanProcessor, AudioPanProcessor, kStereoTo51PanProcessorClassID, 1, Stereo, 51, StereoTo51,
          kLeftRight, kFrontRear, Center(0), kLFE)
CV_PANNER(S51ToMonoPanProcessor, AudioPanProcessor, k51ToMonoPanProcessorClassID, 1, 51, Mono, 51ToMono)
CV_PANNER(S51ToStereoPanProcessor, AudioPanProcessor, k51ToStereoPanProcessorClassID, 1, 51, Stereo, 51ToStereo)
CV_PANNER(S51To16ChannelPanProcessor, DirectAudioPanProcessor, k51To16ChannelPanProcessorClassID, 1, 51, 16Channel,
          51To16Channel)
CV_PANNER(AdaptiveToAdaptivePanProcessor, AudioPanProcessor, kAdaptiveToAdaptivePanProcessorClassID, 1, 16Channel,
          16Channel, AdaptiveToAdaptive, kBalance)

/// Channels go out as they came in. Each object has its own types.
class DefaultPanProcessor final : public AudioPanProcessor {
    // The kind is shared by all objects of the class, so it can only say None for the channel
    // types. Its DefaultMono is what GetPanProcessorType falls back to.
    CV_PANNER_KIND(DefaultPanProcessor, AudioPanProcessor, kDefaultPanProcessorClassID, 2, None, None, DefaultMono)

    SN::PanProcessorType GetPanProcessorType() const override
    {
        // Only the output type is looked at; the input type has no say in the choice.
        switch (mOutputChannelType) {
        case ZB::kAudioChannelType_Mono: return SN::kPan_DefaultMono;
        case ZB::kAudioChannelType_Stereo: return SN::kPan_DefaultStereo;
        case ZB::kAudioChannelType_51: return SN::kPan_Default51;
        case ZB::kAudioChannelType_16Channel: return SN::kPan_Default16Channel;
        case ZB::kAudioChannelType_Custom: return SN::kPan_DefaultCustom;
        // An object whose output type is still None ends up here too. After the assertion it gets
        // the kind's own type, DefaultMono.
        default: QELCORE_ASSERT(false, "A default panner has no renderer for this channel type."); return mKind.mType;
        }
    }

private:
    void SerializeFields(StoredPart& ioPart) override
    {
        constexpr UInt32 kFirstWithTypes = 2;
        if (ioPart.GetVersion() >= kFirstWithTypes) {
            // Both types become mono before the two reads, so whatever a read leaves untouched is
            // mono and not a value from before. Writing must skip this, or it would store mono for
            // every panner.
            if (ioPart.IsReading()) mInputChannelType = mOutputChannelType = ZB::kAudioChannelType_Mono;
            ioPart.Value("DefaultPannerInputChannelType", mInputChannelType);
            ioPart.Value("DefaultPannerOutputChannelType", mOutputChannelType);
        }
        AudioPanProcessor::SerializeFields(ioPart);
    }
};
// CV_PANNER does this for the plain classes; a class that is written out needs its own line.
CV_CREATABLE_CLASS(DefaultPanProcessor)

/// From sixteen channels down to mono, stereo or 5.1. Each object has its own output.
class AdaptiveDownmixPanProcessor final : public AudioPanProcessor {
    // The input is fixed at sixteen channels and only the output is left open. AdaptiveToStereo
    // serves as the fallback after the assertion in GetPanProcessorType.
    CV_PANNER_KIND(AdaptiveDownmixPanProcessor, AudioPanProcessor, kAdaptiveDownmixPanProcessorClassID, 1, 16Channel,
                   None, AdaptiveToStereo)

    SN::PanProcessorType GetPanProcessorType() const override
    {
        switch (mOutputChannelType) {
        case ZB::kAudioChannelType_Mono: return SN::kPan_AdaptiveToMono;
        case ZB::kAudioChannelType_Stereo: return SN::kPan_AdaptiveToStereo;
        case ZB::kAudioChannelType_51: return SN::kPan_AdaptiveTo51;
        default: QELCORE_ASSERT(false, "Sixteen channels can't be mixed down to this type."); return mKind.mType;
        }
    }

private:
    void SerializeFields(StoredPart& ioPart) override
    {
        AudioPanProcessor::SerializeFields(ioPart);
        ioPart.Value("ChannelType", mOutputChannelType);
        // The read above puts the output type straight into the field. Passing the pair through
        // SetChannelTypes afterwards lets the base take it as it would from any other caller.
        // Writing changes nothing, so it needs no such call.
        if (ioPart.IsReading()) SetChannelTypes(mInputChannelType, mOutputChannelType);
    }
};
CV_CREATABLE_CLASS(AdaptiveDownmixPanProcessor)

/// Between two explicit lists of channels.
class DefaultMultiChannelPanProcessor final : public DirectAudioPanProcessor {
    CV_PANNER_KIND(DefaultMultiChannelPanProcessor, DirectAudioPanProcessor, kDefaultMultiChannelPanProcessorClassID, 2,
                   Custom, Custom, DefaultMultiChannel, kDummy)

    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioPanProcessorRef& outRenderer) override
    {
        // Unlike the other panners, this one hands its renderer the two channel lists as well as
        // the assignments, so it goes to a factory method of its own and not through the base.
        return SN::SonariumFactory::CreateDefaultMultiChannelAudioPanProcessorRenderer(
            inContext, GetFrameRate(), mChannelAssignments, GetRenderableParams(), mInputChannels, mOutputChannels,
            outRenderer);
    }

private:
    void SerializeFields(StoredPart& ioPart) override
    {
        // The version is checked before the base touches any field.
        ioPart.RequireVersion(2, "DefaultMultiChannelPanProcessor");
        DirectAudioPanProcessor::SerializeFields(ioPart);
    }
};
CV_CREATABLE_CLASS(DefaultMultiChannelPanProcessor)

/// Follows its positions or, in the direct mode, its assignment.
class MonoTo51PanProcessor final : public DirectAudioPanProcessor {
    CV_PANNER_KIND(MonoTo51PanProcessor, DirectAudioPanProcessor, kMonoTo51PanProcessorClassID, 2, Mono, 51, MonoTo51,
                   kLeftRight, kFrontRear, Center(1), kLFE)

    void CopyInit(const AudioPanProcessor& inSource) override
    {
        // The source arrives as the general base type, so its mode is asked for through the
        // virtual method and not read from a field.
        DirectAudioPanProcessor::CopyInit(inSource);
        mIsDirect = inSource.IsDirectAssignmentModeEnabled();
    }
    bool IsDirectAssignmentModeEnabled() const override { return mIsDirect; }
    void SetDirectAssignmentModeEnabled(bool inEnabled) override
    {
        // Setting the mode that is already on stays silent. From false to true, exchange returns
        // false, which differs from true, and the change is announced; from true to true it is
        // not.
        if (std::exchange(mIsDirect, inEnabled) != inEnabled) NotifyChanged();
    }
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioPanProcessorRef& outRenderer) override
    {
        // The qualified names choose the base's version directly. When the panner follows its
        // positions, the call deliberately passes over DirectAudioPanProcessor, whose version
        // would use the assignment.
        return mIsDirect ? DirectAudioPanProcessor::CreateRenderer(inContext, outRenderer)
                         : AudioPanProcessor::CreateRenderer(inContext, outRenderer);
    }
    void AppendHash(AudioHashAccumulator& ioHash, bool inForce) override
    {
        DirectAudioPanProcessor::AppendHash(ioHash, inForce);
        // The mode enters the hash only when it is on, so a panner that follows its positions
        // keeps the hash that the base alone gives it.
        if (mIsDirect) ioHash.AddValue(mIsDirect);
    }

private:
    void SerializeFields(StoredPart& ioPart) override
    {
        // The mode is stored ahead of the base's fields and exists since version 2, which is why
        // the kind carries that version.
        ioPart.Value("EnableDirectAssignmentMode", mIsDirect, Since{2});
        DirectAudioPanProcessor::SerializeFields(ioPart);
    }

    bool mIsDirect = false;
};
CV_CREATABLE_CLASS(MonoTo51PanProcessor)

class MonoTo16ChannelPanProcessor final : public DirectAudioPanProcessor {
    CV_PANNER_KIND(MonoTo16ChannelPanProcessor, DirectAudioPanProcessor, kMonoTo16ChannelPanProcessorClassID, 2, Mono,
                   16Channel, MonoTo16Channel, kPan)

private:
    // Old documents have no parameter. The output channel said it all: the odd ones were on the right.
    void SerializeFields(StoredPart& ioPart) override
    {
        // The base must read first, because the parameter count and the channel assignments that
        // are examined next come from it.
        DirectAudioPanProcessor::SerializeFields(ioPart);
        if (ioPart.IsWriting() || GetParamCount() != 0) return;
        AudioParamKind pan = kPan;
        // Output channel 4 gives 4 % 2 = 0 and a pan of 0; channel 5 gives 1 and a pan of 1. The
        // list must hold at least one channel. The rest of the parameter, its name and inversion
        // included, is copied from kPan.
        pan.mValue = mChannelAssignments.front() % 2 == 0 ? 0.0f : 1.0f;
        AddParam(CreateParam(pan));
    }
};
CV_CREATABLE_CLASS(MonoTo16ChannelPanProcessor)

class StereoTo16ChannelPanProcessor final : public DirectAudioPanProcessor {
    CV_PANNER_KIND(StereoTo16ChannelPanProcessor, DirectAudioPanProcessor, kStereoTo16ChannelPanProcessorClassID, 2,
                   Stereo, 16Channel, StereoTo16Channel, kBalance)

private:
    // Old documents have no balance, and any two outputs. A balance needs a pair that begins at an even channel.
    void SerializeFields(StoredPart& ioPart) override
    {
        constexpr UInt32 kFirstWithBalance = 2;
        DirectAudioPanProcessor::SerializeFields(ioPart);
        // A part is left alone only if it is new enough and also has its parameter; a version 2
        // part without one is treated like an old one.
        if (ioPart.IsWriting() || (ioPart.GetVersion() >= kFirstWithBalance && GetParamCount() != 0)) return;
        // Only the first output decides. Outputs 5 and 9 give 5 - 1 = 4 and so the pair 4 and 5;
        // outputs 4 and 7 give the same pair.
        const UInt32 left = mChannelAssignments.front() - mChannelAssignments.front() % 2;
        SetChannelAssignments({left, left + 1});
    }
};
CV_CREATABLE_CLASS(StereoTo16ChannelPanProcessor)

}
