/*
 * Answers for a renderable by handing each call to the one that GetAudioPart names, or with a
 * neutral value if there is none. A class with sound of its own overrides these methods; one that
 * wraps another can leave them as they are. It must not name itself as its part for a method that
 * it leaves so, since that method would then call itself without end.
 */
#include <CV/Audio/IAudioRenderable.h>

#include <CV/Core/Results.h>

namespace CV {

ZB::AudioChannelType IAudioRenderable::GetAudioChannelType() const
{
    const IAudioRenderableRef part = GetAudioPart();
    return part ? part->GetAudioChannelType() : ZB::kAudioChannelType_Mono;
}

UInt32 IAudioRenderable::GetNumAudioChannels() const
{
    const IAudioRenderableRef part = GetAudioPart();
    // One channel, to agree with the mono type above.
    return part ? part->GetNumAudioChannels() : 1;
}

ZB::AudioChannelLayout IAudioRenderable::GetAudioChannelLayout() const
{
    const IAudioRenderableRef part = GetAudioPart();
    return part ? part->GetAudioChannelLayout() : ZB::AudioChannelLayout();
}

FrameRate IAudioRenderable::GetAudioFrameRate() const
{
    const IAudioRenderableRef part = GetAudioPart();
    return part ? part->GetAudioFrameRate() : FrameRate();
}

UInt32 IAudioRenderable::GetPreroll() const
{
    const IAudioRenderableRef part = GetAudioPart();
    return part ? part->GetPreroll() : 0;
}

void IAudioRenderable::CollectSequenceSources(SequenceSourceMap& ioSources)
{
    if (const IAudioRenderableRef part = GetAudioPart()) part->CollectSequenceSources(ioSources);
}

UInt32 IAudioRenderable::GetNumberOfSourceFilesToBuild(UInt32 inMode, const SequenceSourceMap& inSources,
                                                       CountedSourceFileMap& ioCounted)
{
    const IAudioRenderableRef part = GetAudioPart();
    // Without a part, ioCounted stays untouched and there is nothing to build.
    return part ? part->GetNumberOfSourceFilesToBuild(inMode, inSources, ioCounted) : 0;
}

void IAudioRenderable::BuildSourceFiles(UInt32 inMode, const SequenceSourceMap& inSources, const ZB::IAbortRef& inAbort)
{
    if (const IAudioRenderableRef part = GetAudioPart()) part->BuildSourceFiles(inMode, inSources, inAbort);
}

UInt64 IAudioRenderable::GetSourceFileSize(SequenceSourceMap& ioSources)
{
    const IAudioRenderableRef part = GetAudioPart();
    return part ? part->GetSourceFileSize(ioSources) : 0;
}

Result IAudioRenderable::CopySourceFiles(SequenceSourceMap& ioSources, const UTF16String& inFolder)
{
    const IAudioRenderableRef part = GetAudioPart();
    // Having nothing to copy is no failure, so a caller that stops at the first error goes on.
    return part ? part->CopySourceFiles(ioSources, inFolder) : kResult_Success;
}

}
