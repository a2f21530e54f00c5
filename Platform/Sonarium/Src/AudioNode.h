/*
 * Wraps a record of type T as a generator, a processor or a pan processor. Each node owns a
 * constant copy of its record, which others read back through GetRecord by naming its type. A
 * generator or processor used as it stands describes and does not render: asked for sound, it
 * calls ReportUnrenderedNode. Nodes that do render derive from AudioGeneratorNode and override
 * GetAudioData.
 */
#pragma once
#include <Sonarium/AudioGenerator.h>
#include <UlvoFoundation/Object.h>
#include <typeinfo>
#include <utility>

namespace SN {
// Answered by every node made here: the record of what it was given.
class IAudioNode : public Ulvo::UlvoUnknown {
public:
    static constexpr Ulvo::Guid kInterfaceID{"ACF4198E-B102-4316-BA12-44E98E3AB8B8"};
    virtual const void* GetRecord(const std::type_info& inType) const = 0; // null: of another type
};

template <class T> class AudioNodePart : public IAudioNode {
public:
    using Record = T;
    explicit AudioNodePart(Record inRecord) : mRecord(std::move(inRecord)) {}
    const void* GetRecord(const std::type_info& inType) const override
    {
        // The type must match exactly, base classes do not count, so the caller can cast the
        // pointer to T. It points into the node and is valid only while the node lives.
        return inType == typeid(Record) ? &mRecord : nullptr;
    }

protected:
    const Record mRecord;
};

void ReportUnrenderedNode();

// A generator that is described and not rendered, and the base of those that are: Node derives from it and has a sound
// of its own.
template <class T, class Node = void>
class AudioGeneratorNode : public IAudioGenerator, public IAudioTrackRenderableItem, public AudioNodePart<T> {
    ULVO_OBJECT(AudioGeneratorNode, IAudioGenerator, IAudioTrackRenderableItem, IAudioNode)
public:
    using AudioNodePart<T>::AudioNodePart;
    IAudioGeneratorRef Clone() const override
    {
        using Own = std::conditional_t<std::is_void_v<Node>, AudioGeneratorNode, Node>;
        // A rendering node names itself as Node, so the copy has its full type and not just this
        // base. Naming a class other than the object's own would make the cast invalid.
        return Ulvo::MakeObject<Own>(static_cast<const Own&>(*this));
    }
    bool IsSilent() const override { return false; }
    void StartRendering() override {}
    void SetRange(const TickTime& inStart, const TickTime& inEnd) override {}
    void GetAudioData(const TickTime& inTime, AudioBuffer& outBuffer, Ulvo::UInt32 inFlags) override
    {
        ReportUnrenderedNode();
        outBuffer.FillWithSilence();
    }

    void SetTimes(const TickTime& inStart, const TickTime& inEnd, const TickTime& inOrigin,
                  FrameRate inFrameRate) override
    {
        // AudioItemTimes aligns these to frames, so the getters can answer times that differ
        // slightly from the arguments.
        mTimes = {inStart, inEnd, inOrigin, inFrameRate};
    }
    TickTime GetStart() const override { return mTimes.mStart; }
    TickTime GetEnd() const override { return mTimes.mEnd; }
    TickTime GetOrigin() const override { return mTimes.mOrigin; }
    Ulvo::UInt32 GetFrameCount() const override { return mTimes.mFrameCount; }

private:
    AudioItemTimes mTimes;
};

template <class T> class AudioProcessorNode : public IAudioProcessor, public AudioNodePart<T> {
    ULVO_OBJECT(AudioProcessorNode, IAudioProcessor, IAudioNode)
public:
    using AudioNodePart<T>::AudioNodePart;
    void StartRendering() override {}
    // The buffer keeps its sound, whereas an unrendered generator fills its buffer with silence.
    void ProcessAudioData(const TickTime& inTime, AudioBuffer& ioBuffer) override { ReportUnrenderedNode(); }
};

template <class T> class AudioPanProcessorNode : public IAudioPanProcessor, public AudioNodePart<T> {
    ULVO_OBJECT(AudioPanProcessorNode, IAudioPanProcessor, IAudioNode)
public:
    using AudioNodePart<T>::AudioNodePart;
};
}
