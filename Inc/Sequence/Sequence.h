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
#include <Sequence/SequenceEditor.h>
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
                 public SequenceEditor,
                 public ISerializeable,
                 public IVideoSegments,
                 public ZB::IRenderableCutlistProvider,
                 public Node,
                 public PersistentGroupContainer,
                 public MarkerOwner,
                 public DVDMarkerOwner,
                 public ProjectPasses,
                 public UniqueSerializeableMixin {
    ULVO_WEAK_OBJECT(Sequence, ISequence, ISequencePrivate, SequenceEditor, ISerializeable, IVideoSegments,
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
    /// Takes the one entry of a list. What RemoveTrackGroup has answered comes back without memory.
    void AddTrackGroup(TrackGroups& ioTrackGroup);
    /// Throws exUnrecognizedMediaType.
    TrackGroups RemoveTrackGroup(const Guid& inMediaType);
    /// Whether there is any item on the clip tracks of that media type.
    bool HasMediaContent(const Guid& inMediaType) const;
    /// What lies in that place now; it may be an empty item.
    ITrackItemRef FindTrackItemFromInfo(const TrackItemInfo& inInfo) const;
    TrackFlagList FlagUnlockedTracks() const;
    bool IsOwnItem(const TrackItem& inItem) const override;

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
    /// The same for items that are added. These go onto the frames of this sequence before they move.
    TickTime AlignOffsetForAddition(const ITrackItemSelectionRef& inSelection, const TickTime& inHorizontalOffset,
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
    using SequenceEditor::CreateGroupItemsAction;
    using SequenceEditor::CreateLinkItemsAction;
    IActionRef CreateLinkItemsAction(const ITrackItemGroupRef& inGroup) override;
    IActionRef CreateGroupItemsAction(const ITrackItemGroupRef& inGroup) override;

    // ISequenceEditor
    IActionRef CreateSortGroupsAction(bool inSortOnDo, bool inSortOnUndo) override;

    // ISequencePrivate
    using SequenceEditor::CreateRemoveItemsAction;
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
