/*
 * Makes the two actions that change which content the channels of an audio clip play. At commit,
 * each checks for a circle of nesting, sets the new channels aside with Keep, and adds a step that
 * exchanges them with those of the clip. The first uses the ordinary exchange; the second changes
 * one channel and does so without an announcement.
 */
#include <Clip/AudioClip.h>
#include <Core/Action.h>
#include <Core/UnannouncedSound.h>
#include <Sequence/Nesting.h>

namespace CV {

struct AssignSecondaryContentAction {
    AudioClipRef mAudioClip;
    IContentRef mContent;
    SInt32 mSourceChannel;
    UInt32 mClipChannel;
    void Commit(const ITransactionRef& inTransaction) const
    {
        RequireNoCircle(*mAudioClip.Get(), mContent);
        AddStep(inTransaction, ExchangeChannels{mAudioClip, mAudioClip->Keep(mAudioClip->WithSecondaryContent(
                                                                mContent, mSourceChannel, mClipChannel))});
    }
};

/// Changes the content of a channel alone, and sends nothing.
struct SetSecondaryAssignmentAction {
    struct ExchangeQuietly : ExchangeChannels {
        // The exchange leaves the former channels in mOther, so doing it a second time undoes the
        // first.
        void Do()
        {
            mClip->ExchangeChannels(*mOther);
            // Needed on undo as well, since neither direction is sent.
            NoteUnannouncedSound();
        }
        void Undo() { Do(); }
    };
    AudioClipRef mAudioClip;
    UInt32 mClipChannel;
    IContentRef mContent;
    void Commit(const ITransactionRef& inTransaction) const
    {
        RequireNoCircle(*mAudioClip.Get(), mContent);
        SecondaryContents channels = mAudioClip->GetSecondaryContents();
        // Checked again, as the clip may have other channels now than when the action was created.
        QELCORE_REQUIRE(mClipChannel < channels.size());
        auto& channel = channels[mClipChannel];
        // Only the content is new; the channel index is carried over from the former one.
        channel = mAudioClip->PlayInStep(mContent, channel->GetChannelIndex());
        AddStep(inTransaction, ExchangeQuietly{{mAudioClip, mAudioClip->Keep(std::move(channels))}});
    }
};

IActionRef AudioClip::CreateAssignSecondaryContentAction(const IContentRef& inContent, SInt32 inSourceChannel,
                                                         UInt32 inClipChannel)
{
    return CreateAction(AssignSecondaryContentAction{this, inContent, inSourceChannel, inClipChannel});
}

IActionRef AudioClip::CreateSetSecondaryAssignmentAction(UInt32 inClipChannel, const IContentRef& inContent)
{
    QELCORE_REQUIRE(inClipChannel < mSecondaryContent.size());
    return CreateAction(SetSecondaryAssignmentAction{this, inClipChannel, inContent});
}

}
