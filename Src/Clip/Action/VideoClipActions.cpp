/*
 * Makes the actions for a video clip's poster frame and its scaling to the frame; the yes-or-no
 * scaling setter picks one of two policies and hands over to the policy action.
 */
#include <Clip/VideoClip.h>
#include <Core/Action.h>

namespace CV {

// Takes the poster frame in clip time. Its step keeps content time.
struct SetPosterFrameAction {
    VideoClipRef mClip;
    TickTime mPosterFrame;
    void Commit(const ITransactionRef& inTransaction) const
    {
        using SetNativePosterFrameAction =
            SetValueAction<&VideoClip::GetNativePosterFrame, &VideoClip::SetNativePosterFrame>;
        // Converted at commit and not when the action is made, so the clip's time mapping of that
        // moment counts.
        SetNativePosterFrameAction(mClip, mClip->ScaledTimeToNative(mPosterFrame)).Commit(inTransaction);
    }
};

IActionRef VideoClip::CreateSetPosterFrameAction(const TickTime& inPosterFrame)
{
    return CreateAction(SetPosterFrameAction{this, inPosterFrame}, kNeedsNoDataLock);
}

IActionRef VideoClip::CreateSetScaleToFrameSizeAction(bool inScaleToFrameSize)
{
    return CreateSetScaleToFramePolicyAction(inScaleToFrameSize ? kScaleToFramePolicy_ScaleToFrame
                                                                : kScaleToFramePolicy_ScaleNone);
}

}
