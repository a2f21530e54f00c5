/*
 * Wraps a video filter of the host in a component that keeps the name, parameters, sequence and
 * private data, and so can exist without the filter. Create starts from a filter and CreateOffline
 * from a description; a load reads the fields in Serialize and looks for sequence and filter in
 * CompleteLoad. These ways meet in SetVideoFilter, which fits the stored parameters to the filter
 * before it sets mFilter, and which may run only while mFilter is null. Since filter and
 * parameters can hold each other, the parameters are taken from the filter when the component goes
 * or a step fails.
 */
#include "VideoFilterComponent.h"
#include "FilterParams.h"
#include "KnownEffects.h"
#include <CV/Project/IProjectLoadSupport.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ITrackItem.h>
#include <Component/Param/CreateComponentParam.h>
#include <Component/Param/IComponentParamPrivate.h>
#include <Core/Action.h>
#include <Core/CompoundAction.h>
#include <Core/CreatableClass.h>
#include <Utils/HostEffect.h>
#include <Utils/MakeCopy.h>
#include <Utils/WholeStep.h>

namespace CV {

CV_CREATABLE_CLASS(VideoFilterComponent)

ISequenceRef EffectSequence::Get() const { return ISequenceRef(mSequence.Get()); }

UInt32 EffectSequence::GetID() const
{
    const ISequenceRef sequence = Get();
    // A component that is written before its load is complete thus keeps the ID it was read with.
    return sequence ? sequence->GetSequenceID() : mIDToFind;
}

VideoFilterComponentRef VideoFilterComponent::Create(const IVideoFilterRef& inFilter)
{
    QELCORE_REQUIRE(inFilter != NULL);
    const auto component = MakeObject<VideoFilterComponent>();
    // Must be set before SetVideoFilter, which hands the type on when it attaches data to the
    // parameters.
    component->mVideoFilterType = inFilter->GetVideoFilterType();
    component->SetVideoFilter(inFilter, inFilter->GetMatchName());
    const ComponentParams params = component->GetParams();
    for (const UInt32 index : FindKnownVideoEffect(component->mMatchName).mParamsUpToOne) {
        // The list goes by the name of the effect. A filter of that name may have fewer parameters
        // or other types, and those entries are passed over.
        if (index >= params.size() || params[index]->GetType() != ZB::kParamType_Float32) continue;
        const IComponentParamPrivateRef param(params[index]);
        param->SetUpperBound(ZB::ParamValue<float>(1.0f));
        param->SetStartValue(*params[index]->GetStartValue()); // brings it within the bound
    }
    return component;
}

// The component starts without a filter. SetVideoFilter can add one later, and when called with an
// empty name it accepts only a filter that has the name given here.
VideoFilterComponentRef VideoFilterComponent::CreateOffline(const ImmutableString& inMatchName,
                                                            SInt32 inVideoFilterType,
                                                            const std::vector<OfflineComponentParam>& inParams)
{
    QELCORE_REQUIRE(!inMatchName.empty());
    QELCORE_REQUIRE(inVideoFilterType != kVideoFilterType_Any);
    const auto component = MakeObject<VideoFilterComponent>();
    component->mMatchName = inMatchName;
    component->mVideoFilterType = inVideoFilterType;
    for (const OfflineComponentParam& param : inParams) component->AddParam(CreateVideoComponentParam(param.mType));
    return component;
}

// A filter that blends data for its own parameters is held by them: neither would ever go.
static void TakeParamsFrom(const IVideoFilterRef& inFilter) noexcept
{
    // This runs in the destructor and while another error is on its way, so no exception may leave
    // it.
    TryEffectNoThrow([&] { inFilter->SetComponentParams({}); });
}

VideoFilterComponent::~VideoFilterComponent()
{
    if (mFilter) TakeParamsFrom(mFilter);
}

void VideoFilterComponent::GiveToFilter(const IVideoFilterRef& inFilter, const ComponentParams& inParams) const
{
    inFilter->SetComponentParams(inParams);
    AttachArbData(inParams, inFilter, mVideoFilterType);
}

void VideoFilterComponent::SetVideoFilter(const IVideoFilterRef& inFilter, const ImmutableString& inMatchName)
{
    QELCORE_REQUIRE(inFilter != NULL);
    QELCORE_REQUIRE(mFilter == NULL);
    // An empty name stands for the one the component already has.
    const ImmutableString matchName = inMatchName.empty() ? mMatchName : inMatchName;
    QELCORE_CONTRACT(inFilter->GetMatchName() == matchName, "inFilter->GetMatchName() == mMatchName",
                     qelcore::config::kInputContractViolation);

    // Covers every step below: whichever fails, the filter lets go of the parameters it may have
    // been given.
    const OnFailure takeBack([&] { TakeParamsFrom(inFilter); });
    const ComponentParams stored = GetParams();
    const ComponentParams params = FitParamsToFilter(stored, inFilter, FindKnownVideoEffect(matchName).mReuse);
    // All calls to the filter come before the first change to this component's own fields. A
    // filter that throws therefore leaves the name, the list of parameters and mFilter as they
    // were.
    const UTF16String displayName = inFilter->GetDisplayName();
    if (const ISequenceRef sequence = GetSequence()) inFilter->SetSequence(sequence);
    GiveToFilter(inFilter, params);
    if (!mPrivateData.IsEmpty()) inFilter->SetPrivateData(mPrivateData);

    // mFilter is still null here, so TakeParams doesn't hand the filter the same parameters a
    // second time.
    if (params != stored) TakeParams(params);
    SetDisplayName(displayName);
    mMatchName = matchName;
    mFilter = inFilter;
}

void VideoFilterComponent::CopyInit(const VideoFilterComponent& inSource)
{
    Component::CopyInit(inSource);
    mMatchName = inSource.mMatchName;
    mVideoFilterType = inSource.mVideoFilterType;
    mSequence = inSource.mSequence;
    // Asks the source's filter, if it has one, so the copy gets the data of now and not that of
    // the last load.
    mPrivateData = inSource.GetCurrentPrivateData();
    mPluginDependencies = inSource.mPluginDependencies;
    if (!inSource.mFilter) return;
    TryEffect([&] {
        const IVideoFilterRef filter = inSource.mFilter->Clone();
        // A filter that answers itself would be given the parameters of the copy and lose those of
        // the source.
        QELCORE_REQUIRE(filter != NULL && filter != inSource.mFilter, "A video filter has not copied itself.");
        const OnFailure takeBack([&] { TakeParamsFrom(filter); });
        GiveToFilter(filter, GetParams());
        if (!mPrivateData.IsEmpty()) filter->SetPrivateData(mPrivateData);
        // Set last, so a copy whose filter fails on the way has its parameters and data but no
        // filter.
        mFilter = filter;
    });
}

IComponentRef VideoFilterComponent::Clone() const { return MakeCopy(*this); }

void VideoFilterComponent::TakeParams(const ComponentParams& inParams)
{
    Component::TakeParams(inParams);
    if (mFilter) TryEffect([&] { GiveToFilter(mFilter, inParams); });
}

void VideoFilterComponent::GetThinParams(ComponentParams& ioParams)
{
    // Adds to what the list already holds. A volatile parameter may put itself in here instead of
    // a snapshot.
    for (const IComponentParamRef& param : GetParams()) ioParams.push_back(param->GetSnapshot());
}

ISequenceRef VideoFilterComponent::GetSequence() const { return mSequence.Get(); }

void VideoFilterComponent::SetSequence(const ISequenceRef& inSequence, bool inNotify)
{
    // The same sequence again sends no notice. Otherwise the notice comes last, so a listener that
    // asks for the sequence gets the new one.
    if (GetSequence() == inSequence) return;
    if (mFilter) TryEffectNoThrow([&] { mFilter->SetSequence(inSequence); });
    mSequence.Set(inSequence);
    if (inNotify) NotifyChanged();
}

IClipTrackItemRef VideoFilterComponent::GetClipTrackItem() const
{
    IClipTrackItemRef item;
    if (mFilter) TryEffect([&] { item = mFilter->GetClipTrackItem(); });
    return item;
}

void VideoFilterComponent::SetClipTrackItem(const IClipTrackItemRef& inClipTrackItem)
{
    // The component keeps no clip item of its own. Without a filter this does nothing, and
    // GetClipTrackItem answers null.
    if (mFilter) TryEffectNoThrow([&] { mFilter->SetClipTrackItem(inClipTrackItem); });
}

bool VideoFilterComponent::GetFilterFlag() const
{
    bool flag = false;
    if (mFilter) TryEffect([&] { flag = mFilter->GetFilterFlag(); });
    return flag;
}

void VideoFilterComponent::SetPrivateData(const ZB::BinaryData& inData)
{
    // Empty data leaves the old in place. SetVideoFilter hands the kept data to a filter that
    // comes later.
    if (!inData.IsEmpty()) mPrivateData = inData;
}

ZB::BinaryData VideoFilterComponent::GetCurrentPrivateData() const
{
    ZB::BinaryData data = mPrivateData;
    // The filter may have changed its data since it was given, so its own answer goes before the
    // kept copy.
    if (mFilter) TryEffect([&] { data = mFilter->GetPrivateData(); });
    return data;
}

void VideoFilterComponent::CollectLayerTrackIndices(std::set<SInt32>& ioIndices) const
{
    for (const IComponentParamRef& param : GetParams())
        IComponentParamPrivateRef(param)->CollectIndexReferences(ioIndices);
}

namespace {
struct SetSequence {
    VideoFilterComponentRef mComponent;
    ISequenceRef mNewSequence;
    ISequenceRef mOldSequence;
    void Do() { mComponent->SetSequence(mNewSequence, /*inNotify=*/true); }
    void Undo() { mComponent->SetSequence(mOldSequence, /*inNotify=*/true); }
};

struct SetVideoFilterComponentSequenceAction {
    VideoFilterComponentRef mComponent;
    ISequenceRef mSequence;
    void Commit(const ITransactionRef& inTransaction) const
    {
        // The old sequence is read at the commit and not when the action is made, so an undo
        // returns to the state just before this step.
        AddStep(inTransaction, SetSequence{mComponent, mSequence, mComponent->GetSequence()});
    }
};

using SetVideoFilterComponentClipTrackItemAction =
    SetValueAction<&VideoFilterComponent::GetClipTrackItem, &VideoFilterComponent::SetClipTrackItem>;
}

IActionRef VideoFilterComponent::CreateSetSequenceAction(const ISequenceRef& inSequence)
{
    return CreateAction(SetVideoFilterComponentSequenceAction{this, inSequence}, kNeedsNoDataLock);
}

IActionRef VideoFilterComponent::CreateSetClipTrackItemAction(const IClipTrackItemRef& inClipTrackItem)
{
    return CreateAction(SetVideoFilterComponentClipTrackItemAction(this, inClipTrackItem), kNeedsNoDataLock);
}

IActionRef VideoFilterComponent::CreateResetParamValuesAction(const TickTime& inTime, SInt32 inPreset,
                                                              bool inIgnoreEmpty)
{
    const auto actions = CompoundAction::Create();
    // The two counts can differ. With 5 parameters in the filter and 4 in the component, the
    // indices 0 to 3 are reset.
    const UInt32 count = std::min(mFilter->GetNumParameters(), GetParamCount());
    for (UInt32 index = 0; index < count; ++index)
        actions->AddAction(CreateResetParamAction(GetParam(index), mFilter, inTime, index));
    return actions;
}

void VideoFilterComponent::Serialize(StoredPart& ioPart)
{
    constexpr UInt32 kFirstWithPrivateData = 5;
    constexpr UInt32 kFirstWithPoints = 6;
    constexpr UInt32 kFirstWithDependencies = 7;
    const UInt32 version = ioPart.GetVersion();
    ioPart.RequireVersion(3, "VideoFilterComponent");
    Component::Serialize(ioPart);
    ioPart.Value("MatchName", mMatchName);
    ioPart.Value("VideoFilterType", mVideoFilterType);
    // Goes both ways: the current ID when writing, and the place for the stored one when reading,
    // which is put back below.
    UInt32 sequenceID = GetSequenceID();
    ioPart.Value("SequenceID", sequenceID);

    // The private data of one effect means nothing to the one that takes its place.
    const bool isReplaced = ioPart.IsReading() && RenameVideoEffect(mMatchName, mVideoFilterType);
    // Where nothing is read into it, for a version before 5 or a replaced effect, it still holds
    // what the component had, and the assignment below brings in nothing foreign.
    ZB::BinaryData privateData = GetCurrentPrivateData();
    if (version >= kFirstWithPrivateData && !isReplaced) ioPart.Value("ArdentisFilterPrivateData", privateData);
    if (version >= kFirstWithDependencies) SerializeEffectDependencies(ioPart, mFilter, mPluginDependencies);
    if (ioPart.IsWriting()) return;

    SetSequenceID(sequenceID);
    mPrivateData = privateData;
    // Version 5 and older get their Int64 parameters converted to points, each at its old index,
    // so the order that the filter is later fitted to stays. From version 6 on the loop ends at
    // once.
    for (UInt32 index = 0; version < kFirstWithPoints && index < GetParamCount(); ++index)
        if (const IComponentParamRef param = GetParam(index); param->GetType() == ZB::kParamType_Int64)
            ReplaceParam(index, ConvertOldPointParam(param));
}

void VideoFilterComponent::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    // Setting the ID to 0 makes this a single lookup.
    if (const UInt32 sequenceID = std::exchange(mSequence.mIDToFind, 0))
        SetSequence(ioContext.FindSequence(sequenceID), /*inNotify=*/false);
    if (mFilter) {
        // Needed even if a sequence was set above, since SetSequence returns early when the
        // sequence is the same and then tells the filter nothing.
        TryEffect([&] { mFilter->SetSequence(GetSequence()); });
        return;
    }
    if (FindFilter(inLoadSupport, mMatchName, mVideoFilterType)) return;
    // The stored name may lack the prefix of its family. Each prefix is put before it and tried
    // with the type of that family, and the first hit ends the search.
    for (const auto& [prefix, type] : kVideoFilterFamilies) {
        const auto matchName = ImmutableString::CreateDynamic(std::string(prefix) + mMatchName.c_str());
        if (FindFilter(inLoadSupport, matchName, type)) return;
    }
    // The name, type and parameters are still those that were read, so the component can be
    // written again without its filter.
    LogMissingEffect(inLoadSupport, ioContext, FindKnownVideoEffect(mMatchName).mMissing, mMatchName);
}

bool VideoFilterComponent::FindFilter(const IProjectLoadSupportRef& inLoadSupport, const ImmutableString& inMatchName,
                                      SInt32 inType)
{
    const SInt32 storedType = std::exchange(mVideoFilterType, inType); // it decides which parameters hold data
    TryEffect([&] {
        const IVideoFilterRef filter = inLoadSupport->FindVideoFilter(inMatchName);
        // A filter that answers to another name is passed over here, since SetVideoFilter would
        // refuse it.
        if (filter && filter->GetMatchName() == inMatchName) SetVideoFilter(filter, inMatchName);
    });
    // SetVideoFilter sets mFilter as its last step, so null means that the attempt failed or found
    // nothing. The stored type comes back for the next try.
    if (!mFilter) {
        mVideoFilterType = storedType;
        return false;
    }
    RestoreEffectDependencies(mFilter, mPluginDependencies, inLoadSupport, Ulvo::MakeString(mMatchName));
    return true;
}

}
