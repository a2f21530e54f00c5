/*
 * Changes what a content plays as one step of a transaction. The step holds the other state and
 * swaps it with the content's present one, so doing and undoing are the same exchange and need no
 * separate copy of the former state.
 */
#include <CV/Content/IContent.h>
#include <Clip/ContentTarget.h>
#include <Content/Played.h>
#include <Core/Action.h>
#include <Core/Node.h>
#include <utility>

namespace CV {

void CommitTarget(const IContentRef& inContent, const ContentTarget& inTarget, const ITransactionRef& inSteps)
{
    struct ExchangeTarget {
        IContentRef mContent;
        ContentTarget mOther;
        void Do()
        {
            const IContentPrivateRef content(mContent);
            const ISequenceRef sequence = GetPlayedSequence(mContent);
            ContentTarget former{sequence ? UlvoUnknownRef(sequence) : UlvoUnknownRef(GetPlayedMedia(mContent)),
                                 {},
                                 content->GetFilmStream()};
            former.mIsWaiting = content->IsWaiting();
            mContent->GetBoundaries(former.mStart, former.mEnd);
            content->SetTarget(mOther.mTarget);
            content->SetFilmStream(mOther.mStream);
            content->SetWaiting(mOther.mIsWaiting);
            // The former boundaries are saved by now. They are cleared without notice, before the
            // duration is read and replaced; the notice comes with the last call, when target,
            // stream and duration fit together.
            content->SetBoundaries(kTime_Invalid, kTime_Invalid, /*inNotify=*/false);
            former.mDuration = content->GetKnownDuration();
            content->SetOriginalDuration(mOther.mDuration);
            content->SetBoundaries(mOther.mStart, mOther.mEnd, /*inNotify=*/true);
            // Keeps what was just taken out, ready for the next Undo or redo.
            mOther = std::move(former);
        }
        void Undo() { Do(); }
    };
    AddStep(inSteps, ExchangeTarget{inContent, inTarget});
}

}
