/*
 * Holds a private copy of one video or audio effect, with the in and out points and the speed of
 * the clip it came from. CreatePreset checks its arguments, Init reads the facts and clones the
 * component, and the type and description follow. Later changes to these two go through actions
 * that call the plain setters. Whenever a component comes in from outside, through Init or through
 * Serialize, ForgetSequence cuts its tie to a sequence.
 */
#include "VideoFilterComponent.h"
#include <CV/Clip/IClip.h>
#include <CV/Component/IAudioComponent.h>
#include <CV/Component/IComponentParam.h>
#include <CV/Component/IFilterPreset.h>
#include <CV/Component/IVideoFilter.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/StoredPart.h>
#include <CV/Project/IProject.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <Core/Action.h>
#include <Core/CreatableClass.h>
#include <Core/Node.h>
#include <Core/ProjectPasses.h>
#include <Utils/MakeCopy.h>
#include <algorithm>

namespace CV {

/// Its component is a copy that nobody edits, so it is no child. A damaged file may leave the preset without one.
class FilterPreset final : public IFilterPreset,
                           public IFilterPresetEditor,
                           public ISerializeable,
                           public NodeWithNoChildren {
    ULVO_OBJECT(FilterPreset, IFilterPreset, IFilterPresetEditor, ISerializeable, NodeWithNoChildren)
public:
    FilterPreset() : NodeWithNoChildren("FilterPreset") {}
    // Expects a clip and a component that CreatePreset has already checked for null and for their
    // media type.
    void Init(const IClipRef& inClip, const IComponentRef& inComponent);
    void CopyInit(const FilterPreset& inSource);
    // Takes the type unchecked, so CreatePreset and CreateSetTypeAction call RequirePresetType
    // first.
    void SetType(UInt32 inType) { mFacts.mType = inType; }
    void SetDescription(const UTF16String& inDescription) { mFacts.mDescription = inDescription; }

    UInt32 GetType() const override { return mFacts.mType; }
    Guid GetMediaType() const override { return mFacts.mMediaType; }
    UTF16String GetDescription() const override { return mFacts.mDescription; }
    UTF16String GetFilterMatchName() const override { return mFacts.mFilterMatchName; }
    IComponentRef GetComponent() const override { return mComponent; }
    TickTime GetFirstKeyframeTime() const override;
    TickTime GetLastKeyframeTime() const override;
    TickTime GetAnchorInPoint() const override { return mFacts.mAnchorInPoint; }
    TickTime GetAnchorOutPoint() const override { return mFacts.mAnchorOutPoint; }
    double GetSpeed() const override { return mFacts.mSpeed; }
    IFilterPresetRef Clone() const override { return MakeCopy(*this); }
    void PostProcessLoad(const IProjectLoadSupportRef& inLoadSupport) override;

    IActionRef CreateSetTypeAction(UInt32 inType) override;
    IActionRef CreateSetDescriptionAction(const UTF16String& inDescription) override;

    static constexpr StoredClass kStored{"FilterPreset", kFilterPresetClassID, 2};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    using FindKeyframe = void (IComponentParam::*)(TickTime&) const;
    // Calls inFind on every parameter, starting at inFrom each time, and answers the times found.
    // Parameters without a keyframe in that direction add nothing, so the result may be empty.
    std::vector<TickTime> FindKeyframeOfEachParam(FindKeyframe inFind, const TickTime& inFrom) const;
    void ForgetSequence(); // it belongs to the project that the effect was taken from

    // Plain values are kept together so that CopyInit takes them over with one assignment. The
    // component stays outside, because it has to be cloned.
    struct Facts {
        UInt32 mType = kFilterPresetType_Scale;
        Guid mMediaType;
        UTF16String mDescription;
        UTF16String mFilterMatchName;
        TickTime mAnchorInPoint;
        TickTime mAnchorOutPoint;
        // Stays at normal speed when a part of version 1 is read, which holds no speed.
        double mSpeed = 1.0;
    };
    Facts mFacts;
    IComponentRef mComponent;
};

CV_CREATABLE_CLASS(FilterPreset)

static void RequirePresetType(UInt32 inType)
{
    QELCORE_REQUIRE(inType == kFilterPresetType_Scale || inType == kFilterPresetType_AnchorToInPoint ||
                    inType == kFilterPresetType_AnchorToOutPoint);
}

IFilterPresetRef FilterPresetFactory::CreatePreset(const IClipRef& inClip, const IComponentRef& inComponent,
                                                   UInt32 inType, const UTF16String& inDescription)
{
    QELCORE_REQUIRE(inClip != NULL);
    QELCORE_REQUIRE(inComponent != NULL);
    // Init takes whatever is not video for audio, so other media types must be stopped here.
    QELCORE_REQUIRE(inComponent->GetMediaType() == kMediaType_Video || inComponent->GetMediaType() == kMediaType_Audio);
    RequirePresetType(inType);
    const auto preset = MakeObject<FilterPreset>();
    preset->Init(inClip, inComponent);
    preset->SetType(inType);
    preset->SetDescription(inDescription);
    return preset;
}

void FilterPreset::Init(const IClipRef& inClip, const IComponentRef& inComponent)
{
    mFacts.mMediaType = inComponent->GetMediaType();
    const ImmutableString matchName = mFacts.mMediaType == kMediaType_Video
                                          ? IVideoFilterComponentRef(inComponent)->GetMatchName()
                                          : IAudioFilterComponentRef(inComponent)->GetMatchName();
    // Without a match name nothing would tell which filter the preset is for.
    QELCORE_REQUIRE(!matchName.empty());
    mFacts.mFilterMatchName = Ulvo::MakeString(matchName);
    mFacts.mAnchorInPoint = inClip->GetNativeInPoint();
    mFacts.mAnchorOutPoint = inClip->GetNativeOutPoint();
    mFacts.mSpeed = inClip->GetPlaybackSpeed();
    // The preset gets its own copy, so later edits of the clip's effect don't reach it.
    mComponent = inComponent->Clone();
    // Comes after the cloning, so that only the copy loses its sequence and the effect on the clip
    // keeps its own.
    ForgetSequence();
}

void FilterPreset::ForgetSequence()
{
    // The reference is empty for an audio effect and for a preset without a component, and there
    // is nothing to forget then.
    const VideoFilterComponentRef effect(mComponent);
    if (!effect) return;
    effect->SetSequence({}, /*inNotify=*/false);
    effect->SetSequenceID(0);
}

void FilterPreset::CopyInit(const FilterPreset& inSource)
{
    PropertiesImpl::CopyInit(inSource);
    mFacts = inSource.mFacts;
    // The source has already forgotten its sequence, so its clone needs no further cleaning. A
    // source without a component gives a copy without one.
    if (inSource.mComponent) mComponent = inSource.mComponent->Clone();
}

std::vector<TickTime> FilterPreset::FindKeyframeOfEachParam(FindKeyframe inFind, const TickTime& inFrom) const
{
    std::vector<TickTime> times;
    // A preset without a component is searched as if it had an empty list of parameters.
    for (const IComponentParamRef& param : mComponent ? mComponent->GetParams() : ComponentParams()) {
        // The search overwrites its argument, so each parameter needs a fresh start time.
        TickTime time = inFrom;
        (param.Get()->*inFind)(time);
        // An invalid time means that this parameter has no keyframe. It must not get into the
        // list, where it would take part in the minimum or maximum.
        if (time != kTime_Invalid) times.push_back(time);
    }
    return times;
}

TickTime FilterPreset::GetFirstKeyframeTime() const
{
    // Searches forward from the earliest time. If three parameters have their first keyframes at 2
    // s, at 5 s and nowhere, the list is {2 s, 5 s} and the answer 2 s.
    const std::vector<TickTime> times = FindKeyframeOfEachParam(&IComponentParam::FindNextKeyframe, -kTime_Max);
    // Without any keyframe the answer is the earliest time, which callers must tell from a real
    // keyframe.
    return times.empty() ? -kTime_Max : *std::min_element(times.begin(), times.end());
}

TickTime FilterPreset::GetLastKeyframeTime() const
{
    // The mirror image of GetFirstKeyframeTime: it searches backward from the latest time, takes
    // the maximum, and answers kTime_Max if there is no keyframe.
    const std::vector<TickTime> times = FindKeyframeOfEachParam(&IComponentParam::FindPreviousKeyframe, kTime_Max);
    return times.empty() ? kTime_Max : *std::max_element(times.begin(), times.end());
}

void FilterPreset::PostProcessLoad(const IProjectLoadSupportRef& inLoadSupport)
{
    ProjectLoadPostProcessContext context(inLoadSupport->GetProject(), {});
    // The component is no child of this node, so the preset hands the pass on to it.
    if (mComponent) IProjectPassesRef(mComponent)->PostProcessLoad(inLoadSupport, context);
}

IActionRef FilterPreset::CreateSetTypeAction(UInt32 inType)
{
    using SetTypeAction = SetValueAction<&FilterPreset::GetType, &FilterPreset::SetType>;
    // Checked when the action is made, so a wrong type fails here and not when the action is
    // carried out.
    RequirePresetType(inType);
    return CreateAction(SetTypeAction(this, inType));
}

IActionRef FilterPreset::CreateSetDescriptionAction(const UTF16String& inDescription)
{
    using SetDescriptionAction = SetValueAction<&FilterPreset::GetDescription, &FilterPreset::SetDescription>;
    return CreateAction(SetDescriptionAction(this, inDescription));
}

void FilterPreset::Serialize(StoredPart& ioPart)
{
    // The same calls read and write, so the names and their order are the stored format. A new
    // value needs a higher version in kStored and a Since, as Speed has.
    ioPart.RequireVersion(1, "FilterPreset");
    Node::Serialize(ioPart);
    ioPart.Value("Type", mFacts.mType);
    ioPart.Value("MediaType", mFacts.mMediaType);
    ioPart.Value("Description", mFacts.mDescription);
    ioPart.Value("FilterMatchName", mFacts.mFilterMatchName);
    ioPart.Value("AnchorInPoint", mFacts.mAnchorInPoint);
    ioPart.Value("AnchorOutPoint", mFacts.mAnchorOutPoint);
    ioPart.Value("Speed", mFacts.mSpeed, Since{2});
    ioPart.Object("Component", mComponent);
    // A component just read may still name a sequence. When writing, the copy has none any more
    // and this changes nothing.
    ForgetSequence();
}

}
