#pragma once
#include <CV/Core/Types.h>
#include <CV/Sequence/ISequence.h>
#include <Zephyrbase/AudioChannels.h>

/// Makes empty sequences: without clip tracks, in no project, with the ID 0. A source factory may be empty; the preview
/// settings are not read.
///
/// With inIsOwnRoot the sequence is edited on its own and can never join a project. Each time it is asked for its
/// executor it makes a new one, so its edits are done and announced but not kept for undo. Without the flag, file it in
/// a bin by MasterClipFactory::CreateMasterClip before you edit it: outside a project an edit sends no message,
/// so a cut list or preview ID that was asked for earlier stays as it was until the sequence is filed. That holds for
/// ISequence::Clone too.
namespace CV::SequenceFactory {

/// inChannelCount says how many of sixteen channels are in use; every other channel type has a fixed count.
ISequenceRef CreateSequence(const UTF16String& inName, const FrameRate& inVideoFrameRate, const ParamRect& inFrameRect,
                            const PixelAspectRatio& inPixelAspectRatio, FieldType inFieldType,
                            const FrameRate& inAudioFrameRate, ZB::AudioChannelType inChannelType,
                            SInt32 inChannelCount, const ISourceFactoryRef& inSourceFactory,
                            const IVideoPreviewCompileSettingsRef& inPreviewSettings, bool inIsOwnRoot);

/// The master track gets the channels of inChannels.
ISequenceRef CreateSequence(const UTF16String& inName, const FrameRate& inVideoFrameRate, const ParamRect& inFrameRect,
                            const PixelAspectRatio& inPixelAspectRatio, FieldType inFieldType,
                            const FrameRate& inAudioFrameRate, const ZB::AudioChannelLayout& inChannels,
                            const ISourceFactoryRef& inSourceFactory,
                            const IVideoPreviewCompileSettingsRef& inPreviewSettings, bool inIsOwnRoot);

/// A sequence without an audio track group.
ISequenceRef CreateSequence(const UTF16String& inName, const FrameRate& inVideoFrameRate, const ParamRect& inFrameRect,
                            const PixelAspectRatio& inPixelAspectRatio, FieldType inFieldType);

/// Of sixteen channels, eight are in use.
ISequenceRef CreateSequence(const UTF16String& inName, const FrameRate& inVideoFrameRate, const ParamRect& inFrameRect,
                            const PixelAspectRatio& inPixelAspectRatio, FieldType inFieldType,
                            const FrameRate& inAudioFrameRate, ZB::AudioChannelType inChannelType,
                            const ISourceFactoryRef& inSourceFactory,
                            const IVideoPreviewCompileSettingsRef& inPreviewSettings, bool inIsOwnRoot);

/// Takes the video and audio settings of inSequence, which must have both track groups, and nothing else of it.
ISequenceRef CreateSequence(const UTF16String& inName, const ISequenceRef& inSequence,
                            const ISourceFactoryRef& inSourceFactory, bool inIsOwnRoot);

}
