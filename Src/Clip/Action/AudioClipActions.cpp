#include <Clip/AudioClip.h>
#include <Core/Action.h>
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
        AddStep(inTransaction,
                ExchangeChannels{mAudioClip, mAudioClip->WithSecondaryContent(mContent, mSourceChannel, mClipChannel)});
    }
};

struct SetSecondaryAssignmentAction {
    struct Step {
        AudioClipRef mAudioClip;
        UInt32 mClipChannel;
        IContentRef mNewContent, mOldContent;
        void Do() { mAudioClip->SetSecondaryAssignment(mClipChannel, mNewContent); }
        void Undo() { mAudioClip->SetSecondaryAssignment(mClipChannel, mOldContent); }
    };
    AudioClipRef mAudioClip;
    UInt32 mClipChannel;
    IContentRef mContent;
    void Commit(const ITransactionRef& inTransaction) const
    {
        RequireNoCircle(*mAudioClip.Get(), mContent);
        SInt32 sourceChannel = -1;
        AddStep(inTransaction, Step{mAudioClip, mClipChannel, mContent,
                                    mAudioClip->GetSecondaryAssignment(mClipChannel, sourceChannel)});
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
