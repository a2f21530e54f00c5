#include "Sound.h"
#include <mutex>

using namespace CV;

namespace {

void Append(Shots inShots, Shots& ioShots) { ioShots.insert(ioShots.end(), inShots.begin(), inShots.end()); }

/// What a clip plays of its contents, since its in point.
Shots FindClipSounds(const SN::IAudioGeneratorRef& inClip, const ZB::ITimeTransformRef& inTimeTransform,
                     const TickTime& inTime)
{
    Shots shots = FindSounds(inClip, inTimeTransform->TransformTime(inTime, /*inFirstOnly=*/false));
    for (Shot& shot : shots) shot.mSpeed *= inTimeTransform->GetSpeed(inTime);
    return shots;
}

/// Reads the model while it has the data lock. An edit takes that away at any time, and waits here for the end.
class Reader : public IDataLockClient, public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(Reader, IDataLockClient, Ulvo::IWeakReferenceCapable)
public:
    void LockLost() override
    {
        const std::lock_guard end(mReading);
        mHasLostLock = true;
    }
    std::mutex mReading; // taken after the data lock, never before: Lock may wait for a LockLost that waits for this
    bool mHasLostLock = false;
};

/// Gives the lock back also after an exception, which would else keep other readers out until the next edit.
struct Unlocker {
    ~Unlocker() { mDataLock->Unlock(mLockID); }
    const IDataLockRef& mDataLock;
    const UInt32 mLockID;
};

}

SN::IAudioGeneratorRef MakeAudioGraph(const ISequenceRef& inSequence, const IDataLockRef& inDataLock)
{
    const auto reader = MakeObject<Reader>();
    UInt32 lockID = 0;
    if (!inDataLock->Lock(reader, lockID)) return {}; // an edit has it
    const Unlocker unlocker{inDataLock, lockID};
    const std::lock_guard reading(reader->mReading);
    return reader->mHasLostLock ? SN::IAudioGeneratorRef() : MakeAudioGraph(inSequence);
}

SN::IAudioGeneratorRef MakeAudioGraph(const ISequenceRef& inSequence)
{
    SN::AudioRenderContextSettings settings;
    settings.mIsRealtime = true;
    const SN::IAudioRenderContextRef context = SN::SonariumFactory::CreateAudioRenderContext(settings);
    SN::IAudioGeneratorRef graph;
    IAudioRenderableRef(inSequence->GetTrackGroup(kMediaType_Audio))->CreateRenderer(context, graph);
    context->FinishBuilding();
    return graph;
}

Shots FindSounds(const SN::IAudioGeneratorRef& inGraph, const TickTime& inTime)
{
    Shots shots;
    const auto play = [&](const SN::IAudioGeneratorRef& inGenerator, const TickTime& inItsTime) {
        Append(FindSounds(inGenerator, inItsTime), shots);
    };
    if (const auto* const mix = SN::GetNode<SN::AudioTrackGroupNode>(inGraph)) {
        for (const SN::IAudioGeneratorRef& track : mix->mGenerators) play(track, inTime);
    } else if (const auto* const track = SN::GetNode<SN::AudioClipTrackNode>(inGraph)) {
        if (*track->mMutedBySolo) return shots;
        for (const SN::IAudioTrackRenderableItemRef& item : track->mItems)
            if (item->GetStart() <= inTime && inTime < item->GetEnd())
                play(SN::IAudioGeneratorRef(item), inTime - item->GetOrigin());
    } else if (const auto* const transition = SN::GetNode<SN::AudioTransitionNode>(inGraph)) {
        play(transition->mOutgoing, transition->mStart + inTime - transition->mOutgoingOrigin);
        Shots incoming = FindSounds(transition->mIncoming, transition->mStart + inTime - transition->mIncomingOrigin);
        if (!shots.empty() && !incoming.empty()) incoming.front().mIsMixedIn = true;
        Append(incoming, shots);
    } else if (const auto* const item = SN::GetNode<SN::RealtimeAudioClipTrackItemNode>(inGraph)) {
        return FindClipSounds(item->mGenerator, item->mTimeTransform, inTime);
    } else if (const auto* const altered = SN::GetNode<SN::TimeAlteredAudioClipTrackItemNode>(inGraph)) {
        return FindClipSounds(altered->mGenerator, altered->mTimeTransform, inTime);
    } else if (const auto* const clip = SN::GetNode<SN::AudioClipNode>(inGraph)) {
        for (const auto& [content, channels] : clip->mGenerators) play(content, inTime);
    } else if (const auto* const content = SN::GetNode<SN::AudioContentNode>(inGraph)) {
        // The start counts in the file, which the user may play at another speed than its own.
        const auto* const stream = SN::GetNode<SN::AudioStreamNode>(content->mGenerator);
        const TickTime start = stream ? content->mStart / stream->mSpeed : content->mStart;
        const TickTime time = content->mHasBoundaries ? start + inTime : inTime;
        // A renderer goes on to the AudioStreamNode, and reads its source.
        if (const IContentRef take(content->mOwner); take) shots.push_back({take->GetName(), time});
        else play(content->mGenerator, time); // a nested sequence
    } else if (const auto* const cameras = SN::GetNode<SN::AudioContentMulticamNode>(inGraph)) {
        const auto selected = static_cast<std::size_t>(*cameras->mSelectedTrackIndex);
        if (selected < cameras->mGenerators.size())
            play(cameras->mGenerators[selected], cameras->mHasBoundaries ? cameras->mStart + inTime : inTime);
    }
    return shots;
}
