/*
 * Makes audio files for tests from a formula instead of stored sound: when the file is read, a
 * callback computes each requested sample from its channel and frame number.
 */
#pragma once
#include <Sonarium/AudioSource.h>
#include <UlvoFoundation/TestFolder.h>
#include <gtest/gtest.h>
#include <utility>

// A file whose sample in a channel is inGetSample(channel, frame); not built yet.
template <class GetSample>
Ulvo::InterfaceRef<SN::AudioFile>
MakeTestAudioFile(const Ulvo::UTF16String& inPath, Ulvo::UInt32 inNumChannels, Ulvo::SInt64 inNumFrames,
                  GetSample inGetSample, qelmediatypes::FrameRate inFrameRate = qelmediatypes::kFrameRate_Audio48000)
{
    const SN::AudioFileInfo info{inPath, inFrameRate, ZB::AudioChannelLayout(inNumChannels),
                                 qelmediatypes::TickTime(inNumFrames, inFrameRate)};
    // inGetSample is copied into the callback, but whatever it captured by reference must outlive
    // the file.
    return Ulvo::MakeObject<SN::AudioFile>(
        info, [=](const qelmediatypes::TickTime& inTime, SN::AudioBuffer& outBuffer) {
            // Frames are not checked against inNumFrames, so inGetSample must cope with any frame
            // that is requested.
            for (Ulvo::UInt32 i = 0; i < outBuffer.GetNumChannels(); ++i)
                for (Ulvo::UInt32 k = 0; k < outBuffer.GetBufferSize(); ++k)
                    outBuffer.GetChannel(i)[k] = inGetSample(i, inTime.ToFrame64(inFrameRate) + k);
            return 0;
        });
}
