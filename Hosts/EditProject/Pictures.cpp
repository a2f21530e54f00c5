// From a timeline to the frames of its files. A host that renders can start with a copy of this source.
#include "Pictures.h"
#include <UlvoFoundation/Hash.h>
#include <set>
#include <sstream>
#include <string>

using namespace CV;

namespace {

/// A clip in one segment of a cut list. The model may change while a renderer reads it, so it has all that it needs.
struct Layer {
    UTF16String mTake;
    ZB::IRenderableCutlistRef mNested; // of the sequence that it plays; empty for a take
    UTF16String mEffects;
    TickTime mBoundary;     // where its content begins in the file
    TickTime mSinceInPoint; // at the start of the segment
    ZB::ITimeTransformRef mTimeTransform;
    ZB::ITimeTransformRef mCurve; // empty for a clip at an even speed
    FrameRate mFrameRate;
    bool mPlaysBackwards = false;
    bool mIsMixedIn = false;

    /// The place in the speed curve, or without one in the content.
    TickTime GetCurveTime(const TickTime& inSinceStart) const
    {
        const TickTime time = mTimeTransform->TransformTime(mSinceInPoint + inSinceStart, /*inFirstOnly=*/true);
        // Backwards, that is the end of the frame to show.
        return mPlaysBackwards ? (time - TickTime::TicksToTime(1)).AlignToFrame(mFrameRate) : time;
    }
    TickTime GetContentTime(const TickTime& inSinceStart) const
    {
        const TickTime time = GetCurveTime(inSinceStart);
        return mBoundary + (mCurve ? mCurve->TransformTime(time, /*inFirstOnly=*/false) : time);
    }
};

/// What one segment shows, from the lowest track up.
class Picture : public ZB::IRenderableNode {
    ULVO_OBJECT(Picture, ZB::IRenderableNode, Picture)
public:
    static constexpr Guid kInterfaceID{"0B6C5B1E-3D0F-4E0B-9C53-6C1D7E1F7A41"};

    void AddTrack(const IClipTrackRef& inTrack, const TickTime& inStart)
    {
        const ITrackItemRef transition = inTrack->GetTrackItem(kTrackItemType_Transition, inStart);
        if (transition->GetType() == kTrackItemType_Empty) {
            AddClip(IClipTrackItemRef(inTrack->GetTrackItem(kTrackItemType_Clip, inStart)), inStart);
            return;
        }
        // Each side goes on beyond its own end, and either may be missing.
        const ITransitionTrackItemRef effect(transition);
        const std::size_t below = mLayers.size();
        AddClip(inTrack->GetTransitionOutgoingClipItem(effect), inStart);
        AddClip(inTrack->GetTransitionIncomingClipItem(effect), inStart);
        if (mLayers.size() == below + 2) mLayers.back().mIsMixedIn = true;
        mIdentity << std::string_view(effect->GetMatchName()) << (inStart - transition->GetStart()).GetTicks() << ' '
                  << transition->GetDuration().GetTicks();
    }

    /// Equal pictures have equal IDs, whatever clip they come from. A host that draws transitions adds their settings.
    Guid GetID() const
    {
        const std::string identity = mIdentity.str();
        Ulvo::MixHash hash;
        hash.MixIn(identity.data(), static_cast<UInt32>(identity.size()));
        return hash.AsGuid();
    }

    std::vector<Layer> mLayers;

private:
    void AddClip(const IClipTrackItemRef& inItem, const TickTime& inStart)
    {
        if (!inItem || inItem->IsMuted()) return;
        const IClipRef clip = inItem->GetChildClip()->GetClip();
        const ITimeRemappingRef curve = clip->GetTimeRemapping();
        Layer& layer = mLayers.emplace_back();
        layer.mSinceInPoint = inStart - ITrackItemRef(inItem)->GetStart();
        layer.mTimeTransform = clip->GetTimeTransform();
        if (!curve->IsIdentity()) layer.mCurve = ZB::ITimeTransformRef(curve->Clone());
        layer.mFrameRate = clip->GetFrameRate();
        layer.mPlaysBackwards = clip->GetPlayBackwards();
        AddContent(clip->GetContent(), layer);
        AddEffects(IComponentOwnerRef(inItem)->GetComponentChain(), layer);
        mIdentity << ' ' << layer.GetContentTime(kTime_Zero).GetTicks() << ' '
                  << layer.mTimeTransform->GetSpeed(layer.mSinceInPoint) << ' ';
        // A curve can show one frame at several times, and go on from each in its own way.
        if (layer.mCurve)
            mIdentity << layer.GetCurveTime(kTime_Zero).GetTicks() << curve->GetSpeedParam()->AsUTF8String();
    }

    void AddContent(const IContentRef& inContent, Layer& ioLayer)
    {
        // A subclip plays a part of its media, and its time counts from the start of that part.
        TickTime end;
        if (!inContent->GetBoundaries(ioLayer.mBoundary, end)) ioLayer.mBoundary = kTime_Zero;
        if (const IMediaContentRef file(inContent); file) {
            ioLayer.mTake = inContent->GetName();
            if (const IMediaRef media = file->GetMedia(); media) mIdentity << Ulvo::MakeStdString(media->GetFilePath());
        } else {
            const ZB::IRenderableCutlistProviderRef scene = FindScene(ISequenceContentRef(inContent));
            if (scene) scene->GetRenderableCutlist(ioLayer.mNested, /*inCreate=*/true);
            if (!ioLayer.mNested) ioLayer.mNested = ZB::CreateRenderableCutlist({}, {}); // it shows nothing
            mIdentity << ioLayer.mNested->GetID();
        }
    }

    /// The content of a nested sequence answers with that one's own cut list, which this factory has made. All tracks
    /// are in that, but a multicam clip shows one of them.
    static ZB::IRenderableCutlistProviderRef FindScene(const ISequenceContentRef& inContent)
    {
        const ISequenceRef scene = inContent->GetSequence();
        const ITrackGroupRef cameras = scene ? scene->GetTrackGroup(kMediaType_Video) : ITrackGroupRef();
        if (!cameras || !inContent->IsMulticam()) return ZB::IRenderableCutlistProviderRef(inContent);
        const auto selected = static_cast<UInt32>(inContent->GetSelectedTrackIndex());
        if (selected >= cameras->GetClipTrackCount()) return {};
        return ZB::IRenderableCutlistProviderRef(cameras->GetClipTrack(selected));
    }

    void AddEffects(const IComponentChainRef& inChain, Layer& ioLayer)
    {
        for (const IComponentRef& effect : inChain->GetComponents()) {
            if (effect->IsBypassed()) continue;
            if (!effect->IsIntrinsic()) ioLayer.mEffects += u", " + effect->GetDisplayName();
            mIdentity << Ulvo::MakeStdString(effect->GetDisplayName());
            for (const IComponentParamRef& param : effect->GetParams()) mIdentity << param->AsUTF8String();
        }
    }

    std::ostringstream mIdentity; // all that decides the picture
};

}

Result PictureFactory::CreateCutlist(Unknown inSource, ZB::IRenderableCutlistRef& outCutlist)
{
    const ITrackGroupRef group(inSource);
    const IClipTrackRef camera(inSource);                // a multicam clip plays one track of its sequence
    if (!group && !camera) return Ulvo::kResult_Failure; // this host shows no clips by themselves
    ClipTrackList tracks = group ? group->GetClipTracks() : ClipTrackList{camera};
    std::erase_if(tracks, [](const IClipTrackRef& inTrack) { return ITrackRef(inTrack)->IsMuted(); });

    std::set<TickTime> cuts;
    for (const IClipTrackRef& track : tracks)
        for (const TrackItemType type : {kTrackItemType_Clip, kTrackItemType_Transition})
            for (const ITrackItemRef& item : track->GetItems(type)) cuts.insert({item->GetStart(), item->GetEnd()});

    std::vector<ZB::RenderableSegment> segments;
    Ulvo::MixHash whole;
    for (auto start = cuts.begin(); start != cuts.end() && std::next(start) != cuts.end(); ++start) {
        const auto picture = MakeObject<Picture>();
        for (const IClipTrackRef& track : tracks) picture->AddTrack(track, *start);
        if (picture->mLayers.empty()) continue;
        const ZB::CutlistSegment segment{*start, *std::next(start), /*mNodeTime=*/kTime_Zero, picture->GetID()};
        whole.MixIn(&segment, sizeof(segment));
        segments.push_back({segment, picture});
    }
    outCutlist = ZB::CreateRenderableCutlist(whole.AsGuid(), std::move(segments));
    return kResult_Success;
}

Shots FindPictures(const ZB::IRenderableCutlistRef& inCutlist, const TickTime& inTime)
{
    Shots shots;
    ZB::CutlistSegment segment;
    if (!inCutlist || !inCutlist->FindSegment(inTime, segment)) return shots;
    const TickTime sinceStart = inTime - segment.mStart;
    for (const Layer& layer : InterfaceRef<Picture>(inCutlist->GetNode(segment.mID))->mLayers) {
        const TickTime time = layer.GetContentTime(sinceStart);
        const double speed = layer.mTimeTransform->GetSpeed(layer.mSinceInPoint + sinceStart);
        Shots played = layer.mNested ? FindPictures(layer.mNested, time) : Shots{{layer.mTake, time}};
        for (Shot& shot : played) {
            shot.mSpeed *= speed;
            shot.mEffects += layer.mEffects;
        }
        if (!played.empty()) played.front().mIsMixedIn = layer.mIsMixedIn;
        shots.insert(shots.end(), played.begin(), played.end());
    }
    return shots;
}
