/*
 * Declares node classes that join a record describing a piece of sound with the code that fills or
 * reads a buffer block by block. The base templates hold the record and do the common work; a
 * class here overrides StartRendering where it has something to prepare, and GetAudioData or
 * ProcessAudioData for the blocks themselves. What a class keeps beside its record is state of the
 * rendering, such as an offset, a filter or a delay.
 */
#pragma once
#include "AudioNode.h"
#include "ResamplerKernel.h"
#include <Sonarium/AudioSource.h>
#include <Sonarium/SonariumFactory.h>
#include <optional>

namespace SN {
// The nodes that deliver sound.
struct SilentTrackItem {}; // record of the items that fill the gaps of a track

// The record is a parameter so that the same silence can stand for different things: SilentNode
// for a silent renderer, SilentTrackItem for a gap in a track. IsSilentAudioTrackRenderableItem
// tells them apart by that type.
template <class Record> class SilentGenerator : public AudioGeneratorNode<Record, SilentGenerator<Record>> {
public:
    using AudioGeneratorNode<Record, SilentGenerator>::AudioGeneratorNode;
    bool IsSilent() const override { return true; }
    void GetAudioData(const TickTime& inTime, AudioBuffer& outBuffer, Ulvo::UInt32 inFlags) override
    {
        outBuffer.FillWithSilence();
    }
};

class StreamGenerator : public AudioGeneratorNode<AudioStreamNode, StreamGenerator>, public IOffsetablePreview {
    using Base = AudioGeneratorNode<AudioStreamNode, StreamGenerator>;
    ULVO_DERIVED_OBJECT(StreamGenerator, Base, IOffsetablePreview)
public:
    using Base::Base;
    void SetOffset(const TickTime& inOffset) override { mOffset = inOffset; }
    void GetAudioData(const TickTime& inTime, AudioBuffer& outBuffer, Ulvo::UInt32 inFlags) override;

private:
    TickTime mOffset;
};

class ContentGenerator : public AudioGeneratorNode<AudioContentNode, ContentGenerator> {
public:
    using AudioGeneratorNode::AudioGeneratorNode;
    void StartRendering() override;
    void GetAudioData(const TickTime& inTime, AudioBuffer& outBuffer, Ulvo::UInt32 inFlags) override;
};

class MulticamGenerator : public AudioGeneratorNode<AudioContentMulticamNode, MulticamGenerator> {
public:
    using AudioGeneratorNode::AudioGeneratorNode;
    void StartRendering() override;
    void GetAudioData(const TickTime& inTime, AudioBuffer& outBuffer, Ulvo::UInt32 inFlags) override;
};

class ClipGenerator : public AudioGeneratorNode<AudioClipNode, ClipGenerator> {
public:
    using AudioGeneratorNode::AudioGeneratorNode;
    void StartRendering() override;
    void GetAudioData(const TickTime& inTime, AudioBuffer& outBuffer, Ulvo::UInt32 inFlags) override;

private:
    std::optional<ResamplerKernel> mKernel; // made by the first block that needs it
};

class MeterProcessor : public AudioProcessorNode<AudioMeterNode> {
public:
    MeterProcessor(AudioMeterNode inRecord, const TickTime& inOutputDelay)
        : AudioProcessorNode(std::move(inRecord)), mOutputDelay(inOutputDelay)
    {
    }
    void StartRendering() override;
    void ProcessAudioData(const TickTime& inTime, AudioBuffer& ioBuffer) override;

private:
    // Copied when the node is made, so a later change of the delay in the context does not reach
    // it.
    const TickTime mOutputDelay;
    bool mHasStarted = false;
};
}
