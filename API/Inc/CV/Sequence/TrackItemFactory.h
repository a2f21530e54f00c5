#pragma once
#include <CV/Core/Types.h>
#include <CV/Sequence/IVideoTransitionTrackItem.h>

namespace CV {
namespace TrackItemFactory { // new items on no track, from zero to their duration. inAlignment: from 0 to 1
IClipTrackItemRef CreateClipTrackItem(const IChildClipRef& inChildClip, const FrameRate& inFrameRate,
                                      const ISourceFactoryRef& inSourceFactory, UInt32 inTrackIndex);
// empty for a clip without duration. The frame rate has no effect
ITransitionTrackItemRef CreateTransitionTrackItem(const ITransitionRef& inTransition, const TickTime& inDuration,
                                                  float inAlignment);
ITransitionTrackItemRef CreateTransitionTrackItem(const ITransitionRef& inTransition,
                                                  const OfflineVideoTransitionData& inData, const TickTime& inDuration,
                                                  float inAlignment);
ITransitionTrackItemRef CreateTransitionTrackItem(const ImmutableString& inMatchName, const TickTime& inDuration,
                                                  float inAlignment, const Guid& inMediaType);
ITransitionTrackItemRef CreateDummyTransitionTrackItem(const Guid& inMediaType, const TickTime& inDuration,
                                                       float inAlignment); // these two without an effect
IFeedbackTrackItemRef CreateFeedbackTrackItem(const ITrackItemRef& inSourceItem);
}
}
