/*
 * Fits the stored parameters of a video effect to those that its filter has now, and builds the
 * actions that set or reset them. FitParamsToFilter is the main path: FindReusableParams picks a
 * stored parameter for each place of the filter, a reused one is described anew, and an empty
 * place gets a new parameter with the filter's default. The other functions attach the filter's
 * arbitrary data, and convert points from their old packed form.
 */
#include "FilterParams.h"
#include <CV/Component/IVideoFilterArbData.h>
#include <Component/Param/CreateComponentParam.h>
#include <Component/Param/IComponentParamPrivate.h>
#include <algorithm>

namespace CV {

namespace {
using Point = Ulvo::ParamPoint<double>;

/// The steps of setting up a parameter that depend on the type of its value.
template <class T> struct AddParameterToComponent {
    // Binary data and points have no range, so SetBounds compiles to nothing for them.
    static constexpr bool kHasBounds = !std::is_same_v<T, ZB::BinaryData> && !std::is_same_v<T, Point>;

    static void SetBounds(const IComponentParamRef& inParam, const IVideoFilterRef& inFilter, UInt32 inIndex)
    {
        if constexpr (kHasBounds) {
            // A bound can't pass the other one, so the lower one is set again in case the whole range has moved up.
            const IComponentParamPrivateRef param(inParam);
            ZB::ParamValue<T> lower, upper;
            inFilter->GetParameterRange(inIndex, lower, upper);
            // Going from 0..1 to 5..10, the first lower bound of 5 is stopped by the old upper
            // bound of 1. Once the upper one is 10, the second call gets 5 through.
            param->SetLowerBound(lower);
            param->SetUpperBound(upper);
            param->SetLowerBound(lower);
            const IComponentParamEditorRef editor(inParam);
            // The same two variables are reused for the UI range, so the real bounds must have
            // been set by now.
            inFilter->GetParameterUIRange(inIndex, lower, upper);
            editor->SetLowerUIBound(lower);
            editor->SetUpperUIBound(upper);
        }
    }

    static ZB::ParamValue<T> GetDefaultValue(const IVideoFilterRef& inFilter, UInt32 inIndex)
    {
        ZB::ParamValue<T> value;
        inFilter->GetParameterDefaultValue(inIndex, value);
        return value;
    }
};

// Copies what the filter says about a parameter, but sets neither its value nor its keyframes nor
// whether it varies in time. That is why it serves for reused parameters as well as new ones.
void DescribeParam(const IComponentParamRef& inParam, const IVideoFilterRef& inFilter, UInt32 inIndex)
{
    const IComponentParamPrivateRef param(inParam);
    param->SetName(ImmutableString::CreateDynamic(inFilter->GetParameterName(inIndex)), /*inNotify=*/false);
    SwitchOnParamTypeClass::SwitchOnType(
        inParam->GetType(), [&]<class T>() { AddParameterToComponent<T>::SetBounds(inParam, inFilter, inIndex); });
    param->SetDiscontinuousInterpolate(inFilter->GetParameterDiscontinuous(inIndex));
    const SInt32 controlType = inFilter->GetParameterControlType(inIndex);
    param->SetParameterControlType(controlType);
    if (controlType == kFilterControl_Group)
        param->SetParameterGroupControlType(inFilter->GetParameterGroupControlType(inIndex));
    // A filter without an ID for this place leaves the parameter's stored ID as it is.
    if (const SInt32 id = inFilter->GetParameterID(inIndex); id != kInvalidParameterID) param->SetParameterID(id);
}

IComponentParamRef CreateParamForFilter(const IVideoFilterRef& inFilter, UInt32 inIndex)
{
    const IComponentParamRef param = CreateVideoComponentParam(inFilter->GetParameterType(inIndex));
    DescribeParam(param, inFilter, inIndex);
    // A new parameter starts constant. Its default is set after DescribeParam, when the filter's
    // bounds are in place.
    IComponentParamPrivateRef(param)->SetTimeVarying(/*inTimeVarying=*/false, /*inNotify=*/false);
    SwitchOnParamTypeClass::SwitchOnType(param->GetType(), [&]<class T>() {
        IComponentParamEditorRef(param)->SetStartValue(AddParameterToComponent<T>::GetDefaultValue(inFilter, inIndex));
    });
    return param;
}

SInt32 GetParameterID(const IComponentParamRef& inParam)
{
    return IComponentParamPrivateRef(inParam)->GetParameterID();
}

// True if the stored list can be used as it is: same count, same types in the same order, and no
// conflicting IDs. Names are not compared.
bool ParamsMatchFilter(const ComponentParams& inParams, const IVideoFilterRef& inFilter, UInt32 inCount)
{
    if (inParams.size() != inCount) return false;
    for (UInt32 index = 0; index < inCount; ++index) {
        if (inParams[index]->GetType() != inFilter->GetParameterType(index)) return false;
        const SInt32 storedID = GetParameterID(inParams[index]);
        const SInt32 id = inFilter->GetParameterID(index);
        // IDs conflict only if both sides have one: 3 against 7 fails, but a missing ID against 7
        // passes.
        if (storedID != id && storedID != kInvalidParameterID && id != kInvalidParameterID) return false;
    }
    return true;
}

/// Hands stored parameters to the places of a filter, each at most once, and only to a place of its type.
class ParamMatcher {
public:
    ParamMatcher(const ComponentParams& inStored, const IVideoFilterRef& inFilter, UInt32 inCount)
        : mUnused(inStored), mPlaces(inCount), mFilter(inFilter)
    {
    }

    void MatchByPosition(std::size_t inCount)
    {
        // A swap leaves an empty entry in mUnused instead of closing the gap, so the positions of
        // the other parameters still hold for the next index.
        for (UInt32 index = 0; index < std::min({inCount, mUnused.size(), mPlaces.size()}); ++index)
            if (mUnused[index]->GetType() == mFilter->GetParameterType(index)) mPlaces[index].Swap(mUnused[index]);
    }

    /// An ID is the best evidence. Where one side has none the name decides, and where both have none, the order.
    void MatchByID()
    {
        // Each pass covers all places before the next begins. Otherwise a name could take a
        // parameter whose ID belongs to a later place.
        Match([](const IComponentParamRef& inParam, SInt32 inID, const UTF16String&) {
            return inID != kInvalidParameterID && GetParameterID(inParam) == inID;
        });
        Match([](const IComponentParamRef& inParam, SInt32 inID, const UTF16String& inName) {
            const bool lacksID = inID == kInvalidParameterID || GetParameterID(inParam) == kInvalidParameterID;
            return lacksID && !inName.empty() && inParam->GetName() == inName;
        });
        // The places left without an ID take the remaining parameters of their type that have none
        // either, the earliest first.
        Match([](const IComponentParamRef& inParam, SInt32 inID, const UTF16String&) {
            return inID == kInvalidParameterID && GetParameterID(inParam) == kInvalidParameterID;
        });
    }

    /// A place for which nothing was stored is empty.
    ComponentParams TakePlaces() { return std::move(mPlaces); }

private:
    using Test = bool (*)(const IComponentParamRef& inParam, SInt32 inID, const UTF16String& inName);
    void Match(Test inTest)
    {
        for (UInt32 index = 0; index < mPlaces.size(); ++index) {
            if (mPlaces[index]) continue;
            const SInt32 type = mFilter->GetParameterType(index);
            const SInt32 id = mFilter->GetParameterID(index);
            const UTF16String name = mFilter->GetParameterName(index);
            const auto found = std::ranges::find_if(mUnused, [&](const IComponentParamRef& inParam) {
                // Entries already handed out are empty and must be skipped before their type is
                // asked for.
                return inParam && inParam->GetType() == type && inTest(inParam, id, name);
            });
            if (found != mUnused.end()) mPlaces[index].Swap(*found);
        }
    }

    ComponentParams mUnused;
    ComponentParams mPlaces;
    // This refers to the caller's own reference, so the matcher must not outlive it.
    const IVideoFilterRef& mFilter;
};

ComponentParams FindReusableParams(const ComponentParams& inStored, const IVideoFilterRef& inFilter, ParamReuse inReuse)
{
    const UInt32 count = GetFilterParamCount(inFilter);
    // With nothing stored, all places are empty and the caller creates each parameter.
    if (inStored.empty()) return ComponentParams(count);
    // A list that fits is taken whole, whatever inReuse says. The matcher is only for lists that
    // differ from the filter.
    if (ParamsMatchFilter(inStored, inFilter, count)) return inStored;
    ParamMatcher matcher(inStored, inFilter, count);
    if (inReuse == ParamReuse::ByID) matcher.MatchByID();
    else matcher.MatchByPosition(inReuse == ParamReuse::FirstAlone ? 1 : count);
    return matcher.TakePlaces();
}

void ConvertOldCheckBox(const IComponentParamRef& inStored, const IComponentParamRef& inNew)
{
    const bool wasCheckBox = inStored->GetParameterControlType() == kFilterControl_CheckBoxOrData;
    if (!wasCheckBox || inStored->GetType() != ZB::kParamType_Int32 || inNew->GetType() != ZB::kParamType_Bool) return;
    // Any number but 0 counts as checked. Only the value at time zero is carried over, so
    // keyframes of the old parameter are not.
    const bool isChecked = GetParamValue<SInt32>(inStored, kTime_Zero) != 0;
    IComponentParamEditorRef(inNew)->SetStartValue(ZB::ParamValue<bool>(isChecked));
}

bool HoldsArbData(const IVideoFilterRef& inFilter, UInt32 inIndex, SInt32 inVideoFilterType)
{
    const SInt32 controlType = inFilter->GetParameterControlType(inIndex);
    switch (inVideoFilterType) {
    case kVideoFilterType_UW:
    case kVideoFilterType_YH: return controlType == kFilterControl_Data;
    case kVideoFilterType_OJ:
        // One of these control types can also mean a check box, so the type of the parameter has
        // to confirm that it holds data.
        return (controlType == kFilterControl_Data || controlType == kFilterControl_CheckBoxOrData) &&
               inFilter->GetParameterType(inIndex) == ZB::kParamType_ArbData;
    default: return false;
    }
}

Point UnpackOldPoint(SInt64 inPacked)
{
    constexpr double kFullSize = 6553600; // 100 percent, with 16 bits behind the point
    // The upper 32 bits are the first coordinate and the lower 32 the second, each cast to a
    // signed number before the division. Halves of 3276800 and -6553600 give 0.5 and -1.0.
    return {static_cast<SInt32>(inPacked >> 32) / kFullSize, static_cast<SInt32>(inPacked) / kFullSize};
}
}

// Returns one parameter for each place of the filter, in the filter's order. Reused ones are the
// stored objects themselves, not clones, so describing them changes them for everybody who holds
// them.
ComponentParams FitParamsToFilter(const ComponentParams& inStored, const IVideoFilterRef& inFilter, ParamReuse inReuse)
{
    ComponentParams params = FindReusableParams(inStored, inFilter, inReuse);
    for (UInt32 index = 0; index < params.size(); ++index) {
        if (params[index]) {
            DescribeParam(params[index], inFilter, index);
            continue;
        }
        // The matcher worked on a copy of the list, so inStored still has the old parameter at
        // this position. A check box that was stored as a number was turned down for its type, and
        // can hand its state to the new one here.
        params[index] = CreateParamForFilter(inFilter, index);
        if (inReuse == ParamReuse::ByPositionWithCheckBoxes && index < inStored.size())
            ConvertOldCheckBox(inStored[index], params[index]);
    }
    return params;
}

void AttachArbData(const ComponentParams& inParams, const IVideoFilterRef& inFilter, SInt32 inVideoFilterType)
{
    // The component and the filter may differ in their counts, so only places that both have are
    // visited.
    const std::size_t count = std::min<std::size_t>(inParams.size(), inFilter->GetNumParameters());
    for (UInt32 index = 0; index < count; ++index)
        if (HoldsArbData(inFilter, index, inVideoFilterType))
            IComponentParamPrivateRef(inParams[index])->SetArbitraryData(inFilter->GetParameterArbData(index));
}

IActionRef CreateResetParamAction(const IComponentParamRef& inParam, const IVideoFilterRef& inFilter,
                                  const TickTime& inTime, UInt32 inIndex)
{
    return SwitchOnParamTypeClass::SwitchOnType(inParam->GetType(), [&]<class T>() {
        const T value = AddParameterToComponent<T>::GetDefaultValue(inFilter, inIndex).GetValue();
        // A parameter that varies in time gets the default as a keyframe at inTime and keeps its
        // other keyframes. A constant one has its value set instead.
        return CreateSetOrKeyAction(inParam, ParamKeyframe<T>(inTime, value), inParam->IsTimeVarying());
    });
}

IActionRef CreateSetOrKeyAction(const IComponentParamRef& inParam, const ZB::KeyframeBase& inKeyframe,
                                bool inAsKeyframe)
{
    const IComponentParamEditorRef editor(inParam);
    if (!inAsKeyframe) return editor->CreateSetValueAction(inKeyframe);
    // A keyframe at exactly this time is updated, so no second one is added there.
    if (inParam->KeyframeExists(inKeyframe.mPosition)) return editor->CreateUpdateKeyframeAction(inKeyframe);
    return editor->CreateAddKeyframeAction(inKeyframe);
}

IComponentParamRef ConvertOldPointParam(const IComponentParamRef& inOldParam)
{
    using OldKeyframe = ZB::Keyframe<SInt64>;
    const IComponentParamRef param = CreatePointComponentParam();
    const IComponentParamPrivateRef direct(param);
    direct->SetName(ImmutableString::CreateDynamic(inOldParam->GetName()), /*inNotify=*/false);
    direct->SetTimeVarying(inOldParam->IsTimeVarying(), /*inNotify=*/false);
    direct->SetParameterControlType(kFilterControl_Point);
    // The cast is unchecked: the old parameter must hold 64-bit packed points, in its start value
    // and in its keyframes.
    const SInt64 start = static_cast<const OldKeyframe&>(*inOldParam->GetStartValue()).GetValue();
    IComponentParamEditorRef(param)->SetStartValue(ZB::PointParamValue(UnpackOldPoint(start)));

    ZB::KeyframeRange<SInt64, OldKeyframe> oldKeyframes;
    // The range runs from the lowest to the highest time, so keyframes before zero are taken too.
    inOldParam->GetKeyframeList(-kTime_Max, kTime_Max, oldKeyframes);
    ZB::KeyframeVector<ZB::PointKeyframe> keyframes;
    for (const OldKeyframe& oldKeyframe : oldKeyframes.mKeyframes) {
        ZB::PointKeyframe& keyframe = keyframes.mKeyframes.emplace_back();
        // Only the base part is assigned, since the value has another type and is unpacked
        // separately.
        static_cast<ZB::KeyframeBase&>(keyframe) = oldKeyframe; // time, modes and eases
        keyframe.mValue = UnpackOldPoint(oldKeyframe.mValue);
        // The path between two converted points is a straight line.
        keyframe.mSpatialMode = ZB::kfInterpolation_Linear;
        keyframe.mSpatialFlags = 0;
    }
    // Keyframes are handed over only if the parameter varies in time. A constant one keeps just
    // its start value, even if the old one still had keyframes.
    if (param->IsTimeVarying()) direct->AddKeyframeVector(keyframes);
    return param;
}

}
