#pragma once
#include <CV/Clip/IClip.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Sequence/ITrackGroup.h>
#include <CV/Sequence/IVideoTrackGroup.h>
#include <Content/Played.h>
#include <UlvoFoundation/Hash.h>
#include <Zephyrbase/Cutlist.h>
#include <functional>
#include <utility>
#include <vector>

/// A host's cut-list factory, installed for as long as an Installed exists. Each second in which a clip is seen is a
/// segment, with an ID made of all that is seen at its start. An update looks only at the seconds of its range, so
/// a list that was not told of a change differs from a new one.
class TestCutlistFactory : public ZB::IRenderableCutlistFactory {
    ULVO_OBJECT(TestCutlistFactory, ZB::IRenderableCutlistFactory, TestCutlistFactory)
public:
    static constexpr CV::Guid kInterfaceID{"7A1C0E52-5B0D-4C55-9F0E-3B8E61D2A402"};
    static constexpr int kSecondCount = 60;
    using Range = std::pair<CV::TickTime, CV::TickTime>;

    struct Installed : CV::InterfaceRef<TestCutlistFactory> {
        Installed() : InterfaceRef(CV::MakeObject<TestCutlistFactory>()) { ZB::SetCutlistFactory(*this); }
        ~Installed() { ZB::SetCutlistFactory({}); }
    };

    /// The list of a video track or track group as it is now. Its ID depends on all of its segments.
    ZB::IRenderableCutlistRef MakeWhole(const Unknown& inProvider) const
    {
        return Make(inProvider, {CV::kTime_Min, CV::kTime_Max}, {});
    }

    CV::Result UpdateCutlist(Unknown inProvider, const CV::TickTime& inStart, const CV::TickTime& inEnd,
                             ZB::IRenderableCutlistRef inCurrent, ZB::IRenderableCutlistRef& outCutlist) override
    {
        mUpdates.emplace_back(inStart, inEnd);
        if (!CV::ResultSucceeded(mResult)) return mResult;
        outCutlist = Make(inProvider, {inStart, inEnd}, inCurrent);
        if (mAfterUpdate) std::exchange(mAfterUpdate, {})();
        return mResult;
    }

    /// A segment plays a preview of its own, or one of the whole list that covers it.
    CV::Result CreateCutlistWithPreviews(ZB::IRenderableCutlistRef inCutlist, const ZB::PreviewMap& inPreviews,
                                         ZB::IRenderableCutlistRef& outCutlist) override
    {
        const auto getPreviews = [&](const CV::Guid& inID) {
            const auto found = inPreviews.find(inID);
            return found == inPreviews.end() ? std::vector<ZB::PreviewRange>() : found->second;
        };
        std::vector<ZB::RenderableSegment> segments;
        ZB::CutlistSegment segment;
        for (CV::UInt32 index = 0; inCutlist->GetSegment(index, segment); ++index) {
            ZB::IRenderableNodeRef node = inCutlist->GetNode(segment.mID);
            for (const ZB::PreviewRange& preview : getPreviews(inCutlist->GetID()))
                if (preview.mStart <= segment.mStart && segment.mEnd <= preview.mEnd) node = MakeNode(preview.mMedia);
            for (const ZB::PreviewRange& preview : getPreviews(segment.mID)) node = MakeNode(preview.mMedia);
            segments.push_back({segment, node});
        }
        outCutlist = ZB::CreateRenderableCutlist(CV::Guid::CreateUnique(), std::move(segments));
        return mResult;
    }

    /// Answers success if it may read the model, and makes nothing.
    CV::Result CreateCutlist(Unknown, ZB::IRenderableCutlistRef&) override
    {
        return CV::GetCorvelLock().IsHeldByThisThread() ? Ulvo::kResult_Success : Ulvo::kResult_Failure;
    }

    std::vector<Range> mUpdates;
    CV::Result mResult = Ulvo::kResult_Success;
    bool mNamesMissingFilms = false; // pictures of a film that is away have other names
    CV::UInt32 mNodeFlags = ZB::kRenderableNode_PreviewAtNodeTime;
    /// Called once, when the next update has read the model.
    std::function<void()> mAfterUpdate;

private:
    class Node : public ZB::IRenderableNode, public CV::IPreviewNode {
        ULVO_OBJECT(Node, ZB::IRenderableNode, CV::IPreviewNode)
    public:
        Node(CV::UInt32 inFlags, const CV::IMediaRef& inMedia) : mFlags(inFlags), mMedia(inMedia) {}
        CV::UInt32 GetFlags() const override { return mFlags; }
        CV::IMediaRef GetPreviewMedia() const override { return mMedia; }

    private:
        const CV::UInt32 mFlags;
        const CV::IMediaRef mMedia;
    };

    ZB::IRenderableNodeRef MakeNode(const Unknown& inMedia = {}) const
    {
        return CV::MakeObject<Node>(mNodeFlags, CV::IMediaRef(inMedia));
    }

    // The node's time is that of the topmost clip. False: nothing is seen.
    bool Look(const CV::ClipTrackList& inTracks, ZB::CutlistSegment& ioSegment) const
    {
        Ulvo::MixHash hash;
        const auto mixIn = [&](const auto& inValue) { hash.MixIn(&inValue, sizeof(inValue)); };
        bool isSeen = false;
        for (const CV::IClipTrackRef& track : inTracks) {
            const CV::ITrackItemRef item = track->GetTrackItem(CV::kTrackItemType_Clip, ioSegment.mStart);
            const CV::IClipTrackItemRef clipItem(item);
            if (!clipItem || clipItem->IsMuted() || CV::ITrackRef(track)->IsMuted()) continue;
            const CV::IClipRef clip = clipItem->GetChildClip()->GetClip();
            ioSegment.mNodeTime = clip->GetInPoint() + ioSegment.mStart - item->GetStart();
            mixIn(clip->GetID());
            mixIn(ioSegment.mNodeTime);
            const CV::IMediaRef media = CV::GetPlayedMedia(clip->GetContent());
            mixIn(mNamesMissingFilms && media && media->IsOffline());
            mixIn(track->GetTrackItem(CV::kTrackItemType_Transition, ioSegment.mStart)->GetType());
            isSeen = true;
        }
        ioSegment.mID = hash.AsGuid();
        return isSeen;
    }

    ZB::IRenderableCutlistRef Make(const Unknown& inProvider, const Range& inRange,
                                   const ZB::IRenderableCutlistRef& inCurrent) const
    {
        const CV::ITrackGroupRef group(inProvider);
        const CV::ClipTrackList tracks =
            group ? group->GetClipTracks() : CV::ClipTrackList{CV::IClipTrackRef(inProvider)};
        std::vector<ZB::RenderableSegment> segments;
        Ulvo::MixHash hash;
        for (int second = 0; second < kSecondCount; ++second) {
            ZB::CutlistSegment segment{CV::TickTime(second), CV::TickTime(second + 1), {}, {}};
            const CV::TickTime start = segment.mStart;
            const bool isInRange = inRange.first <= start && start < inRange.second;
            if (!(isInRange ? Look(tracks, segment) : inCurrent && inCurrent->FindSegment(start, segment))) continue;
            hash.MixIn(&segment, sizeof(segment));
            segments.push_back({segment, MakeNode()});
        }
        return ZB::CreateRenderableCutlist(hash.AsGuid(), std::move(segments));
    }
};
