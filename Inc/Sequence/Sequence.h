#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ISequenceEditor.h>
#include <CV/Video/IVideoSegments.h>
#include <Core/Node.h>
#include <Core/ProjectPasses.h>
#include <Core/UniqueSerializeableMixin.h>
#include <Marker/DVDMarkerOwner.h>
#include <Marker/MarkerOwner.h>
#include <Sequence/ISequencePrivate.h>
#include <Sequence/Track/ClipTrack.h>
#include <Sequence/Track/TrackGroup.h>
#include <Sequence/Track/TrackItem.h>
#include <Sequence/Track/TrackItemInfo.h>
#include <Sequence/TrackItemGroup/PersistentGroupContainer.h>
#include <UlvoFoundation/Object.h>
#include <Zephyrbase/Cutlist.h>
#include <map>
#include <string>
#include <utility>
#include <vector>

namespace CV {
class TrackItemGroup;
using TrackItemGroupRef = InterfaceRef<TrackItemGroup>;
class TrackItemSelection;
using TrackItemSelectionRef = InterfaceRef<TrackItemSelection>;

/// A timeline. It owns its track groups, one for each media type, which hold the items and the settings; the links and
/// persistent groups among those items; its markers; and the current selection. It turns what its parts announce into
/// messages of its own, answers what an edit would do (Src/Sequence/Query), and builds the actions; what these do is in
/// Src/Sequence/Action. It belongs to the main thread and has no lock.
class Sequence : public ISequence,
                 public ISequencePrivate,
                 public ISequenceEditor,
                 public ISerializeable,
                 public IVideoSegments,
                 public ZB::IRenderableCutlistProvider,
                 public Node,
                 public PersistentGroupContainer,
                 public MarkerOwner,
                 public DVDMarkerOwner,
                 public ProjectPasses,
                 public UniqueSerializeableMixin {
    ULVO_WEAK_OBJECT(Sequence, ISequence, ISequencePrivate, ISequenceEditor, ISerializeable, IVideoSegments,
                     ZB::IRenderableCutlistProvider, Node, PersistentGroupContainer, MarkerOwner, DVDMarkerOwner,
                     ProjectPasses, UniqueSerializeableMixin, Sequence)
public:
    static constexpr Guid kInterfaceID{"80411846-A295-4F36-8BAE-C345CBCEA37C"};
    static constexpr StoredClass kStored{"Sequence", kSequenceClassID, 11};
    using TrackGroups = std::map<Guid, TrackGroupRef>;
    /// In place of a track index: the mix of all audio tracks.
    static constexpr UInt32 kMasterMixIndex = 0xFFFFFFFFu;

    /// For the class factory: a document, Init or CopyInit fills it.
    Sequence();
    ~Sequence() override;
    /// Gives a new sequence its name and empty marker lists.
    void Init(const UTF16String& inName, bool inIsOwnRoot);
    void CopyInit(const Sequence& inSource, bool inKeepIDs);

    /// By media type; video comes first.
    const TrackGroups& GetTrackGroups() const { return mTrackGroups; }
    /// Throws exUnrecognizedMediaType or exInvalidTrackIndex.
    ClipTrackRef GetClipTrack(const Guid& inMediaType, UInt32 inTrackIndex) const;
    /// The track that the item's media type and track index name, whether the item is on it or not.
    ClipTrackRef GetClipTrack(const TrackItem& inTrackItem) const
    {
        return GetClipTrack(inTrackItem.GetMediaType(), inTrackItem.GetTrackIndex());
    }
    /// A second group of one media type is reported and refused.
    void AddTrackGroup(const ITrackGroupRef& inTrackGroup);
    /// Throws exUnrecognizedMediaType.
    void RemoveTrackGroup(const Guid& inMediaType);
    /// Whether there is any item on the clip tracks of that media type.
    bool HasMediaContent(const Guid& inMediaType) const;
    /// What lies in that place now; it may be an empty item.
    ITrackItemRef FindTrackItemFromInfo(const TrackItemInfo& inInfo) const;
    TrackFlagList GetUnlockedTracks() const;
    bool IsOwnItem(const TrackItem& inItem) const override;
    /// After copying: transitions, links and groups turn to the items that lie in the same places among inItems.
    void RemapItems(const TrackItemGroupRef& inItems);

    /// That of the video for kMediaType_Video, that of the audio for anything else.
    FrameRate GetFrameRateForMediaType(const Guid& inMediaType) const;
    /// Cuts the time to a frame, toward zero. kMediaType_Any leaves it alone.
    TickTime AlignTimeToMediaType(const TickTime& inTime, const Guid& inMediaType) const;
    /// kMediaType_Any leaves the time alone.
    TickTime AlignTimeToNearestFrame(const TickTime& inTime, const Guid& inMediaType) const;
    /// A time between frames goes to the next one away from zero. kMediaType_Any leaves it alone.
    TickTime SnapTimeOutwardToMediaType(const TickTime& inTime, const Guid& inMediaType) const;
    /// The nearest offset of whole frames that leaves the first item at zero or later. The selection must not be empty.
    TickTime AlignOffsetForMove(const ITrackItemSelectionRef& inSelection, const TickTime& inHorizontalOffset,
                                const Guid& inAlignToMediaType) const;

    /// Adds the first clip that a ripple moves on each unlocked track, and the clips that are linked to it and overlap
    /// it. A clip that starts before the position stays; with inSkipClipAtPosition also one that starts there.
    void GenerateRippleHeadItemInfoList(const TickTime& inPosition, bool inSkipClipAtPosition,
                                        TrackItemInfoSet& ioHeads) const;
    /// The heads of a ripple while the items of inSelection are being dragged: these are passed over.
    void GenerateRippleHeadItemInfoListForAnimation(const TickTime& inPosition, const ITrackItemGroupRef& inSelection,
                                                    bool inSkipClipAtPosition, TrackItemInfoSet& ioHeads) const;
    /// Adds the tracks on which the clips land, by the maps or else by their own indices, and which have to be
    /// sync-locked in order to ripple with them: those that are neither locked nor sync-locked yet.
    void BuildTemporarySyncLockTrackInfoFromSelection(const ITrackItemGroupRef& inSelection,
                                                      const TrackIndexMap& inVideoIndexMap,
                                                      const TrackIndexMap& inAudioIndexMap,
                                                      std::vector<UInt32>& ioVideoTracks,
                                                      std::vector<UInt32>& ioAudioTracks) const;
    /// How far an emptied range can close: between inStart - inEnd and zero.
    TickTime GetLegalRippleDeleteOffset(const TickTime& inStart, const TickTime& inEnd) const;
    /// How far the head of a ripple can move back: zero or less, -kTime_Max if nothing stands in its way.
    TickTime FindBlockingRippleDeleteOffset(const TrackItemInfo& inHead) const;
    /// How far all the heads can move back together; in whole frames once the sequence has video.
    TickTime FindBlockingRippleDeleteOffsetForHeads(const TrackItemInfoSet& inHeads) const;
    /// The first time in the range at which there is a clip on a track of the group's clips; else the range's end.
    TickTime FindNextClipStart(const TickTime& inStartPosition, const TickTime& inEndPosition,
                               const ITrackItemGroupRef& inGroup) const;
    /// The last time in the range at which a clip ends on a track of the group's clips; else the range's start.
    TickTime FindPreviousClipEnd(const TickTime& inStartPosition, const TickTime& inEndPosition,
                                 const ITrackItemGroupRef& inGroup) const;

    /// Call it before a lift, or with an empty range before a razor. For each link of which two clips or more will be
    /// cut in two, it lists the new pieces: the tails, but the heads in a razor under
    /// kApplicationType_CutsOffHeads.
    void BuildRelinkingTableForLift(const TickTime& inStart, const TickTime& inEnd, const TrackFlagList& inTracks,
                                    TrackItemInfoTable& outTable) const;
    /// Like BuildRelinkingTableForLift, for persistent groups.
    void BuildRegroupingTableForLift(const TickTime& inStart, const TickTime& inEnd, const TrackFlagList& inTracks,
                                     TrackItemInfoTable& outTable) const;

    /// A copy with its links and groups; without the items on locked tracks, unless inKeepLockedItems.
    ITrackItemSelectionRef CopySelectionForEditing(const ITrackItemSelectionRef& inSelection,
                                                   bool inKeepLockedItems) const;
    /// Takes what is on no track out of the current selection: when the action is done, when it is undone, or both.
    IActionRef CreateRemoveUnattachedItemsAction(bool inExecuteForward, bool inExecuteBackward);
    /// Like CreateInsertAction, but the range is not aligned.
    IActionRef CreateInsertRangeAction(const TickTime& inStart, const TickTime& inEnd, const TrackFlagList& inTracks);

    // Setters for the steps of actions. They change the sequence at once; only SetName sends a message.
    void SetName(const UTF16String& inName);
    void SetDVDLayoutTree(const IDVDLayoutTreeRef& inDVDLayoutTree);
    /// Also puts all clips, video and audio, onto the new frames.
    void SetVideoFrameRate(const FrameRate& inFrameRate);
    void SetVideoFrameRect(const ParamRect& inFrameRect);
    void SetVideoPixelAspectRatio(const PixelAspectRatio& inPixelAspectRatio);
    void SetFieldType(FieldType inFieldType);
    void SetAudioFrameRate(const FrameRate& inFrameRate);

    /// The rendered sound of an audio clip track, or of kMasterMixIndex; it may be empty. It lives as long as somebody
    /// holds the sequence's AudioSequenceShim.
    void SetAudioPreviewFile(const UlvoUnknownRef& inFile, UInt32 inTrackIndex);

    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;
    void PostSerializeInFromObject(ObjectRegistry& inRegistry) override;
    void OnChildMessage(const Message& inMessage) override;
    /// A sequence that is its own root makes a new executor at each call.
    IExecutorRef GetExecutor() override;
    /// A sequence that is its own root has no key.
    ConstString GetProjectKey() override;
    bool IsInDocument() const override { return true; }

    // ISequence
    UTF16String GetName() const override;
    UInt32 GetSequenceID() const override;
    Guid GetGUID() const override;
    ITrackGroupRef GetTrackGroup(const Guid& inMediaType) const override;
    FrameRate GetVideoFrameRate() const override;
    ParamRect GetVideoFrameRect() const override;
    PixelAspectRatio GetVideoPixelAspectRatio() const override;
    FieldType GetFieldType() const override;
    FrameRate GetAudioFrameRate() const override;
    ZB::AudioChannelType GetAudioChannelType() const override;
    IDVDLayoutTreeRef GetDVDLayoutTree() const override;
    IActionRef CreateSetNameAction(const UTF16String& inName) override;
    IActionRef CreateSetVideoFrameRateAction(const FrameRate& inFrameRate) override;
    IActionRef CreateSetVideoFrameRectAction(const ParamRect& inFrameRect) override;
    IActionRef CreateSetVideoPixelAspectRatioAction(const PixelAspectRatio& inPixelAspectRatio) override;
    IActionRef CreateSetFieldTypeAction(FieldType inFieldType) override;
    IActionRef CreateSetAudioFrameRateAction(const FrameRate& inFrameRate) override;
    TickTime GetEnd() const override;
    bool ContainsSequence(const ISequenceRef& inSequence, std::set<ISequenceRef>& ioVisited) const override;
    ITrackItemGroupRef GetGroup(const ITrackItemRef& inTrackItem) const override;
    ITrackItemGroupRef GetLink(const ITrackItemRef& inTrackItem, bool inSearchGroups) const override;
    ITrackItemSelectionRef GetCurrentSelection() const override;
    void RemoveLockedItemsFromSelection(const ITrackItemSelectionRef& ioSelection) const override;
    void FixSelectionTransitions(const ITrackItemSelectionRef& ioSelection) const override;
    void FixSelectionGroups(const ITrackItemSelectionRef& ioSelection) const override;
    ISequenceRef Clone() const override;
    ISequenceRef CloneWithSameIDs() const override;
    void SetPreviewFormatIdentifier(const Guid& inIdentifier) override;
    IActionRef CreateLinkItemsAction(const ITrackItemGroupRef& inGroup) override;
    IActionRef CreateGroupItemsAction(const ITrackItemGroupRef& inGroup) override;

    // ISequencePrivate
    IActionRef CreateDeleteChildClipsAction(const IMasterClipRef& inMasterClip, const Guid& inMediaType,
                                            bool inRipple) override;
    IActionRef CreateRemoveItemsAction(const ITrackItemSelectionRef& inSelection, bool inRipple, const Guid&,
                                       bool inKeepLockedItems) override;
    IActionRef CreateSetInUseAction(bool inInUse) override;
    IActionRef CreateSetSequenceIDAction(UInt32 inSequenceID) override;
    void SetSequenceID(UInt32 inSequenceID) override;
    void SetInUse(bool inInUse) override;
    bool IsInUse() const override;
    std::string GetLoadedTrackGroupObjectID(const Guid& inMediaType) const override;

    // ISequenceEditor
    IActionRef CreateAddTrackGroupAction(const ITrackGroupRef& inTrackGroup) override;
    IActionRef CreateAppendClipTrackAction(const ITrackRef& inTrack) override;
    IActionRef CreateInsertClipTrackAction(const ITrackRef& inTrack, UInt32 inTrackIndex) override;
    IActionRef CreateRemoveClipTrackAction(const Guid& inMediaType, UInt32 inTrackIndex) override;
    IActionRef CreateRazorTrackAction(const Guid& inMediaType, UInt32 inTrackIndex, const TickTime& inPosition,
                                      bool inIncludeLinkedItems, const Guid& inAlignToMediaType) override;
    IActionRef CreateRazorTrackGroupAction(const Guid& inMediaType, const TickTime& inPosition,
                                           const Guid& inAlignToMediaType) override;
    IActionRef CreateRazorAction(const TickTime& inPosition, const TrackFlagList& inTracks,
                                 const Guid& inAlignToMediaType) override;
    IActionRef CreateRazorAction(const TickTime& inPosition, const Guid& inAlignToMediaType) override;
    IActionRef CreateInsertAction(const TickTime& inStart, const TickTime& inEnd, const TrackFlagList& inTracks,
                                  const Guid& inAlignToMediaType) override;
    IActionRef CreateInsertAction(const TickTime& inStart, const TickTime& inEnd,
                                  const Guid& inAlignToMediaType) override;
    IActionRef CreateExtractAVTracksAction(UInt32 inVideoTrackIndex, UInt32 inAudioTrackIndex, const TickTime& inStart,
                                           const TickTime& inEnd) override;
    IActionRef CreateExtractTrackAction(const Guid& inMediaType, UInt32 inTrackIndex, const TickTime& inStart,
                                        const TickTime& inEnd) override;
    IActionRef CreateExtractAction(const TickTime& inStart, const TickTime& inEnd,
                                   const TrackFlagList& inTracks) override;
    IActionRef CreateExtractAction(const TickTime& inStart, const TickTime& inEnd) override;
    SequenceResult QueryExtractTrack(const Guid& inMediaType, UInt32 inTrackIndex, const TickTime& inStart,
                                     const TickTime& inEnd) override;
    IActionRef CreateLiftAVTracksAction(UInt32 inVideoTrackIndex, UInt32 inAudioTrackIndex, const TickTime& inStart,
                                        const TickTime& inEnd) override;
    IActionRef CreateLiftTrackAction(const Guid& inMediaType, UInt32 inTrackIndex, const TickTime& inStart,
                                     const TickTime& inEnd) override;
    IActionRef CreateLiftAction(const TickTime& inStart, const TickTime& inEnd, const TrackFlagList& inTracks) override;
    IActionRef CreateLiftAction(const TickTime& inStart, const TickTime& inEnd) override;
    SequenceResult QueryAddItems(const ITrackItemSelectionRef& inSelection, const TickTime& inHorizontalOffset,
                                 SInt32 inVideoVerticalOffset, SInt32 inAudioVerticalOffset, bool inInsert, SInt32,
                                 const Guid& inAlignToMediaType, bool inCheckCircularDependencies, bool*,
                                 ITrackItemGroupRef* outFeedbackGroup) override;
    SequenceResult QueryMoveItems(const ITrackItemSelectionRef& inSelection, const TickTime& inHorizontalOffset,
                                  SInt32 inVideoVerticalOffset, SInt32 inAudioVerticalOffset, bool inInsert, SInt32,
                                  const Guid& inAlignToMediaType, bool inCheckCircularDependencies, bool*,
                                  ITrackItemGroupRef* outFeedbackGroup) override;
    IActionRef CreateAddItemsAction(const ITrackItemSelectionRef& inSelection, const TickTime& inHorizontalOffset,
                                    SInt32 inVideoVerticalOffset, SInt32 inAudioVerticalOffset,
                                    const TrackFlagList& inTracks, bool inInsert, bool inInsertFromFirstOverlap,
                                    bool inLockUnselectedTracks, const Guid& inAlignToMediaType) override;
    IActionRef CreateAddItemsAction(const ITrackItemSelectionRef& inSelection, const TickTime& inHorizontalOffset,
                                    SInt32 inVideoVerticalOffset, SInt32 inAudioVerticalOffset, bool inInsert,
                                    bool inInsertFromFirstOverlap, bool inLockUnselectedTracks,
                                    const Guid& inAlignToMediaType) override;
    SequenceResult QueryRemoveItems(const ITrackItemSelectionRef& inSelection, bool inRipple) override;
    IActionRef CreateRemoveItemsAction(const ITrackItemSelectionRef& inSelection, bool inRipple, const Guid&) override;
    IActionRef CreateMoveItemsAction(const ITrackItemSelectionRef& inSelection, const TickTime& inHorizontalOffset,
                                     SInt32 inVideoVerticalOffset, SInt32 inAudioVerticalOffset, bool inInsert,
                                     bool inInsertFromFirstOverlap, bool inRippleDelete, bool inLockUnselectedTracks,
                                     const Guid& inAlignToMediaType) override;
    TickTime QueryTrimItems(const ITrackItemSelectionRef& inSelection, SequenceTrimType inSideToTrim,
                            const TickTime& inOffset, bool inRipple, bool inFillGaps, bool inCarryNextItem,
                            bool inLimitByTransitions, bool inRateStretch, bool inIgnoreHandles,
                            const Guid& inAlignToMediaType, ITrackItemGroupRef* outFeedbackGroup) override;
    IActionRef CreateTrimItemsAction(const ITrackItemSelectionRef& inSelection, SequenceTrimType inSideToTrim,
                                     const TickTime& inOffset, bool inRipple, bool inFillGaps, bool inCarryNextItem,
                                     bool inNoTailRipple, bool inRateStretch, const Guid& inAlignToMediaType) override;
    TickTime QuerySlipItems(const ITrackItemSelectionRef& inSelection, const TickTime& inOffset,
                            const Guid& inAlignToMediaType, ITrackItemGroupRef* outFeedbackGroup) override;
    IActionRef CreateSlipItemsAction(const ITrackItemSelectionRef& inSelection, const TickTime& inOffset,
                                     const Guid& inAlignToMediaType) override;
    TickTime QuerySlideItems(const ITrackItemSelectionRef& inSelection, const TickTime& inOffset,
                             const Guid& inAlignToMediaType, ITrackItemGroupRef* outFeedbackGroup) override;
    IActionRef CreateSlideItemsAction(const ITrackItemSelectionRef& inSelection, const TickTime& inOffset,
                                      const Guid& inAlignToMediaType) override;
    TickTime QueryRollItems(const ITrackItemSelectionRef& inSelection, SequenceTrimType inSideToRoll,
                            const TickTime& inOffset, bool inLimitByTransitions, const Guid& inAlignToMediaType,
                            ITrackItemGroupRef* outFeedbackGroup) override;
    IActionRef CreateRollItemsAction(const ITrackItemSelectionRef& inSelection, SequenceTrimType inSideToRoll,
                                     const TickTime& inOffset, const Guid& inAlignToMediaType,
                                     bool inVerifyOffset) override;
    IActionRef CreateClipTrackShiftAction(const Guid& inMediaType, UInt32 inTrackIndex, const TickTime& inStart,
                                          const TickTime& inEnd, const TickTime& inOffset) override;
    IActionRef CreateMoveKeyframeSegmentAction(const ITrackItemRef&, const IComponentParamRef& inParam,
                                               const TickTime& inTime, double inValue) override;
    IActionRef CreateMoveKeyframesAction(const IClipTrackItemRef& inTrackItem,
                                         const IKeyframeSelectionRef& inKeyframeSelection, const TickTime& inOffset,
                                         const TickTime& inSlipOffset, const TickTime& inTailOffset,
                                         const std::vector<KeyframeSelectionItem>&, bool inKeyframesOnly) override;
    IActionRef CreateSlipAndTrimTailAction(const IClipTrackItemRef& inTrackItem, const TickTime& inSlipOffset,
                                           const TickTime& inTailOffset) override;
    IActionRef CreateLinkItemsAction(const ITrackItemSelectionRef& inSelection) override;
    IActionRef CreateUnlinkItemsAction(const ITrackItemGroupRef& inLink) override;
    IActionRef CreateGroupItemsAction(const ITrackItemSelectionRef& inSelection) override;
    IActionRef CreateUngroupItemsAction(const ITrackItemGroupRef& inGroup) override;
    IActionRef CreateSortGroupsAction(bool inSortOnDo, bool inSortOnUndo) override;
    SequenceResult QueryAddTransition(const ITransitionTrackItemRef& inTransition, const Guid& inMediaType,
                                      UInt32 inTrackIndex, const TickTime& inTime, bool inSingleSided,
                                      const Guid& inAlignToMediaType, ITrackItemGroupRef* outFeedbackGroup) override;
    IActionRef CreateAddTransitionAction(const ITransitionTrackItemRef& inTransition,
                                         const IClipTrackItemRef& inOutgoingItem,
                                         const IClipTrackItemRef& inIncomingItem) override;
    IActionRef CreateAddTransitionAction(const ITransitionTrackItemRef& inTransition, UInt32 inTrackIndex,
                                         const TickTime& inTime, bool inSingleSided,
                                         const Guid& inAlignToMediaType) override;
    TickTime QueryTrimTransition(const ITransitionTrackItemRef& inTransition, SequenceTrimType inSideToTrim,
                                 const TickTime& inOffset, bool inLimitToMedia, const Guid& inAlignToMediaType,
                                 ITrackItemGroupRef* outFeedbackGroup) override;
    IActionRef CreateTrimTransitionAction(const ITransitionTrackItemRef& inTransition, SequenceTrimType inSideToTrim,
                                          const TickTime& inOffset, const Guid& inAlignToMediaType) override;
    TickTime QuerySlideTransition(const ITransitionTrackItemRef& inTransition, const TickTime& inOffset,
                                  bool inLimitToMedia, const Guid& inAlignToMediaType,
                                  ITrackItemGroupRef* outFeedbackGroup) override;
    IActionRef CreateSlideTransitionAction(const ITransitionTrackItemRef& inTransition, const TickTime& inOffset,
                                           const Guid& inAlignToMediaType) override;
    IActionRef CreateFixTransitionsAction(const IClipTrackItemRef& inClipTrackItem, SequenceTrimType inSide) override;
    ITrackItemSelectionRef BuildMoveEditingSelection(const ITrackItemSelectionRef& inSelection) override;
    ITrackItemSelectionRef BuildTrimEditingSelection(const ITrackItemSelectionRef& inSelection,
                                                     SequenceTrimType inSideToTrim) override;
    ITrackItemSelectionRef BuildEditingSelection(const ITrackItemSelectionRef& inSelection) override;
    ITrackItemSelectionRef BuildRollEditingSelection(const ITrackItemSelectionRef& inSelection,
                                                     SequenceTrimType inSideToRoll) override;
    IActionRef CreateAddDVDLayoutTreeAction(const IDVDLayoutTreeRef& inDVDLayoutTree) override;
    void QueryBlockingRippleDeleteOffset(const ITrackItemSelectionRef& inSelection,
                                         std::vector<std::pair<TickTime, TickTime>>& outOffsets) override;
    SInt32 QueryCompify(const ITrackItemSelectionRef& inSelection, bool& outAudioInPlace) override;

    // IVideoSegments and ZB::IRenderableCutlistProvider: the video track group answers them.
    void PushSegmentStatus(const std::vector<VideoSegmentStatus>& inStatus) override;
    void RefreshRTStatus(const TickTime& inStart, const TickTime& inEnd) override;
    Result GetRenderableCutlist(ZB::IRenderableCutlistRef& outCutlist, bool inCreate) override;
    Result GetRenderableCutlistWithPreviewFiles(ZB::IRenderableCutlistRef& outCutlist, bool inCreate) override;
    Result GetRenderableCutlistWithAlphaCorrectPreviewFiles(ZB::IRenderableCutlistRef& outCutlist,
                                                            bool inCreate) override;

    /// After a load: has every clip that leads back into this sequence play nothing. Only the first call does anything.
    void BreakCircles();

private:
    IVideoSegmentsRef GetVideoPart() const override;
    void VisitParts(const PartVisitor& inVisit) override;
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;
    bool IsOwnRoot();
    void NameInTrackGroup(TrackGroup& ioTrackGroup) const;

    TrackItemSelectionRef mCurrentSelection;
    UInt32 mSequenceID = 0;
    UTF16String mName;
    TrackGroups mTrackGroups; // each is a child node
    IDVDLayoutTreeRef mDVDLayoutTree;
    Guid mPreviewFormatIdentifier;
    bool mInUse = false;
    enum class CircleSearch { kNotBegun, kRunning, kDone } mCircleSearch = CircleSearch::kNotBegun;
    std::vector<std::pair<std::string, std::string>> mLoadedTrackGroupIDs; // the texts of media type and object ID
};
using SequenceRef = InterfaceRef<Sequence>;

}
