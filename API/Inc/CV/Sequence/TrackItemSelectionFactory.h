#pragma once
#include <CV/Audio/ISourceFactory.h>
#include <CV/Clip/IChildClip.h>
#include <CV/Clip/IMasterClip.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ISequenceEditor.h>
#include <CV/Sequence/ITrackItem.h>
#include <CV/Sequence/ITrackItemSelection.h>
#include <vector>

namespace CV {

namespace TrackItemSelectionMode {
/// What becomes of a master clip that stands for a sequence.
enum Type : UInt32 {
    /// One item that plays the sequence, as for any other master clip.
    kTrackItemSelectionMode_Clip = 0,
    /// Copies of the sequence's own clip items, cut to the master clip's in and out points, and of the transitions that
    /// lie between these. They go onto the frames of another sequence when they are added to it.
    kTrackItemSelectionMode_SequenceItems = 1,
};
}

/// One of several master clips that are laid one after the other.
struct MasterClipSelectionStruct {
    IMasterClipRef mMasterClip;
    TrackItemSelectionMode::Type mSelectionMode = TrackItemSelectionMode::kTrackItemSelectionMode_Clip;
};

/// Makes selections of new items, for ISequenceEditor::CreateAddItemsAction.
///
/// The items are on no track. Their times and track indexes count from the selection's own start, and the video and
/// the audio of one source are linked. In and out points are moved onto whole frames of inFrameRate; a clip that has
/// no length then is left out, so a selection may come back empty. inSourceFactory is for audio and may be empty.
namespace TrackItemSelectionFactory {

/// In a list of track indexes: this source gets no item.
inline constexpr SInt32 kTrackIndex_LeaveOut = -1;

/// An empty selection.
ITrackItemSelectionRef CreateSelection();
/// A selection of these items themselves, wherever they are.
ITrackItemSelectionRef CreateSelection(const TrackItemList& inItems);

/// One item on track 0 that starts at the clip's in point, at the clip's own frame rate or at the given one.
ITrackItemSelectionRef CreateSelection(const IChildClipRef& inChildClip, const ISourceFactoryRef& inSourceFactory);
ITrackItemSelectionRef CreateSelection(const IChildClipRef& inChildClip, const FrameRate& inFrameRate,
                                       const ISourceFactoryRef& inSourceFactory);

/// A video and an audio item; one of the child clips may be empty. A positive inAudioOffset delays the audio, a
/// negative one the video, which starts on a frame. The audio may start between two, and keeps its offset when the
/// items are added. With kFrameRate_Zero the rate is that of the first clip.
ITrackItemSelectionRef CreateSelection(const IChildClipRef& inVideoChildClip, const IChildClipRef& inAudioChildClip,
                                       const ISourceFactoryRef& inSourceFactory, const TickTime& inAudioOffset,
                                       const FrameRate& inFrameRate);
/// The same with one audio track for each audio child clip. Without video the audio items are not linked.
ITrackItemSelectionRef CreateSelection(const IChildClipRef& inVideoChildClip,
                                       std::vector<IChildClipRef>& inAudioChildClips,
                                       const ISourceFactoryRef& inSourceFactory, const TickTime& inAudioOffset,
                                       const FrameRate& inFrameRate);
/// The same with an offset for each audio child clip. ioAudioOffsets is cut, or filled with zeros, to their number.
ITrackItemSelectionRef CreateSelection(const IChildClipRef& inVideoChildClip,
                                       std::vector<IChildClipRef>& inAudioChildClips,
                                       const ISourceFactoryRef& inSourceFactory, std::vector<TickTime>& ioAudioOffsets,
                                       const FrameRate& inFrameRate);

/// An item for each video clip and for each audio channel group of the master clip, each on a track of its own. The
/// earliest in point lands at zero. With inDetachFromMasterClip the items do not count as uses of the master clip.
ITrackItemSelectionRef CreateSelection(const IMasterClipRef& inMasterClip, FrameRate inFrameRate,
                                       const ISourceFactoryRef& inSourceFactory, bool inDetachFromMasterClip,
                                       TrackItemSelectionMode::Type inMode);
/// The same at inPosition, and of the chosen media types alone.
ITrackItemSelectionRef CreateSelection(const IMasterClipRef& inMasterClip, FrameRate inFrameRate,
                                       const ISourceFactoryRef& inSourceFactory, const TickTime& inPosition,
                                       bool inTakeVideo, bool inTakeAudio, bool inDetachFromMasterClip,
                                       TrackItemSelectionMode::Type inMode);
/// The same on chosen tracks: the lists have an entry for each video clip and each channel group, which may be
/// kTrackIndex_LeaveOut; those past a list's end keep their own index. inSequence, which may be empty, is where the
/// items will go. inMode has no effect.
ITrackItemSelectionRef CreateSelection(const IMasterClipRef& inMasterClip, FrameRate inFrameRate,
                                       const ISourceFactoryRef& inSourceFactory,
                                       const std::vector<SInt32>& inVideoTrackIndices,
                                       const std::vector<SInt32>& inAudioTrackIndices, const ISequenceRef& inSequence,
                                       bool inDetachFromMasterClip, TrackItemSelectionMode::Type inMode);

/// Several master clips, each from the first frame after the one before. Those that would make inSequence play itself
/// are left out, unless all would: then ISequenceEditor::QueryAddItems can tell the user why they are refused.
ITrackItemSelectionRef CreateSelection(const std::vector<MasterClipSelectionStruct>& inMasterClips,
                                       FrameRate inFrameRate, const ISourceFactoryRef& inSourceFactory,
                                       bool inTakeVideo, bool inTakeAudio, const ISequenceRef& inSequence,
                                       bool inDetachFromMasterClip);
ITrackItemSelectionRef CreateSelection(const std::vector<IMasterClipRef>& inMasterClips, FrameRate inFrameRate,
                                       const ISourceFactoryRef& inSourceFactory, bool inTakeVideo, bool inTakeAudio,
                                       const ISequenceRef& inSequence, bool inDetachFromMasterClip);

/// A new item at zero on track 0 that plays the given item's clip from inSourceIn to inSourceOut, in clip time. The
/// given item stays as it is. The two flags have no effect.
ITrackItemSelectionRef CreateSelectionFromSrcInAndOutPoint(const ITrackItemRef& inTrackItem,
                                                           const FrameRate& inFrameRate,
                                                           const ISourceFactoryRef& inSourceFactory, bool, bool,
                                                           const TickTime& inSourceIn, const TickTime& inSourceOut);
/// The same for a video and an audio item, either of which may be empty.
ITrackItemSelectionRef CreateSelectionFromSrcInAndOutPoint(const ITrackItemRef& inVideoTrackItem,
                                                           const ITrackItemRef& inAudioTrackItem,
                                                           const FrameRate& inFrameRate,
                                                           const ISourceFactoryRef& inSourceFactory,
                                                           const TickTime& inSourceIn, const TickTime& inSourceOut);

/// Makes items that span inSourceDuration last inDestinationDuration, by another speed or else by trimming one side,
/// and selects them. It changes the items themselves, which must be on no track. One of the two may be empty, and so
/// may inCompanionSelection: further audio items, which follow inAudioTrackItem.
ITrackItemSelectionRef Create4PointSelection(const ITrackItemRef& inVideoTrackItem,
                                             const ITrackItemRef& inAudioTrackItem,
                                             const ITrackItemSelectionRef& inCompanionSelection,
                                             const TickTime& inSourceDuration, const TickTime& inDestinationDuration,
                                             bool inChangeSpeed, SequenceTrimType inSideToTrim,
                                             const FrameRate& inFrameRate);

/// A selection of the same clip items, all in one link. Their track indexes are changed, so that the lowest video
/// track and the lowest audio track are 0; they must be on no track.
ITrackItemSelectionRef CreateLinkedSelection(const ITrackItemSelectionRef& inSelection);
/// A selection of the clip items of two lists, all in one link. Each gets the track index that stands at its place in
/// the matching list of indexes, if that reaches so far. They must be on no track.
ITrackItemSelectionRef CreateLinkedSelection(const TrackItemList& inItems, const TrackItemList& inMoreItems,
                                             const std::vector<SInt32>& inTrackIndices,
                                             const std::vector<SInt32>& inMoreTrackIndices);

}

}
