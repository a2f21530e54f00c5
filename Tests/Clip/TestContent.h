/*
 * Gives clips a content whose duration, channel type, media and sound a test sets directly in
 * public fields. The getters read these fields on each call, so a change shows at once. For sound,
 * CreateClipRenderer passes the function in mSound to a Generator, which calls it for each sample
 * of each channel. Saving and loading go through Serialize, which carries the duration and the
 * channel type and no other field.
 */
#pragma once
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Content/IContent.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Media/IMedia.h>
#include <Content/IContentPrivate.h>
#include <Core/Node.h>
#include <Core/ProjectPasses.h>
#include <Sonarium/AudioBuffer.h>
#include <Sonarium/AudioGenerator.h>
#include <UlvoFoundation/ClassFactory.h>
#include <functional>
#include <utility>

// What clips play when a test needs no media: a content of a fixed duration, with a sound of its own. It can be saved
// and loaded.
class TestContent : public CV::IContent,
                    public CV::IMediaContent,
                    public CV::IAudioRenderable,
                    public CV::IAudioContent,
                    public CV::IContentPrivate,
                    public CV::ISerializeable,
                    public CV::Node,
                    public CV::ProjectPasses {
    ULVO_OBJECT(TestContent, CV::IContent, CV::IMediaContent, CV::IAudioRenderable, CV::IAudioContent,
                CV::IContentPrivate, CV::ISerializeable, CV::Node, CV::ProjectPasses, TestContent)
public:
    // Identifies the class as an interface. The ID in kStored, which differs in its last digit,
    // identifies it in saved projects; the two are not interchangeable.
    static constexpr CV::Guid kInterfaceID{"6F4D5B58-3C1B-4F4C-8B7B-0F2B8B1B7B01"};
    using Ref = CV::InterfaceRef<TestContent>;
    using Sound = std::function<float(const CV::TickTime& inTime, CV::UInt32 inChannel)>;
    TestContent() : Node("Source") {}
    static Ref Create(const CV::TickTime& inDuration, ZB::AudioChannelType inChannelType = ZB::kAudioChannelType_Stereo)
    {
        const Ref content = CV::MakeObject<TestContent>();
        content->mDuration = inDuration;
        content->mChannelType = inChannelType;
        return content;
    }
    // Uses the ID and name that GetStoredClass also gives, so that what is saved and what is
    // registered agree.
    static void RegisterClass() { Ulvo::ClassFactory::RegisterUlvoClass<TestContent>(kStored.mClassID, kStored.mName); }

    CV::UInt32 GetContentType() const override { return mContentType; }
    CV::Guid GetMediaType() const override { return CV::kMediaType_Any; }
    CV::UTF16String GetName() const override { return {}; }
    bool IsInfinite() const override { return false; }
    CV::TickTime GetDuration() const override { return mDuration; }
    // With a duration of 10 seconds and 4 missing this gives 6, while GetDuration and
    // GetKnownDuration still answer 10.
    CV::TickTime GetCurrentDuration() const override { return mDuration - mMissing; }
    CV::TickTime GetOffset() const override { return {}; }
    double GetRateRatio(const CV::FrameRate&) const override { return mRateRatio; }
    bool IsStandardRateVideoFile() const override { return false; }
    bool GetBoundaries(CV::TickTime&, CV::TickTime&) const override { return false; }
    bool HasBoundaries() const override { return false; }
    // Takes along the duration, channel type, content type and sound. The other fields start from
    // their defaults, so a test that needs a media, a rate ratio, a file state or a missing part
    // in the copy has to set it there.
    CV::IContentRef Clone(bool) const override
    {
        const Ref copy = Create(mDuration, mChannelType);
        copy->mContentType = mContentType;
        copy->mSound = mSound;
        return copy;
    }
    bool IsProxyAvailable() const override { return false; }
    bool IsProxyEnabled() const override { return false; }
    CV::IMediaRef GetProxyMedia() const override { return {}; }
    void SetProxyMedia(const CV::IMediaRef&) override {}
    void DeleteProxy() override {}
    CV::IActionRef CreateSetProxyEnabledAction(bool) override { return {}; }
    CV::IMediaRef GetMedia() const override { return mMedia; }
    CV::TickTime GetSourceStart() const override { return {}; }
    // Ignored: the media changes only when a test assigns mMedia.
    void SetTarget(const CV::UlvoUnknownRef&) override {}
    void ReleaseReferences() override {}
    void SetWaiting(bool) override {}
    bool IsWaiting() const override { return false; }
    void SetFilmStream(const CV::FilmStream&) override {}
    CV::FilmStream GetFilmStream() const override { return {}; }
    // Writes the field that GetDuration reads, so the duration itself changes; mMissing stays as
    // it is.
    void SetOriginalDuration(const CV::TickTime& inDuration) override { mDuration = inDuration; }
    CV::TickTime GetKnownDuration() const override { return mDuration; }
    void SetBoundaries(const CV::TickTime&, const CV::TickTime&, bool) override {}
    CV::IActionRef CreateSetBoundariesAction(const CV::TickTime&, const CV::TickTime&) override { return {}; }

    ZB::AudioChannelType GetAudioChannelType() const override { return mChannelType; }
    CV::FrameRate GetAudioFrameRate() const override { return qelmediatypes::kFrameRate_Audio48000; }
    // Fails whether or not there is a sound, which can be had through CreateClipRenderer alone.
    CV::Result CreateRenderer(const SN::IAudioRenderContextRef&, SN::IAudioGeneratorRef&) override
    {
        return Ulvo::kResult_Failure;
    }
    // Without a sound it fails and leaves outRenderer untouched. The generator gets a copy of the
    // function, so assigning another mSound later does not change renderers already made.
    CV::Result CreateClipRenderer(const SN::IAudioRenderContextRef&, const CV::FrameRate& inFrameRate,
                                  SN::IAudioGeneratorRef& outRenderer) override
    {
        if (!mSound) return Ulvo::kResult_Failure;
        outRenderer = CV::MakeObject<Generator>(mSound, inFrameRate);
        return 0;
    }
    // The hash sees mFileState and nothing else. A test that wants the audio to count as changed
    // must change that number; another sound or duration makes no difference here.
    void AccumulateHash(CV::AudioHashAccumulator& ioHash, bool) override { ioHash.AddValue(mFileState); }

    static constexpr CV::StoredClass kStored{"TestContent", CV::Guid("6F4D5B58-3C1B-4F4C-8B7B-0F2B8B1B7B02"), 1};
    const CV::StoredClass& GetStoredClass() const override { return kStored; }
    // The names are the keys in the saved text. A function cannot be stored, so a loaded content
    // has no sound, and CreateClipRenderer fails until a test sets one.
    void Serialize(CV::StoredPart& ioPart) override
    {
        ioPart.Value("Duration", mDuration);
        ioPart.Value("ChannelType", mChannelType);
    }

    CV::UInt32 mContentType = CV::kContentType_Media;
    CV::TickTime mDuration, mMissing; // what the file has had, and what of it is gone
    ZB::AudioChannelType mChannelType = ZB::kAudioChannelType_Stereo;
    double mRateRatio = 1.0;
    CV::UInt32 mFileState = 0;
    CV::IMediaRef mMedia;
    Sound mSound;

private:
    // Keeps nothing from one call to the next: a block depends on its start time, the function and
    // the frame rate, so blocks may be asked for in any order and a clone plays the same.
    class Generator : public SN::IAudioGenerator {
        ULVO_OBJECT(Generator, SN::IAudioGenerator)
    public:
        Generator(Sound inSound, const CV::FrameRate& inFrameRate) : mSound(std::move(inSound)), mFrameRate(inFrameRate)
        {
        }
        SN::IAudioGeneratorRef Clone() const override { return CV::MakeObject<Generator>(mSound, mFrameRate); }
        bool IsSilent() const override { return false; }
        void StartRendering() override {}
        // The range is ignored, so the function is also asked for times outside it.
        void SetRange(const CV::TickTime&, const CV::TickTime&) override {}
        // The time of each sample is counted from the start of the block, not added up step by
        // step. At 48000 frames a second, sample 480 is asked for at inTime plus 0.01 seconds.
        void GetAudioData(const CV::TickTime& inTime, SN::AudioBuffer& outBuffer, CV::UInt32) override
        {
            for (CV::UInt32 channel = 0; channel < outBuffer.GetNumChannels(); ++channel)
                for (CV::UInt32 i = 0; i < outBuffer.GetBufferSize(); ++i)
                    outBuffer.GetChannel(channel)[i] = mSound(inTime.AddFrames(i, mFrameRate), channel);
            // Set even if the function gave nothing but zeros, in line with IsSilent.
            outBuffer.SetNotSilent();
        }

    private:
        const Sound mSound;
        const CV::FrameRate mFrameRate;
    };
};
