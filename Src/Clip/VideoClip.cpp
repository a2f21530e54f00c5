/*
 * Adds to a clip what only pictures need: a poster frame, the scaling to the frame and a kept cut
 * list for rendering. The cut list is built when first asked for, and NotifyClipChanged drops it
 * so that the next request builds another. Two locks guard this: the Corvel lock is held while a
 * list is built, and sCutlistLock just while mCutlist is read or swapped.
 */
#include <CV/Corvel/Corvel.h>
#include <Clip/VideoClip.h>
#include <Core/CreatableClass.h>
#include <UlvoFoundation/CriticalSection.h>
#include <mutex>

namespace CV {

CV_CREATABLE_CLASS(VideoClip)

static std::mutex sCutlistLock; // for the cut lists of all clips; never held around a call

VideoClipRef VideoClip::Create(const IContentRef& inContent, const FrameRate& inFrameRate)
{
    QELCORE_REQUIRE(inContent != NULL);
    QELCORE_REQUIRE(inFrameRate != qelmediatypes::kFrameRate_Zero);
    const auto clip = MakeObject<VideoClip>();
    clip->Init(inContent, inFrameRate);
    return clip;
}

void VideoClip::CopyInit(const VideoClip& inSource, ClipCopyMode inMode, bool inNoPendingPropagation)
{
    Clip::CopyInit(inSource, inMode, inNoPendingPropagation);
    mPosterFrame = inSource.mPosterFrame;
    CV_VIDEO_CLIP_VALUES(CV_COPY_VALUE)
}

void VideoClip::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(5, "VideoClip");
    Clip::Serialize(ioPart);
    ioPart.Value("PosterFrame", mPosterFrame);
    CV_VIDEO_CLIP_VALUES(CV_STORE_VALUE)
    if (ioPart.GetVersion() < 9) { // a bool was there before the policy
        // Read after the other values, so the policy that is set here stands.
        bool scale = false;
        ioPart.Value("ScaleToFrameSize", scale);
        mScaleToFramePolicy = scale ? kScaleToFramePolicy_ScaleToFrame : kScaleToFramePolicy_ScaleNone;
    }
}

void VideoClip::SetNativePosterFrame(const TickTime& inPosterFrame)
{
    mPosterFrame = inPosterFrame;
    // Sent after the new value is in place, and also when it equals the former one.
    Notify(VideoClipPosterFrameChangedMessage(this));
}

static bool ConvertScalePolicyToOldBool(SInt32 inScaleToFramePolicy)
{
    QELCORE_ASSERT((inScaleToFramePolicy == kScaleToFramePolicy_ScaleNone ||
                    inScaleToFramePolicy == kScaleToFramePolicy_ScaleToFrame),
                   "Version 9 scaling policy found, but code expects version 8!");
    // Every policy other than none counts as true, since the bool can't tell more of them apart.
    return inScaleToFramePolicy != kScaleToFramePolicy_ScaleNone;
}

bool VideoClip::GetScaleToFrameSize() const { return ConvertScalePolicyToOldBool(mScaleToFramePolicy); }

void VideoClip::NotifyClipChanged()
{
    Clip::NotifyClipChanged();
    ZB::IRenderableCutlistRef oldCutlist; // released when the lock is free again
    const std::lock_guard lock(sCutlistLock);
    oldCutlist.Swap(mCutlist);
}

Result VideoClip::GetRenderableCutlist(ZB::IRenderableCutlistRef& outCutlist, bool inCreate)
{
    outCutlist.Clear();
    {
        const std::lock_guard lock(sCutlistLock);
        // The caller gets a reference of its own, so the list stays alive if a change drops
        // mCutlist right after.
        outCutlist = mCutlist;
    }
    // Without inCreate, an empty list together with success means that none is kept.
    if (outCutlist || !inCreate) return kResult_Success;

    // Clips change under this lock: what is built and kept under it is not out of date.
    const Ulvo::CriticalSectionLock modelLock(GetCorvelLock());
    // Two threads that both found nothing build one after the other. The later list is kept, and
    // each caller has its own.
    const Result result = SourceCutlistProvider::GetRenderableCutlist(outCutlist, /*inCreate=*/true);
    // After the swap this holds the former list. It is declared before the guard, so it is
    // released once sCutlistLock is free.
    ZB::IRenderableCutlistRef oldCutlist = outCutlist;
    const std::lock_guard lock(sCutlistLock);
    oldCutlist.Swap(mCutlist);
    return result;
}

}
