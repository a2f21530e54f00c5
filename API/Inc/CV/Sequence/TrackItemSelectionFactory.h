#pragma once
#include <CV/Core/Types.h>
#include <CV/Sequence/ISequenceEditor.h>
#include <CV/Sequence/ITrackItem.h>
#include <vector>

namespace CV {
namespace TrackItemSelectionMode {
enum Type : UInt32 {
    kTrackItemSelectionMode_Clip = 0,
    kTrackItemSelectionMode_SequenceItems = 1
}; // 1: a sequence as copies of its items
}

struct MasterClipSelectionStruct {
    IMasterClipRef mMasterClip;
    TrackItemSelectionMode::Type mSelectionMode = TrackItemSelectionMode::kTrackItemSelectionMode_Clip;
};

// Selections of new items that are on no track yet: times and track indexes count from the selection's own start. What one source gives is linked
namespace TrackItemSelectionFactory {
ITrackItemSelectionRef CreateSelection(); // empty
ITrackItemSelectionRef CreateSelection(const IChildClipRef& inChildClip, const ISourceFactoryRef& inSourceFactory);
ITrackItemSelectionRef CreateSelection(const IChildClipRef& inChildClip, const FrameRate& inFrameRate,
                                       const ISourceFactoryRef& inSourceFactory);
ITrackItemSelectionRef CreateSelection(const IChildClipRef& inVideoChildClip, const IChildClipRef& inAudioChildClip,
                                       const ISourceFactoryRef& inSourceFactory, const TickTime& inAudioOffset,
                                       const FrameRate& inFrameRate);
ITrackItemSelectionRef CreateSelection(const IChildClipRef& inVideoChildClip,
                                       std::vector<IChildClipRef>& inAudioChildClips,
                                       const ISourceFactoryRef& inSourceFactory, const TickTime& inAudioOffset,
                                       const FrameRate& inFrameRate);
ITrackItemSelectionRef CreateSelection(const IChildClipRef& inVideoChildClip,
                                       std::vector<IChildClipRef>& inAudioChildClips,
                                       const ISourceFactoryRef& inSourceFactory, std::vector<TickTime>& ioAudioOffsets,
                                       const FrameRate& inFrameRate); // resized to the number of clips
ITrackItemSelectionRef CreateSelection(const IMasterClipRef& inMasterClip, FrameRate inFrameRate,
                                       const ISourceFactoryRef& inSourceFactory, bool inDetachFromMasterClip,
                                       TrackItemSelectionMode::Type inMode);
ITrackItemSelectionRef CreateSelection(const IMasterClipRef& inMasterClip, FrameRate inFrameRate,
                                       const ISourceFactoryRef& inSourceFactory, const TickTime& inPosition,
                                       bool inTakeVideo, bool inTakeAudio, bool inDetachFromMasterClip,
                                       TrackItemSelectionMode::Type inMode);
ITrackItemSelectionRef CreateSelection(const IMasterClipRef& inMasterClip, FrameRate inFrameRate,
                                       const ISourceFactoryRef& inSourceFactory,
                                       const std::vector<SInt32>& inVideoTrackIndices,
                                       const std::vector<SInt32>& inAudioTrackIndices, const ISequenceRef& inSequence,
                                       bool inDetachFromMasterClip, TrackItemSelectionMode::Type); // -1: not that one
// Several, one after the other
ITrackItemSelectionRef CreateSelection(const std::vector<MasterClipSelectionStruct>& inMasterClips,
                                       FrameRate inFrameRate, const ISourceFactoryRef& inSourceFactory,
                                       bool inTakeVideo, bool inTakeAudio, const ISequenceRef& inSequence,
                                       bool inDetachFromMasterClip);
ITrackItemSelectionRef CreateSelection(const std::vector<IMasterClipRef>& inMasterClips, FrameRate inFrameRate,
                                       const ISourceFactoryRef& inSourceFactory, bool inTakeVideo, bool inTakeAudio,
                                       const ISequenceRef& inSequence, bool inDetachFromMasterClip);
ITrackItemSelectionRef CreateSelectionFromSrcInAndOutPoint(const ITrackItemRef& inTrackItem,
                                                           const FrameRate& inFrameRate,
                                                           const ISourceFactoryRef& inSourceFactory, bool, bool,
                                                           const TickTime& inSourceIn, const TickTime& inSourceOut);
ITrackItemSelectionRef CreateSelectionFromSrcInAndOutPoint(const ITrackItemRef& inVideoTrackItem,
                                                           const ITrackItemRef& inAudioTrackItem,
                                                           const FrameRate& inFrameRate,
                                                           const ISourceFactoryRef& inSourceFactory,
                                                           const TickTime& inSourceIn, const TickTime& inSourceOut);
// Changes the items it is given, and selects them: made to last inDestinationDuration, by another speed or by a trim
ITrackItemSelectionRef Create4PointSelection(const ITrackItemRef& inVideoTrackItem,
                                             const ITrackItemRef& inAudioTrackItem,
                                             const ITrackItemSelectionRef& inCompanionSelection,
                                             const TickTime& inSourceDuration, const TickTime& inDestinationDuration,
                                             bool inChangeSpeed, SequenceTrimType inSideToTrim,
                                             const FrameRate& inFrameRate);
ITrackItemSelectionRef
CreateLinkedSelection(const ITrackItemSelectionRef& inSelection); // the same items, all linked, the lowest tracks now 0
ITrackItemSelectionRef CreateLinkedSelection(const TrackItemList& inItems, const TrackItemList& inMoreItems,
                                             const std::vector<SInt32>& inTrackIndices,
                                             const std::vector<SInt32>& inMoreTrackIndices);
}
}
