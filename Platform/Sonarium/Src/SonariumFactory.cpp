/*
 * Turns the arguments of each Create method into a record and wraps that in a node, which goes
 * back through the last parameter; no sound is computed here. Most methods go through Make and
 * leave the context alone. The track group methods do use it: one remembers its node under the
 * owner, and the other later finds and clones that node. The meter method reads the output delay
 * from it. Nodes are built from the inside out, since generators, processors and pan processors
 * are arguments of the nodes around them.
 */
#include "AudioNode.h"
#include "AudioRenderContext.h"
#include "RenderedNodes.h"
#include <Sonarium/AudioParam.h>
#include <Sonarium/Sonarium.h>
#include <Sonarium/SonariumFactory.h>
#include <Zephyrbase/TimeTransform.h>

namespace SN {
using Ulvo::InterfaceRef;
using Ulvo::MakeObject;
using Ulvo::Result;
namespace {
// Node::Record cannot be deduced, so callers name the node and give the record as a braced list.
// The values must stand in the order of the record's members: two neighbours of the same type that
// change places still compile, while a narrowing conversion does not. There is no failure path, so
// arguments have to be checked before the call.
template <class Node, class Ref> Result Make(Ref& outNode, typename Node::Record inRecord)
{
    outNode = MakeObject<Node>(std::move(inRecord));
    return Ulvo::kResult_Success;
}
}

// The condition is the constant false, so every call trips the assertion wherever assertions are
// active. It is told nothing about the node, and the call stack has to show which one it was.
void ReportUnrenderedNode() { QELCORE_ASSERT(false, "This audio node is not rendered."); }

// Gives the record of a node whose class the caller does not know, or null if the object is no
// audio node. The pointer has lost its type, so it may be cast only to the type that was asked
// for. It holds no reference either: the caller must keep the node for as long as it reads the
// record.
const void* FindNode(const Ulvo::UlvoUnknownRef& inNode, const std::type_info& inType)
{
    const InterfaceRef<IAudioNode> node(inNode);
    return node ? node->GetRecord(inType) : nullptr;
}

// Every call makes a new context. A track group and its later clones have to be given the same
// one, since the nodes are looked up there.
IAudioRenderContextRef SonariumFactory::CreateAudioRenderContext(const AudioRenderContextSettings& inSettings)
{
    return MakeObject<AudioRenderContext>(inSettings);
}

// The record has a channel layout but no frame rate, because SilentGenerator fills whatever buffer
// it is handed and silence is the same at any rate.
Result SonariumFactory::CreateSilentRenderer(const ZB::AudioChannelLayout& inChannels, IAudioGeneratorRef& outGenerator)
{
    return Make<SilentGenerator<SilentNode>>(outGenerator, {inChannels});
}

Result SonariumFactory::CreateAudioStreamRenderer(const Context& inContext, FrameRate inFrameRate,
                                                  const IAudioSourceRef& inSource, Ulvo::SInt32 inChannelIndex,
                                                  double inSpeed, const Ulvo::UlvoUnknownRef& inOwner,
                                                  IAudioGeneratorRef& outGenerator)
{
    // Checked before anything is made, so on this result outGenerator still holds what it held
    // before.
    if (!inSource) return kResult_InvalidArgument;
    return Make<StreamGenerator>(outGenerator, {inFrameRate, inSource, inChannelIndex, inSpeed, inOwner});
}

// The content's own frame rate comes before the master frame rate; both have the same type, so the
// compiler does not notice an exchange. The start and end are stored even if inHasBoundaries is
// false, and whoever reads them has to look at the flag too.
Result SonariumFactory::CreateAudioContentRenderer(const Context& inContext, FrameRate inFrameRate,
                                                   FrameRate inMasterFrameRate, const IAudioGeneratorRef& inGenerator,
                                                   bool inHasBoundaries, const TickTime& inStart, const TickTime& inEnd,
                                                   const Ulvo::UlvoUnknownRef& inOwner,
                                                   IAudioGeneratorRef& outGenerator)
{
    return Make<ContentGenerator>(
        outGenerator, {inFrameRate, inMasterFrameRate, inGenerator, inHasBoundaries, inStart, inEnd, inOwner});
}

// Takes the generators of all tracks together with the shared index of the selected one. The index
// is passed on without being read, so making the node does not settle which track is heard.
Result SonariumFactory::CreateAudioContentMulticamRenderer(const Context& inContext, FrameRate inFrameRate,
                                                           FrameRate inMasterFrameRate,
                                                           const AudioGenerators& inGenerators,
                                                           const SharedValue& inSelectedTrackIndex,
                                                           bool inHasBoundaries, const TickTime& inStart,
                                                           const TickTime& inEnd, IAudioGeneratorRef& outGenerator)
{
    return Make<MulticamGenerator>(outGenerator, {inFrameRate, inMasterFrameRate, inGenerators, inSelectedTrackIndex,
                                                  inHasBoundaries, inStart, inEnd});
}

Result SonariumFactory::CreateAudioClipRenderer(const Context& inContext, FrameRate inFrameRate,
                                                const ClipGenerators& inGenerators, ZB::AudioChannelType inChannelType,
                                                const TickTime& inStart, float inGain, double inRateFactor,
                                                IAudioGeneratorRef& outGenerator)
{
    return Make<ClipGenerator>(outGenerator, {inFrameRate, inGenerators, inChannelType, inStart, inGain, inRateFactor});
}

// Uses AudioGeneratorNode as it is, without a class from RenderedNodes.h, so the node mainly
// carries its record, which FindNode can give back. The processors and the pan processor must
// already exist, as the record takes them in finished form.
Result SonariumFactory::CreateRealtimeAudioClipTrackItemRenderer(
    const Context& inContext, FrameRate inFrameRate, const IAudioGeneratorRef& inGenerator,
    const AudioProcessors& inProcessors, const IAudioPanProcessorRef& inPanProcessor, double inEffectiveRate,
    FrameRate inClipFrameRate, const ZB::ITimeTransformRef& inTimeTransform, const TickTime& inPreroll,
    IAudioGeneratorRef& outGenerator)
{
    return Make<AudioGeneratorNode<RealtimeAudioClipTrackItemNode>>(
        outGenerator, {inFrameRate, inGenerator, inProcessors, inPanProcessor, inEffectiveRate, inClipFrameRate,
                       inTimeTransform, inPreroll});
}

// Differs from the realtime variant in what it records: direction, pitch, duration, playback speed
// and the in and out points, but no frame rate of the clip. The two flags stand side by side,
// backwards first and pitch second, and would compile the other way round as well.
Result SonariumFactory::CreateTimeAlteredAudioClipTrackItemRenderer(
    const Context& inContext, FrameRate inFrameRate, const IAudioGeneratorRef& inGenerator,
    const AudioProcessors& inProcessors, const IAudioPanProcessorRef& inPanProcessor, double inEffectiveRate,
    bool inPlaysBackwards, bool inMaintainsPitch, const ZB::ITimeTransformRef& inTimeTransform,
    const TickTime& inPreroll, const TickTime& inDuration, double inPlaybackSpeed, const TickTime& inInPoint,
    const TickTime& inOutPoint, IAudioGeneratorRef& outGenerator)
{
    return Make<AudioGeneratorNode<TimeAlteredAudioClipTrackItemNode>>(
        outGenerator,
        {inFrameRate, inGenerator, inProcessors, inPanProcessor, inEffectiveRate, inPlaysBackwards, inMaintainsPitch,
         inTimeTransform, inPreroll, inDuration, inPlaybackSpeed, inInPoint, inOutPoint});
}

// Outgoing comes before incoming both for the generators and for their origins. Four times follow
// one another in the record, outgoing origin, incoming origin, start and duration, and only their
// order tells them apart.
Result SonariumFactory::CreateAudioTransitionRenderer(const Context& inContext, FrameRate inFrameRate,
                                                      const Ulvo::UlvoUnknownRef& inTransition,
                                                      const IAudioGeneratorRef& inOutgoing,
                                                      const IAudioGeneratorRef& inIncoming,
                                                      const TickTime& inOutgoingOrigin,
                                                      const TickTime& inIncomingOrigin, const TickTime& inStart,
                                                      const TickTime& inDuration, IAudioGeneratorRef& outGenerator)
{
    return Make<AudioGeneratorNode<AudioTransitionNode>>(
        outGenerator,
        {inFrameRate, inTransition, inOutgoing, inIncoming, inOutgoingOrigin, inIncomingOrigin, inStart, inDuration});
}

// The items are passed on as they come, gaps included, for which
// CreateSilentAudioTrackRenderableItem makes silent items. inMutedBySolo is handed over unread, so
// muting is left to whoever reads the record.
Result SonariumFactory::CreateAudioClipTrackRenderer(
    const Context& inContext, FrameRate inFrameRate, const AudioItems& inItems, const Ulvo::UlvoUnknownRef& inTrack,
    const SharedValue& inMutedBySolo, const AudioProcessors& inProcessors, const IAudioPanProcessorRef& inPanProcessor,
    ZB::AudioChannelType inChannelType, const ZB::AudioChannelLayout& inChannels, IAudioGeneratorRef& outGenerator)
{
    return Make<AudioGeneratorNode<AudioClipTrackNode>>(
        outGenerator,
        {inFrameRate, inItems, inTrack, inMutedBySolo, inProcessors, inPanProcessor, inChannelType, inChannels});
}

// The sources are references to unknown objects, so nothing is checked here about what they are.
// The resulting generator fits the inInlet parameter of CreateAudioMixTrackRenderer and therefore
// has to be made first.
Result SonariumFactory::CreateAudioTrackInletRenderer(const Context& inContext, FrameRate inFrameRate,
                                                      const std::vector<Ulvo::UlvoUnknownRef>& inSources,
                                                      const ZB::AudioChannelLayout& inChannels,
                                                      IAudioGeneratorRef& outGenerator)
{
    return Make<AudioGeneratorNode<AudioTrackInletNode>>(outGenerator, {inFrameRate, inSources, inChannels});
}

// Like the clip track, but its sound comes from the one inlet generator instead of a list of
// items, and it records no channel type.
Result
SonariumFactory::CreateAudioMixTrackRenderer(const Context& inContext, FrameRate inFrameRate,
                                             const IAudioGeneratorRef& inInlet, const Ulvo::UlvoUnknownRef& inTrack,
                                             const SharedValue& inMutedBySolo, const AudioProcessors& inProcessors,
                                             const IAudioPanProcessorRef& inPanProcessor,
                                             const ZB::AudioChannelLayout& inChannels, IAudioGeneratorRef& outGenerator)
{
    return Make<AudioGeneratorNode<AudioMixTrackNode>>(
        outGenerator, {inFrameRate, inInlet, inTrack, inMutedBySolo, inProcessors, inPanProcessor, inChannels});
}

Result SonariumFactory::CreateAudioTrackGroupRenderer(
    const Context& inContext, FrameRate inFrameRate, const AudioGenerators& inGenerators,
    const DelayLists& inDependencies, const std::vector<TickTime>& inDelays, const ZB::AudioChannelLayout& inChannels,
    const Ulvo::UlvoUnknownRef& inOwner, IAudioGeneratorRef& outGenerator)
{
    // The three lists run in parallel: entry i of the dependencies and of the delays belongs to
    // generator i. Three generators need three lists of dependencies, even if some of them are
    // empty, and three delays.
    QELCORE_ASSERT(inDependencies.size() == inGenerators.size());
    QELCORE_ASSERT(inDelays.size() == inGenerators.size());
    const Result result = Make<AudioGeneratorNode<AudioTrackGroupNode>>(
        outGenerator, {inFrameRate, inGenerators, inDependencies, inDelays, inChannels, inOwner});
    // Done after Make, when outGenerator holds the new node. If inContext is null or is not an
    // AudioRenderContext, the group is still made, but CreateAudioTrackGroupRendererViaCloning
    // will not find it.
    if (const InterfaceRef<AudioRenderContext> context(inContext); context) context->Remember(inOwner, outGenerator);
    return result;
}

Result SonariumFactory::CreateAudioTrackGroupRendererViaCloning(const Context& inContext, FrameRate inFrameRate,
                                                                const Ulvo::UlvoUnknownRef& inOwner,
                                                                IAudioGeneratorRef& outGenerator)
{
    const InterfaceRef<AudioRenderContext> context(inContext);
    const IAudioGeneratorRef node = context ? context->Find(inOwner) : IAudioGeneratorRef();
    // An ordinary outcome and not a breakdown: no group of this owner was remembered, or there is
    // no context to ask. The caller then has to build the group with
    // CreateAudioTrackGroupRenderer. outGenerator is left untouched.
    if (!node) return kResult_NothingToClone;
    // The caller gets a clone, and the remembered node stays in the context for further requests.
    outGenerator = node->Clone();
    return Ulvo::kResult_Success;
}

Result SonariumFactory::CreateAudioFaderRenderer(const Context& inContext, FrameRate inFrameRate,
                                                 const AudioParams& inParams, IAudioProcessorRef& outProcessor)
{
    return Make<AudioProcessorNode<AudioFaderNode>>(outProcessor, {inFrameRate, inParams});
}

Result SonariumFactory::CreateAudioMeterRenderer(const Context& inContext, FrameRate inFrameRate,
                                                 const IAudioMeterSetterRef& inMeter, IAudioProcessorRef& outProcessor)
{
    // Made without Make, because MeterProcessor takes the output delay beside its record. The
    // delay is read once, here; without a context it is a default TickTime.
    outProcessor = MakeObject<MeterProcessor>(AudioMeterNode{inFrameRate, inMeter},
                                              inContext ? inContext->GetOutputDelay() : TickTime());
    return Ulvo::kResult_Success;
}

Result SonariumFactory::CreateAudioFilterRenderer(const Context& inContext, FrameRate inFrameRate,
                                                  const IAudioFilterRef& inFilter, const AudioParams& inParams,
                                                  IAudioProcessorRef& outProcessor)
{
    return Make<AudioProcessorNode<AudioFilterNode>>(outProcessor, {inFrameRate, inFilter, inParams});
}

// A send has a pan processor of its own, which must be made before it. The target is known only
// through inSend, an object whose type is not checked here.
Result SonariumFactory::CreateAudioSendRenderer(const Context& inContext, FrameRate inFrameRate,
                                                const Ulvo::UlvoUnknownRef& inSend, const AudioParams& inParams,
                                                const IAudioPanProcessorRef& inPanProcessor,
                                                IAudioProcessorRef& outProcessor)
{
    return Make<AudioProcessorNode<AudioSendNode>>(outProcessor, {inFrameRate, inSend, inParams, inPanProcessor});
}

Result SonariumFactory::CreateAudioChannelMatrixRenderer(const Context& inContext, FrameRate inFrameRate,
                                                         const ChannelMatrix& inMatrix,
                                                         IAudioProcessorRef& outProcessor)
{
    return Make<AudioProcessorNode<AudioChannelMatrixNode>>(outProcessor, {inFrameRate, inMatrix});
}

// The pan processor is an ingredient for the track, clip item and send methods, which take it as
// inPanProcessor. It goes out through its own kind of reference, so it cannot be put among the
// ordinary processors by mistake.
Result SonariumFactory::CreateAudioPanProcessorRenderer(const Context& inContext, FrameRate inFrameRate,
                                                        PanProcessorType inType, const AudioParams& inParams,
                                                        IAudioPanProcessorRef& outPanProcessor)
{
    return Make<AudioPanProcessorNode<AudioPanNode>>(outPanProcessor, {inFrameRate, inType, inParams});
}

Result SonariumFactory::CreateDirectAudioPanProcessorRenderer(
    const Context& inContext, FrameRate inFrameRate, PanProcessorType inType, Ulvo::SInt32 inNumAdaptiveChannels,
    const std::vector<Ulvo::UInt32>& inAssignments, const AudioParams& inParams, IAudioPanProcessorRef& outPanProcessor)
{
    return Make<AudioPanProcessorNode<DirectAudioPanNode>>(
        outPanProcessor, {inFrameRate, inType, inNumAdaptiveChannels, inAssignments, inParams});
}

// The input layout comes before the output layout. Both have the same type, so an exchange would
// compile and describe the opposite conversion.
Result SonariumFactory::CreateDefaultMultiChannelAudioPanProcessorRenderer(
    const Context& inContext, FrameRate inFrameRate, const std::vector<Ulvo::UInt32>& inAssignments,
    const AudioParams& inParams, const ZB::AudioChannelLayout& inInputChannels,
    const ZB::AudioChannelLayout& inOutputChannels, IAudioPanProcessorRef& outPanProcessor)
{
    return Make<AudioPanProcessorNode<MultiChannelAudioPanNode>>(
        outPanProcessor, {inFrameRate, inAssignments, inParams, inInputChannels, inOutputChannels});
}

// Gives callers an object to pass as inPanProcessor even where there is no panning to describe. It
// therefore records the channels and neither parameters nor a frame rate.
Result SonariumFactory::CreateNoneAudioPanProcessorRenderer(const Context& inContext,
                                                            const ZB::AudioChannelLayout& inChannels,
                                                            IAudioPanProcessorRef& outPanProcessor)
{
    return Make<AudioPanProcessorNode<NoneAudioPanNode>>(outPanProcessor, {inChannels});
}

IAudioTrackRenderableItemRef CreateSilentAudioTrackRenderableItem(const TickTime& inStart, const TickTime& inEnd,
                                                                  FrameRate inFrameRate)
{
    const auto item = MakeObject<SilentGenerator<SilentTrackItem>>(SilentTrackItem());
    // The record is empty and serves only as a mark, so the times have to be set on the node
    // itself before it is handed out.
    item->SetTimes(inStart, inEnd, qelmediatypes::kTime_Zero, inFrameRate);
    return item;
}

// Goes by the type of the record and not by IsSilent. A generator from CreateSilentRenderer is
// silent too, but carries a SilentNode and so gives false.
bool IsSilentAudioTrackRenderableItem(const IAudioTrackRenderableItemRef& inItem)
{
    return GetNode<SilentTrackItem>(inItem) != nullptr;
}
}
