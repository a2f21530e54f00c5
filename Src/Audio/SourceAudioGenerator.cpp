/*
 * Lets one audio source file take part in rendering: it describes the file's sound, builds and
 * copies the file, and creates the renderer that reads it. CreateSourceAudioGenerator makes the
 * object, which holds the file twice, as a file for building and copying and as a source for the
 * format. CreateRenderer goes through CreateSourceFileRenderer, which can also be called without
 * such an object, and then sets the offset. Counting, building, sizing and copying ask IsComplete
 * anew at each call, so their answers change once the file is built.
 */
#include <Audio/AudioSourceFiles.h>
#include <Audio/SourceAudioGenerator.h>
#include <Audio/StackAudioRenderContextDescender.h>
#include <CV/Core/Results.h>
#include <Sonarium/AudioSource.h>
#include <Sonarium/SonariumFactory.h>

namespace CV {
namespace {

class SourceAudioGenerator final : public IAudioRenderable {
    ULVO_OBJECT(SourceAudioGenerator, IAudioRenderable)
public:
    SourceAudioGenerator(const SN::IAudioSourceFileRef& inFile, const TickTime& inOffset)
        : mFile(inFile), mSource(inFile), mOffset(inOffset)
    {
    }

    ZB::AudioChannelType GetAudioChannelType() const override { return mSource->GetChannelType(); }
    UInt32 GetNumAudioChannels() const override { return mSource->GetNumChannels(); }
    ZB::AudioChannelLayout GetAudioChannelLayout() const override { return mSource->GetChannels(); }
    FrameRate GetAudioFrameRate() const override { return mSource->GetFrameRate(); }
    void AccumulateHash(AudioHashAccumulator& ioHash, bool inForce) override {}

    UInt32 GetNumberOfSourceFilesToBuild(UInt32 inMode, const SequenceSourceMap& inSources,
                                         CountedSourceFileMap& ioCounted) override
    {
        return IsComplete(mFile) ? 0 : 1;
    }

    void BuildSourceFiles(UInt32 inMode, const SequenceSourceMap& inSources, const ZB::IAbortRef& inAbort) override
    {
        if (!IsComplete(mFile)) mFile->Build(inAbort, {});
    }

    UInt64 GetSourceFileSize(SequenceSourceMap& ioSources) override
    {
        return IsComplete(mFile) ? mFile->GetTotal() : 0;
    }

    Result CopySourceFiles(SequenceSourceMap& ioSources, const UTF16String& inFolder) override
    {
        // A file that is not complete is passed over and still counts as success, just as
        // GetSourceFileSize gives it 0 bytes.
        return IsComplete(mFile) ? AudioSourceFiles::CopyFile(mFile, inFolder) : kResult_Success;
    }

    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer) override
    {
        // Has to come before the renderer is made: it takes the context one level down, and at
        // depth 0 it first notes unannounced sound.
        const StackAudioRenderContextDescender descender(inContext);
        const Result result = CreateSourceFileRenderer(inContext, GetAudioFrameRate(), mFile, outRenderer);
        if (!ResultSucceeded(result)) return result;
        // A renderer without this interface is returned as it is, and mOffset then has no effect.
        if (const SN::IOffsetablePreviewRef preview(outRenderer); preview) preview->SetOffset(mOffset);
        return result;
    }

private:
    const SN::IAudioSourceFileRef mFile;
    const SN::IAudioSourceRef mSource;
    const TickTime mOffset;
};

}

IAudioRenderableRef CreateSourceAudioGenerator(const SN::IAudioSourceFileRef& inSource, const TickTime& inOffset)
{
    QELCORE_REQUIRE(inSource != NULL);
    return MakeObject<SourceAudioGenerator>(inSource, inOffset);
}

Result CreateSourceFileRenderer(const SN::IAudioRenderContextRef& inContext, const FrameRate& inFrameRate,
                                const SN::IAudioSourceFileRef& inSource, SN::IAudioGeneratorRef& outRenderer)
{
    constexpr SInt32 kAllChannels = -1;
    constexpr double kNormalSpeed = 1.0;
    return SN::SonariumFactory::CreateAudioStreamRenderer(inContext, inFrameRate, SN::IAudioSourceRef(inSource),
                                                          kAllChannels, kNormalSpeed, /*inOwner=*/{}, outRenderer);
}

}
