#pragma once
#include <CV/Core/Types.h>
#include <Content/IContentPrivate.h>

namespace CV {

/// What a content plays, whichever clips play that.
struct ContentTarget {
    UlvoUnknownRef mTarget; // a media or a sequence
    TickTime mDuration;
    FilmStream mStream;
    TickTime mStart = kTime_Invalid, mEnd = kTime_Invalid; // the boundaries
    bool mIsWaiting = false;
};

/// The clips that play the content hear of it.
void CommitTarget(const IContentRef& inContent, const ContentTarget& inTarget, const ITransactionRef& inSteps);
}
