/*
 * Plays a transition effect with fixed answers for its name, direction and private data, so a test
 * can tell whether a value came from the effect or from the item that holds it. The sequence and
 * the plug-in dependencies are its changing state: they go in through the interface setters and
 * are read back by the tests.
 */
#pragma once
#include <CV/Project/IPluginDependencyRegistry.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ITransition.h>

/// A host's transition effect, for pictures or for sound.
class TestTransition : public CV::ITransition, public CV::IVideoTransition, public CV::IPluginDependency {
    ULVO_OBJECT(TestTransition, CV::ITransition, CV::IVideoTransition, CV::IPluginDependency, TestTransition)
public:
    static constexpr CV::Guid kInterfaceID{"7A1C0E52-5B0D-4C55-9F0E-3B8E61D2A401"};

    explicit TestTransition(const CV::Guid& inMediaType = CV::kMediaType_Video) : mMediaType(inMediaType) {}
    CV::ISequenceRef GetSequence() const { return CV::ISequenceRef(mSequence.Get()); }

    CV::Guid GetClassID() const override { return mMediaType; }
    CV::UTF16String GetDisplayName() const override { return u"Wipe"; }
    CV::ImmutableString GetMatchName() const override { return CV::ImmutableString::CreateStatic("Test.Wipe"); }
    // The copy takes the media type and the dependencies but starts without a sequence, which has
    // to be set on it again.
    CV::ITransitionRef Clone() const override
    {
        const auto copy = CV::MakeObject<TestTransition>(mMediaType);
        copy->mDependencies = mDependencies;
        return copy;
    }
    std::vector<CV::UInt8> GetDirection() const override { return {2}; }
    CV::BinaryData GetPrivateData() const override { return CV::BinaryData("own", 3); }
    void SetTransitionSequence(const CV::ISequenceRef& inSequence) override
    {
        // Held weakly, so the effect does not keep its sequence alive.
        mSequence = Ulvo::WeakReference(inSequence);
    }
    void GetPluginDependencies(CV::PluginDependencyMap& outMap) override { outMap = mDependencies; }
    void SetPluginDependencies(const CV::PluginDependencyMap& inMap) override { mDependencies = inMap; }

    CV::PluginDependencyMap mDependencies;

private:
    const CV::Guid mMediaType;
    Ulvo::WeakReference mSequence;
};
