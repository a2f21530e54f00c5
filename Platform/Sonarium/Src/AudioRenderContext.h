#pragma once
#include <Sonarium/AudioGenerator.h>
#include <Sonarium/AudioRenderContext.h>
#include <UlvoFoundation/Object.h>
#include <map>

namespace SN {
// Remembers the track-group nodes of the build it belongs to, so that a sequence nested twice is visited once.
class AudioRenderContext : public IAudioRenderContext {
    ULVO_OBJECT(AudioRenderContext, IAudioRenderContext, AudioRenderContext)
public:
    static constexpr Ulvo::Guid kInterfaceID{"61A455E3-4988-4179-8093-457253382133"};
    explicit AudioRenderContext(const AudioRenderContextSettings& inSettings) : mSettings(inSettings) {}
    void Remember(const Ulvo::UlvoUnknownRef& inOwner, const IAudioGeneratorRef& inNode);
    IAudioGeneratorRef Find(const Ulvo::UlvoUnknownRef& inOwner) const; // empty: none, or cloning is disabled

    void Descend() override { ++mDepth; }
    void Ascend() override;
    bool IsCloningDisabled() const override { return mSettings.mIsCloningDisabled; }
    void SetCloningDisabled(bool inDisabled) override { mSettings.mIsCloningDisabled = inDisabled; }
    void BeginNestedSequence() override { ++mNestingDepth; }
    void EndNestedSequence() override { --mNestingDepth; }
    void FinishBuilding() override {}
    bool IsRealtime() const override { return mSettings.mIsRealtime; }
    bool UsesOwnFilterInstances() const override { return mSettings.mUsesOwnFilterInstances; }
    Ulvo::SInt32 GetMode() const override { return mSettings.mMode; }
    Ulvo::ImmutableString GetName() const override { return mSettings.mName; }
    // A track may have been left armed in a sequence that is nested in the one that records.
    bool IsRecording() const override { return mSettings.mIsRecording && mNestingDepth == 0; }
    TickTime GetRecordStart() const override { return mSettings.mStart; }
    TickTime GetRecordEnd() const override;
    TickTime GetOutputDelay() const override { return mSettings.mOutputDelay; }
    Ulvo::SInt32 GetDepth() const override { return mDepth; }

private:
    struct Built {
        Ulvo::UlvoUnknownRef mOwner;
        IAudioGeneratorRef mNode;
    };
    AudioRenderContextSettings mSettings;
    Ulvo::SInt32 mDepth = 0, mNestingDepth = 0;
    std::map<Ulvo::UlvoUnknown*, Built> mBuilt; // by what the owner answers for Ulvo::UlvoUnknown
};
}
