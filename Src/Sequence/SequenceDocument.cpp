#include <CV/Clip/IClip.h>
#include <CV/Clip/IMasterClip.h>
#include <CV/Core/StoredPart.h>
#include <CV/DVD/IDVDLayoutTree.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <Clip/AudioClip.h>
#include <Clip/ChildClip.h>
#include <Content/SequenceContent.h>
#include <Sequence/Sequence.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/Track/VideoClipTrack.h>
#include <algorithm>
#include <set>

namespace CV {

// The first versions of a stored sequence that can be read at all, and that have each of the later fields.
constexpr UInt32 kOldestVersion = 7;
constexpr UInt32 kVersionWithDVDMarkers = 8;
constexpr UInt32 kVersionWithDVDLayoutTree = 9;
constexpr UInt32 kVersionWithUniqueID = 10; // before it, the GUID was a field

constexpr std::string_view kTrackGroupsKey = "TrackGroups";
constexpr std::string_view kTrackGroupKey = "TrackGroup";

// A save gives a sequence another GUID if the project has another version of it too. The previews stay filed under the
// former one, which the document names in place of the missing identifier.
static Guid GetPreviewOwner(const Sequence& inSequence, const Guid& inPreviewFormatIdentifier)
{
    const TrackGroupRef pictures(inSequence.GetTrackGroup(kMediaType_Video));
    const bool isRenamed = pictures && pictures->GetSequenceGUID() != inSequence.GetGUID();
    return isRenamed && inPreviewFormatIdentifier == Guid() ? pictures->GetSequenceGUID() : inPreviewFormatIdentifier;
}

void Sequence::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(kOldestVersion, "Sequence");
    const UInt32 version = ioPart.GetVersion();
    Node::Serialize(ioPart);
    MarkerOwner::Serialize(ioPart);
    if (version >= kVersionWithDVDMarkers) DVDMarkerOwner::Serialize(ioPart);
    else DVDMarkerOwner::Init();
    PersistentGroupContainer::Serialize(ioPart);

    UInt64 sequenceID = mSequenceID;
    ioPart.Value("ID", sequenceID);
    ioPart.Value("Name", mName);
    TrackGroups trackGroups = mTrackGroups;
    ioPart.Map(kTrackGroupsKey, kTrackGroupKey, trackGroups);
    if (version >= kVersionWithDVDLayoutTree) ioPart.Object("DVDLayoutTree", mDVDLayoutTree);
    Guid previewFormatIdentifier = ioPart.IsWriting() ? GetPreviewOwner(*this, mPreviewFormatIdentifier) : Guid();
    ioPart.Value("PreviewFormatIdentifier", previewFormatIdentifier, Since{11});
    if (ioPart.IsWriting()) return;

    mPreviewFormatIdentifier = previewFormatIdentifier;
    mSequenceID = static_cast<UInt32>(sequenceID);
    if (version < kVersionWithUniqueID) {
        Guid guid;
        ioPart.Value("GUID", guid);
        SetUniqueID(guid);
    }
    // Each group is filed under its own media type: a damaged document may name another one.
    for (const auto& [storedMediaType, trackGroup] : trackGroups) {
        QELCORE_ASSERT(!trackGroup->HasParent(), "A stored track group is in two sequences; the first keeps it.");
        if (trackGroup->HasParent()) continue;
        const bool isFirst = mTrackGroups.emplace(trackGroup->GetMediaType(), trackGroup).second;
        QELCORE_ASSERT(isFirst, "A stored sequence has two track groups of one media type.");
        if (!isFirst) continue;
        RegisterChild(trackGroup);
        trackGroup->SetSequence(this);
    }
}

void Sequence::PostSerializeInFromObject(ObjectRegistry& inRegistry)
{
    if (const ObjectHandle object = inRegistry.GetObject())
        ReadObjectMap(*object, kTrackGroupsKey, kTrackGroupKey, mLoadedTrackGroupIDs);
    ISerializeable::PostSerializeInFromObject(inRegistry);
}

std::string Sequence::GetLoadedTrackGroupObjectID(const Guid& inMediaType) const
{
    for (const auto& [mediaType, objectID] : mLoadedTrackGroupIDs)
        if (Guid(mediaType) == inMediaType) return objectID;
    return {};
}

void Sequence::VisitParts(const PartVisitor& inVisit)
{
    for (const auto& [mediaType, trackGroup] : mTrackGroups) inVisit(trackGroup);
    if (IProjectPassesRef(mDVDLayoutTree)) inVisit(mDVDLayoutTree); // a host's own tree takes no part
}

bool Sequence::IsOwnItem(const TrackItem& inItem) const
{
    const auto found = mTrackGroups.find(inItem.GetMediaType());
    if (found == mTrackGroups.end()) return false;
    const std::vector<ClipTrackRef>& tracks = found->second->GetClipTrackList();
    const UInt32 index = inItem.GetTrackIndex();
    return index < tracks.size() && tracks[index].Get() == inItem.GetClipTrack().Get();
}

// The clip's own content and those of its channels, as far as they are of sequences.
static std::vector<SequenceContentRef> GetSequenceContents(const IClipRef& inClip)
{
    std::vector<SequenceContentRef> contents;
    const auto add = [&](const IContentRef& inContent) {
        if (inContent && inContent->GetContentType() == kContentType_Sequence) contents.emplace_back(inContent);
    };
    add(inClip->GetContent());
    if (const AudioClipRef audioClip(inClip); audioClip)
        for (const auto& secondary : audioClip->GetSecondaryContents()) add(secondary->GetContent());
    return contents;
}

static std::vector<SequenceContentRef> GetSequenceContents(const IMasterClipRef& inMasterClip)
{
    std::vector<SequenceContentRef> contents;
    const UInt32 count = inMasterClip ? inMasterClip->GetClipCount(kMediaType_Any) : 0;
    for (UInt32 index = 0; index < count; ++index)
        for (const SequenceContentRef& content : GetSequenceContents(inMasterClip->GetClip(kMediaType_Any, index)))
            contents.push_back(content);
    return contents;
}

// A damaged document may have a sequence hold itself, at any depth. Nothing could hash, render or free it then, so the
// clip that closes the circle plays nothing, or loses its master clip.
void Sequence::BreakCircles()
{
    if (mCircleSearch != CircleSearch::kNotBegun) return;
    mCircleSearch = CircleSearch::kRunning;
    RepairAfterLoad(); // a lost clip in a link may close a circle too
    const auto closesCircle = [](const SequenceContentRef& inContent) {
        const SequenceRef nested(inContent->GetSequence());
        if (!nested) return false;
        nested->BreakCircles();
        QELCORE_ASSERT(nested->mCircleSearch == CircleSearch::kDone, "A stored sequence is inside itself.");
        return nested->mCircleSearch != CircleSearch::kDone;
    };
    std::set<IMasterClipRef> harmless;
    for (const auto& [mediaType, trackGroup] : mTrackGroups) {
        for (const ClipTrackRef& track : trackGroup->GetClipTrackList()) {
            for (const ClipTrackItemRef& item : track->GetClipItems()) {
                for (const SequenceContentRef& content : GetSequenceContents(item->GetClip()))
                    if (closesCircle(content)) content->ReleaseReferences();

                const IMasterClipRef masterClip = item->GetChildClip()->GetMasterClip();
                if (harmless.contains(masterClip)) continue;
                if (std::ranges::none_of(GetSequenceContents(masterClip), closesCircle)) harmless.insert(masterClip);
                else ChildClipRef(item->GetChildClip())->SetMasterClip({});
            }
        }
    }
    mCircleSearch = CircleSearch::kDone;
}

void Sequence::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    if (inLoadSupport->GetLoadType() != kProjectLoadType_Open) MakeIDUnique();
    mInUse = true;
    ioContext.AddSequence(this);
    BreakCircles();
    ProjectPasses::CompleteLoad(inLoadSupport, ioContext);
    for (const auto& [mediaType, trackGroup] : mTrackGroups) {
        NameInTrackGroup(*trackGroup.Get());
        for (const ClipTrackRef& track : trackGroup->GetClipTrackList()) track->SetSequenceOfEffects(this);
    }
}

}
