/*
 * Sends each input channel to an output channel of its own choice: the entry at an input's index
 * is the number of its output. The assignment always follows the input channels, so whatever
 * changes these puts it back in order, and a caller sets its own assignment afterwards.
 * IsValidMapping guards both the setter and the reading of documents. The renderer receives the
 * assignment together with the number of adaptive channels and the parameters.
 */
#include <Component/Mixer/AudioPanProcessor.h>
#include <Component/Mixer/DirectAudioPanProcessor.h>
#include <Core/Action.h>
#include <algorithm>
#include <numeric>

namespace CV {

DirectAudioPanProcessor::DirectAudioPanProcessor(const PannerKind& inKind) : AudioPanProcessor(inKind)
{
    // The base constructor has filled the input channels by now but cannot reach this class's
    // overrides, so the first assignment is made here.
    AssignInOrder();
}

void DirectAudioPanProcessor::CopyInit(const AudioPanProcessor& inSource)
{
    AudioPanProcessor::CopyInit(inSource);
    // The cast relies on the source being of this class too, which holds for Clone, as it creates
    // the copy from the source's own class ID. The base goes first, and the assignment then
    // matches the copied input channels.
    mChannelAssignments = static_cast<const DirectAudioPanProcessor&>(inSource).mChannelAssignments;
}

void DirectAudioPanProcessor::AssignInOrder()
{
    mChannelAssignments.resize(mInputChannels.size());
    // Three input channels give 0, 1, 2. A former assignment is overwritten entirely, not just
    // extended.
    std::iota(mChannelAssignments.begin(), mChannelAssignments.end(), 0);
}

void DirectAudioPanProcessor::SetChannelTypes(ZB::AudioChannelType inInput, ZB::AudioChannelType inOutput)
{
    const UInt32 numInputChannels = ZB::GetAudioChannelCount(inInput);
    const UInt32 numOutputChannels = ZB::GetAudioChannelCount(inOutput);
    // With no more inputs than outputs, the assignment in order gives each input an output that
    // exists and that no other input has.
    QELCORE_REQUIRE(numInputChannels <= numOutputChannels);
    AudioPanProcessor::SetChannelTypes(inInput, inOutput);
    AssignInOrder();
}

void DirectAudioPanProcessor::SetInputChannels(const ZB::AudioChannelLayout& inChannels)
{
    AudioPanProcessor::SetInputChannels(inChannels);
    // The number of inputs may have changed, and the assignment needs exactly one entry for each.
    AssignInOrder();
}

bool DirectAudioPanProcessor::IsValidMapping(const ChannelAssignments& inAssignments) const
{
    if (inAssignments.empty() || inAssignments.size() != mInputChannels.size()) return false;
    // Numbers beyond the last output may repeat, as they meet in no channel. With six outputs, 0,
    // 6, 6 passes and 0, 1, 1 does not.
    const bool isUnique = std::ranges::all_of(inAssignments, [&](UInt32 inOutput) {
        return inOutput >= mOutputChannels.size() || std::ranges::count(inAssignments, inOutput) == 1;
    });
    QELCORE_ASSERT(isUnique, "Two input channels are assigned to one output channel.");
    return isUnique;
}

void DirectAudioPanProcessor::SetChannelAssignments(const ChannelAssignments& inAssignments)
{
    QELCORE_CONTRACT(IsValidMapping(inAssignments), "IsValidMapping()", qelcore::config::kOutputContractViolation);
    mChannelAssignments = inAssignments;
}

IActionRef DirectAudioPanProcessor::CreateSetChannelAssignAction(const ChannelAssignments& inAssignments)
{
    // The owner has to hear of it, or it would go on playing a file of the former sound.
    using DirectAudioPanProcessorSetChannelAssignAction =
        SetValueAction<&DirectAudioPanProcessor::GetChannelAssignments, &DirectAudioPanProcessor::SetChannelAssignments,
                       &DirectAudioPanProcessor::NotifyChanged>;
    return CreateAction(DirectAudioPanProcessorSetChannelAssignAction(this, inAssignments));
}

Result DirectAudioPanProcessor::CreateRenderer(const SN::IAudioRenderContextRef& inContext,
                                               SN::IAudioPanProcessorRef& outRenderer)
{
    QELCORE_REQUIRE(GetInputChannelType() != ZB::kAudioChannelType_None &&
                    GetOutputChannelType() != ZB::kAudioChannelType_None);
    return SN::SonariumFactory::CreateDirectAudioPanProcessorRenderer(inContext, GetFrameRate(), GetPanProcessorType(),
                                                                      mNumAdaptiveChannels, mChannelAssignments,
                                                                      GetRenderableParams(), outRenderer);
}

void DirectAudioPanProcessor::AppendHash(AudioHashAccumulator& ioHash, bool inForce)
{
    AudioPanProcessor::AppendHash(ioHash, inForce);
    AudioHashAccumulator own;
    // The assignment is hashed as well, since it changes the sound without changing a parameter.
    for (const UInt32 output : mChannelAssignments) own.AddValue(output);
    AppendParamHashes(own, inForce);
    AppendMixedHash(ioHash, own);
}

void DirectAudioPanProcessor::SerializeFields(StoredPart& ioPart)
{
    StoredPart part = ioPart.Section("DirectPanProcessor");
    part.RequireVersion(1, "DirectAudioPanProcessor");
    // The base's fields are read before the assignment, because ReadAssignments takes the expected
    // number of entries from the input channels.
    AudioPanProcessor::SerializeFields(part);
    // When reading, the count starts at 0, which is what ReadAssignments takes for no stored
    // assignment.
    auto count = static_cast<UInt32>(part.IsWriting() ? mChannelAssignments.size() : 0);
    part.Value("NumInputChannels", count);
    if (part.IsReading()) return ReadAssignments(part, count);
    for (UInt32 index = 0; index < count; ++index)
        part.Value(NumberedKey("AssignedChannel", index), mChannelAssignments[index]);
}

void DirectAudioPanProcessor::ReadAssignments(StoredPart& ioPart, UInt32 inCount)
{
    // This gives the list its size before entries are read into it, and is also the result when
    // none are stored between custom types.
    AssignInOrder();
    // Between explicit lists of channels, other writers store no assignment.
    if (inCount == 0 && mInputChannelType == ZB::kAudioChannelType_Custom) return;

    constexpr UInt32 kMaxChannels = 1024; // each key is searched for, so the count must not be the document's choice
    // The count has to match the input channels exactly. With one input, a stored count of 2 fails
    // here, no key is looked up, and the exception follows.
    bool isWhole = inCount == mChannelAssignments.size() && inCount <= kMaxChannels;
    // The first entry that cannot be read ends the loop and makes the whole assignment invalid.
    for (UInt32 index = 0; isWhole && index < inCount; ++index)
        isWhole = ioPart.Value(NumberedKey("AssignedChannel", index), mChannelAssignments[index]);
    if (!isWhole || !IsValidMapping()) throw exIllegalData(u"DirectAudioPanProcessor - invalid channel assignment");
}

}
