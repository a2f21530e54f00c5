#pragma once
#include <CV/Audio/ISourceFactory.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItem.h>
#include <CV/Sequence/ITransition.h>
#include <CV/Sequence/IVideoTransitionTrackItem.h>

/// Makes items that are on no track yet. Clips and transitions start at zero. The duration of a transition has to be
/// above zero, and its inAlignment says where its cut lies: from 0 at its start to 1 at its end.
namespace CV::TrackItemFactory {

/// An item as long as the clip; empty for a clip without duration. inFrameRate has no effect.
/// The source factory is for audio and may be empty.
IClipTrackItemRef CreateClipTrackItem(const IChildClipRef& inChildClip, const FrameRate& inFrameRate,
                                      const ISourceFactoryRef& inSourceFactory, UInt32 inTrackIndex);

/// A video or an audio item, whichever the effect is for.
ITransitionTrackItemRef CreateTransitionTrackItem(const ITransitionRef& inTransition, const TickTime& inDuration,
                                                  float inAlignment);
/// An item of a video effect, with the given settings. Without private data it gets that of the effect.
ITransitionTrackItemRef CreateTransitionTrackItem(const ITransitionRef& inTransition,
                                                  const OfflineVideoTransitionData& inData, const TickTime& inDuration,
                                                  float inAlignment);
/// An item that names its effect, but has none until the pass after a load finds it.
ITransitionTrackItemRef CreateTransitionTrackItem(const ImmutableString& inMatchName, const TickTime& inDuration,
                                                  float inAlignment, const Guid& inMediaType);
/// An item without an effect and without names.
ITransitionTrackItemRef CreateDummyTransitionTrackItem(const Guid& inMediaType, const TickTime& inDuration,
                                                       float inAlignment);

/// What stands for a clip item or a transition item, in the place where that is now.
IFeedbackTrackItemRef CreateFeedbackTrackItem(const ITrackItemRef& inSourceItem);

}
