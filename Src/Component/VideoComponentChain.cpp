/*
 * Keeps the video effects of a clip together with their sequence and clip item, and stores
 * unchanged defaults as two flags instead of whole components. When writing, Serialize takes out
 * each default that equals what the factory makes; when reading, it notes the flags, and
 * MakeDefaults builds the components later. Configure gives such latecomers what the setters gave
 * to the effects that were there already. A load has two stages: Serialize leaves the ID of the
 * sequence in mSequence, and CompleteLoad then finds the sequence itself.
 */
#include "KnownEffects.h"
#include "StoredDefaults.h"
#include "VideoFilterComponent.h"
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ITrackItem.h>
#include <Component/ComponentChain.h>
#include <Component/Param/IComponentParamPrivate.h>
#include <Core/Action.h>
#include <Core/CreatableClass.h>
#include <Utils/ExpectVersion.h>
#include <Utils/MakeCopy.h>
#include <algorithm>
#include <bit>

namespace CV {

/// A chain of video filter components. Its defaults are the opacity, in the first place, and the motion, in the second.
/// It always knows its sequence and its clip item, and hands them to every effect that comes in.
class VideoComponentChain final : public IVideoComponentChain, public ISerializeable, public ComponentChain {
    ULVO_OBJECT(VideoComponentChain, IVideoComponentChain, ISerializeable, ComponentChain)
public:
    void CopyInit(const VideoComponentChain& inSource);
    IComponentChainRef Clone() const override { return MakeCopy(*this); }
    bool IsVideo() const override { return true; }
    void SetClipTrackItem(const IClipTrackItemRef& inClipTrackItem) override;
    void SetSequence(const ISequenceRef& inSequence) override;
    IActionRef CreateSetSequenceAction(const ISequenceRef& inSequence) override;

    void CollectReferencedTrackIndices(std::set<SInt32>& ioIndices,
                                       std::set<SInt32>& ioTrackMatteIndices) const override;
    ObjectPtr<VideoSegmentNode> ApplyToSegmentNode(const ObjectPtr<VideoSegmentNode>& inNode) override
    {
        return inNode;
    }

    static constexpr StoredClass kStored{"VideoComponentChain", kVideoComponentChainClassID, 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    struct SequenceChange;
    struct SetSequenceAction;
    enum Default : UInt32 { kDefault_Opacity = 1, kDefault_Motion = 2 };
    static constexpr UInt32 kOpacityIndex = 0;
    static constexpr UInt32 kMotionIndex = 1;

    // The other methods convert components to this type again and use the result without a test,
    // so nothing else may come in.
    bool Accepts(const IComponentRef& inComponent) const override { return bool(VideoFilterComponentRef(inComponent)); }
    void Configure(const IComponentRef& inComponent) const override;
    std::vector<PlacedComponent> MakeDefaults(UInt32 inDefaults) const override;
    void OnDefaultMade(const IComponentRef& inComponent) const override { Configure(inComponent); }
    // Each default is one bit, and MakeDefaults makes one component for each: 3 stands for opacity
    // and motion and gives 2.
    UInt32 CountDefaults(UInt32 inDefaults) const override { return std::popcount(inDefaults); }
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;
    bool IsDefault(const IComponentRef& inComponent, Default inFlag) const;
    UInt32 TakeOutDefaults(Contents& ioContents) const;

    EffectSequence mSequence;
    // Weak, so the chain doesn't keep the clip item alive. It may be gone, which is why Configure
    // tests it.
    Ulvo::WeakReference mClipTrackItem;
};

CV_CREATABLE_CLASS(VideoComponentChain)

IVideoComponentChainRef CreateVideoComponentChain() { return MakeObject<VideoComponentChain>(); }

void VideoComponentChain::CopyInit(const VideoComponentChain& inSource)
{
    ComponentChain::CopyInit(inSource);
    // The clip item is not copied: a copy has none until SetClipTrackItem is called.
    mSequence = inSource.mSequence;
}

void VideoComponentChain::SetClipTrackItem(const IClipTrackItemRef& inClipTrackItem)
{
    // Kept as well as handed out, because ForEachMade doesn't reach defaults that are still to be
    // made. Those get it from Configure.
    mClipTrackItem = Ulvo::WeakReference(inClipTrackItem);
    ForEachMade([&](const IComponentRef& inComponent) {
        VideoFilterComponentRef(inComponent)->SetClipTrackItem(inClipTrackItem);
    });
}

void VideoComponentChain::SetSequence(const ISequenceRef& inSequence)
{
    // As with the clip item, the chain keeps the sequence for effects that are made later. No
    // notice is sent on this way; SequenceChange sends one.
    mSequence.Set(inSequence);
    ForEachMade([&](const IComponentRef& inComponent) {
        VideoFilterComponentRef(inComponent)->SetSequence(inSequence, /*inNotify=*/false);
    });
}

/// Changes the chain and all its effects. By the time of an undo there may be more of them, since defaults are made late.
struct VideoComponentChain::SequenceChange {
    InterfaceRef<VideoComponentChain> mChain;
    EffectSequence mNew{};
    EffectSequence mOld{};
    // What each effect had at the time of the commit, since it may differ from the sequence of the
    // chain.
    std::vector<std::pair<IComponentRef, ISequenceRef>> mOldOfEffects{};

    void Do()
    {
        mChain->mSequence = mNew;
        mChain->ForEachMade([&](const IComponentRef& inComponent) { Tell(inComponent, mNew.Get()); });
    }
    void Undo()
    {
        mChain->mSequence = mOld;
        mChain->ForEachMade([&](const IComponentRef& inComponent) {
            const auto found =
                std::ranges::find(mOldOfEffects, inComponent, &decltype(mOldOfEffects)::value_type::first);
            // An effect that is not in the list has joined since the commit, so the old sequence
            // of the chain is the one that fits it.
            Tell(inComponent, found == mOldOfEffects.end() ? mOld.Get() : found->second);
        });
    }
    static void Tell(const IComponentRef& inComponent, const ISequenceRef& inSequence)
    {
        VideoFilterComponentRef(inComponent)->SetSequence(inSequence, /*inNotify=*/true);
    }
};

struct VideoComponentChain::SetSequenceAction {
    InterfaceRef<VideoComponentChain> mChain;
    ISequenceRef mSequence;
    void Commit(const ITransactionRef& inTransaction) const
    {
        // mOld copies the whole EffectSequence, so an undo also brings back an ID that is still to
        // be found.
        SequenceChange step{.mChain = mChain, .mOld = mChain->mSequence};
        step.mNew.Set(mSequence);
        for (const IComponentRef& component : mChain->GetContents().mComponents)
            step.mOldOfEffects.emplace_back(component, IVideoFilterComponentRef(component)->GetSequence());
        AddStep(inTransaction, std::move(step));
    }
};

IActionRef VideoComponentChain::CreateSetSequenceAction(const ISequenceRef& inSequence)
{
    return CreateAction(SetSequenceAction{this, inSequence}, kNeedsNoDataLock);
}

void VideoComponentChain::CollectReferencedTrackIndices(std::set<SInt32>& ioIndices,
                                                        std::set<SInt32>& ioTrackMatteIndices) const
{
    for (const IComponentRef& component : GetContents().mComponents) { // defaults name no tracks
        const VideoFilterComponentRef effect(component);
        effect->CollectLayerTrackIndices(ioIndices);
        // The tracks of a matte effect go into both sets. While it is bypassed they count as plain
        // references only.
        if (FindKnownVideoEffect(effect->GetMatchName()).mIsTrackMatte && !effect->IsBypassed())
            effect->CollectLayerTrackIndices(ioTrackMatteIndices);
    }
}

std::vector<PlacedComponent> VideoComponentChain::MakeDefaults(UInt32 inDefaults) const
{
    const IIntrinsicVideoFilterFactoryRef factory = ComponentFactory::GetIntrinsicVideoFilterFactory();
    if (!factory) return {};
    std::vector<PlacedComponent> made;
    if (inDefaults & kDefault_Opacity) {
        const IComponentRef opacity = factory->CreateOpacityComponent();
        IComponentParamPrivateRef(opacity->GetParam(0))->SetTimeVarying(/*inTimeVarying=*/true, /*inNotify=*/false);
        made.push_back({opacity, kOpacityIndex});
    }
    if (inDefaults & kDefault_Motion) made.push_back({factory->CreateMotionComponent(), kMotionIndex});
    return made;
}

// What the chain doesn't know, the effect keeps.
void VideoComponentChain::Configure(const IComponentRef& inComponent) const
{
    const VideoFilterComponentRef effect(inComponent);
    if (const ISequenceRef sequence = mSequence.Get()) effect->SetSequence(sequence, /*inNotify=*/false);
    // While the sequence is known only by its ID, the effect gets that ID to look for.
    if (mSequence.mIDToFind != 0) effect->SetSequenceID(mSequence.mIDToFind);
    if (const IClipTrackItemRef item(mClipTrackItem.Get()); item) effect->SetClipTrackItem(item);
}

bool VideoComponentChain::IsDefault(const IComponentRef& inComponent, Default inFlag) const
{
    if (!inComponent->IsIntrinsic()) return false;
    // Only the flag varies here; channels and frame rate keep their initial values. So one kept
    // list for each flag serves all chains of this class.
    const auto made =
        GetStoredDefaults({.mIsVideo = true, .mFlag = inFlag}, [&] { return MakeUsableDefaults(inFlag); });
    // Without a factory the list is empty. The effect then doesn't count as a default and is
    // written in full.
    return !made->empty() && IsStoredAs(inComponent, *made->front());
}

// Takes out only what a load puts back into the same place. Answers the ID of their sequence.
UInt32 VideoComponentChain::TakeOutDefaults(Contents& ioContents) const
{
    Components& components = ioContents.mComponents;
    UInt32 sequenceID = 0;
    const auto takeOut = [&](std::size_t inIndex, Default inFlag) {
        if (inIndex >= components.size() || !IsDefault(components[inIndex], inFlag)) return;
        // The comparison passes over the ID of the sequence, so it has to be saved before the
        // component is erased.
        if (sequenceID == 0) sequenceID = VideoFilterComponentRef(components[inIndex])->GetSequenceID();
        components.erase(components.begin() + inIndex);
        ioContents.mDefaults |= inFlag;
    };
    // Motion goes first, since taking out the opacity would move it from place 1 to 0. From
    // opacity, motion and blur, only blur is left, with both flags set. A motion that stands alone
    // is looked for at 0, where it also lands when put into an empty chain. With motion and blur,
    // place 1 holds the blur, so the motion stays and is written in full: a load would put it
    // behind the blur.
    takeOut(components.size() == 1 ? 0 : kMotionIndex, kDefault_Motion);
    takeOut(kOpacityIndex, kDefault_Opacity);
    return sequenceID;
}

void VideoComponentChain::Serialize(StoredPart& ioPart)
{
    ExpectVersion(ioPart.GetVersion(), GetVersion());
    // A copy, so taking out defaults for the document leaves the chain itself as it is. A read
    // starts with nothing.
    Contents contents = ioPart.IsWriting() ? GetContents() : Contents();
    // Defaults that are not made yet go out as the flags they already are, with the ID the chain
    // knows. When reading, the contents are empty, so TakeOutDefaults finds nothing and answers 0.
    UInt32 sequenceID = contents.mDefaults != 0 ? mSequence.GetID() : TakeOutDefaults(contents);
    ComponentChain::Serialize(ioPart, contents.mComponents);
    bool hasMotion = contents.mDefaults & kDefault_Motion;
    bool hasOpacity = contents.mDefaults & kDefault_Opacity;
    ioPart.Value("DefaultMotion", hasMotion, false);
    ioPart.Value("DefaultOpacity", hasOpacity, false);
    // The entry exists only beside a flag that is set, so both flags have to be read before this
    // test.
    if (hasMotion || hasOpacity) ioPart.Value("SeqID", sequenceID, 0);
    if (ioPart.IsWriting()) return;
    mSequence.mIDToFind = sequenceID;
    SetUnmadeDefaults((hasMotion ? kDefault_Motion : 0u) | (hasOpacity ? kDefault_Opacity : 0u));
}

void VideoComponentChain::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    // Comes before the rest of the load, so an effect that is configured from here on gets the
    // sequence itself.
    if (mSequence.mIDToFind != 0) mSequence.Set(ioContext.FindSequence(mSequence.mIDToFind));
    ComponentChain::CompleteLoad(inLoadSupport, ioContext);
}

}
