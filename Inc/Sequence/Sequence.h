#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ISequenceEditor.h>
#include <CV/Video/IVideoSegments.h>
#include <Core/Node.h>
#include <Core/ProjectPasses.h>
#include <Core/UniqueSerializeableMixin.h>
#include <Marker/DVDMarkerOwner.h>
#include <Marker/MarkerOwner.h>
#include <Sequence/ClipTrack.h>
#include <Sequence/ISequencePrivate.h>
#include <Sequence/TrackItem.h>
#include <Sequence/TrackItemGroup/PersistentGroupContainer.h>
#include <Sequence/TrackItemInfo.h>
#include <UlvoFoundation/Object.h>
#include <Zephyrbase/Cutlist.h>
#include <map>
#include <string>
#include <vector>

namespace CV {
class TrackGroup;
using TrackGroupRef = InterfaceRef<TrackGroup>;
class ClipTrack;
using ClipTrackRef = InterfaceRef<ClipTrack>;
class TrackItemGroup;
using TrackItemGroupRef = InterfaceRef<TrackItemGroup>;
}
namespace ZB {
class IRenderableCutlistProvider;
using IRenderableCutlistProviderRef = Ulvo::InterfaceRef<IRenderableCutlistProvider>;
}
namespace Ulvo {
class UlvoUnknown;
using UlvoUnknownRef = InterfaceRef<UlvoUnknown>;
}
namespace CV {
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
    Sequence();

    // Tracks
    const TrackGroups& GetTrackGroups() const; // by media type, video first: for loops
    ClipTrackRef GetClipTrack(const Guid& inMediaType,
                              UInt32 inTrackIndex) const; // throws exUnrecognizedMediaType, exInvalidTrackIndex
    ClipTrackRef GetClipTrack(const TrackItem& inTrackItem) const
    {
        return GetClipTrack(inTrackItem.GetMediaType(), inTrackItem.GetTrackIndex());
    }
    void AddTrackGroup(const ITrackGroupRef& inTrackGroup);                 // one for each media type
    void RemoveTrackGroup(const Guid& inMediaType);                         // throws exUnrecognizedMediaType
    bool HasMediaContent(const Guid& inMediaType) const;                    // is there anything on its clip tracks?
    ITrackItemRef FindTrackItemFromInfo(const TrackItemInfo& inInfo) const; // what lies there now; maybe an empty item
    TrackFlagList GetUnlockedTracks() const;           // the flags that operations without them take
    void RemapItems(const TrackItemGroupRef& inItems); // transitions, links and groups, to the copies in there

    // Times
    FrameRate GetFrameRateForMediaType(const Guid& inMediaType) const; // of the video; for all else of the audio
    TickTime
    AlignTimeToMediaType(const TickTime& inTime,
                         const Guid& inMediaType) const; // cut to the frame. kMediaType_Any: left alone, in all three
    TickTime AlignTimeToNearestFrame(const TickTime& inTime, const Guid& inMediaType) const;
    TickTime SnapTimeOutwardToMediaType(const TickTime& inTime, const Guid& inMediaType) const;
    // The selection's first item lands on a frame, not before zero
    TickTime AlignOffsetForMove(const ITrackItemSelectionRef& inSelection, const TickTime& inHorizontalOffset,
                                const Guid& inAlignToMediaType) const;

    // What a ripple moves: the first clip of each track. How far back: never above zero; -kTime_Max where nothing stands in the way
    void GenerateRippleHeadItemInfoList(const TickTime& inPosition, bool inSkipClipAtPosition,
                                        TrackItemInfoSet& ioHeads) const;
    void GenerateRippleHeadItemInfoListForAnimation(const TickTime& inPosition, const ITrackItemGroupRef& inSelection,
                                                    bool inSkipClipAtPosition, TrackItemInfoSet& ioHeads) const;
    // The tracks where the clips land, which must ripple with them: neither locked nor sync-locked yet
    void BuildTemporarySyncLockTrackInfoFromSelection(const ITrackItemGroupRef& inSelection,
                                                      const TrackIndexMap& inVideoIndexMap,
                                                      const TrackIndexMap& inAudioIndexMap,
                                                      std::vector<UInt32>& ioVideoTracks,
                                                      std::vector<UInt32>& ioAudioTracks) const;
    TickTime GetLegalRippleDeleteOffset(const TickTime& inStart, const TickTime& inEnd) const;
    TickTime FindBlockingRippleDeleteOffset(const TrackItemInfo& inHead) const;
    TickTime FindBlockingRippleDeleteOffsetForHeads(const TrackItemInfoSet& inHeads) const;
    // On the tracks of the group's clips, within the range
    TickTime FindNextClipStart(const TickTime& inStartPosition, const TickTime& inEndPosition,
                               const ITrackItemGroupRef& inGroup) const;
    TickTime FindPreviousClipEnd(const TickTime& inStartPosition, const TickTime& inEndPosition,
                                 const ITrackItemGroupRef& inGroup) const;

    // The new pieces that a cut or a lift leaves linked or grouped to each other, listed before it: the tails. In a razor under application type 4 the heads
    void BuildRelinkingTableForLift(const TickTime& inStart, const TickTime& inEnd, const TrackFlagList& inTracks,
                                    TrackItemInfoTable& outTable) const;
    void BuildRegroupingTableForLift(const TickTime& inStart, const TickTime& inEnd, const TrackFlagList& inTracks,
                                     TrackItemInfoTable& outTable) const;

    ITrackItemSelectionRef CopySelectionForEditing(const ITrackItemSelectionRef& inSelection,
                                                   bool inKeepLockedItems) const;
    IActionRef CreateRemoveUnattachedItemsAction(bool inExecuteForward,
                                                 bool inExecuteBackward); // of the current selection
    IActionRef CreateInsertRangeAction(const TickTime& inStart, const TickTime& inEnd, const TrackFlagList& inTracks);

    // Direct changes, for steps
    void SetName(const UTF16String& inName); // sends SequenceNameChangedMessage
    void SetDVDLayoutTree(const IDVDLayoutTreeRef& inDVDLayoutTree);
    void SetVideoFrameRate(const FrameRate& inFrameRate); // audio items go onto the new frames
    void SetVideoFrameRect(const ParamRect& inFrameRect);
    void SetVideoPixelAspectRatio(const PixelAspectRatio& inPixelAspectRatio);
    void SetFieldType(FieldType inFieldType);
    void SetAudioFrameRate(const FrameRate& inFrameRate);
    void SetAudioPreviewFile(const UlvoUnknownRef& inFile,
                             UInt32 inTrackIndex); // rendered sound of a clip track; 0xFFFFFFFF: of the mix

    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;
    void OnChildMessage(const Message& inMessage) override;
    IExecutorRef GetExecutor() override;  // its own root: a new one at each call
    ConstString GetProjectKey() override; // … and no key
    bool IsInDocument() const override { return true; }
    IActionRef CreateDeleteChildClipsAction(const IMasterClipRef& inMasterClip, const Guid& inMediaType,
                                            bool inRipple) override;
    IActionRef CreateRemoveItemsAction(const ITrackItemSelectionRef& inSelection, bool inRipple,
                                       const Guid& /* not read */, bool inKeepLockedItems) override;
    IActionRef CreateSetInUseAction(bool inInUse) override;
    IActionRef CreateSetSequenceIDAction(UInt32 inSequenceID) override;
    void SetSequenceID(UInt32 inSequenceID) override;
    void SetInUse(bool inInUse) override;
    bool IsInUse() const override;
    std::string GetLoadedTrackGroupObjectID(const Guid& inMediaType) const override;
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
    IActionRef CreateRemoveItemsAction(const ITrackItemSelectionRef& inSelection, bool inRipple,
                                       const Guid& /* not read */) override;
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
    IActionRef CreateMoveKeyframeSegmentAction(const ITrackItemRef& /* not read */, const IComponentParamRef& inParam,
                                               const TickTime& inTime, double inValue) override;
    IActionRef CreateMoveKeyframesAction(const IClipTrackItemRef& inTrackItem,
                                         const IKeyframeSelectionRef& inKeyframeSelection, const TickTime& inOffset,
                                         const TickTime& inSlipOffset, const TickTime& inTailOffset,
                                         const std::vector<KeyframeSelectionItem>& /* not read */,
                                         bool inKeyframesOnly) override;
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
    Result GetRenderableCutlist(ZB::IRenderableCutlistRef& outCutlist, bool inCreate) override;
    Result GetRenderableCutlistWithPreviewFiles(ZB::IRenderableCutlistRef& outCutlist, bool inCreate) override;
    Result GetRenderableCutlistWithAlphaCorrectPreviewFiles(ZB::IRenderableCutlistRef& outCutlist,
                                                            bool inCreate) override;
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
    qelmediatypes::TickTime GetEnd() const override;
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
};
using SequenceRef = InterfaceRef<Sequence>;
}
