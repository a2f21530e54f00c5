#pragma once
#include <TestCode/TestFixtures.h>

namespace CV {
/// What a trim, roll, slip or slide query must answer to one proposed offset, in the notation of TimelineLayout.h.
struct OffsetAnswer {
    std::string_view mProposed;
    std::string_view mLegal;
    std::string_view mFeedback;
    /// A failure names the line of its row.
    TimelineLayout::Caller mRow = TimelineLayout::Caller::current();
};
using OffsetAnswers = std::vector<OffsetAnswer>;
using OffsetQuery = std::function<TickTime(const TickTime& inOffset, ITrackItemGroupRef* outFeedbackGroup)>;

/// Asks for one row after the other, with the same reference for the feedback.
inline void CheckAnswers(const OffsetQuery& inQuery, const OffsetAnswers& inAnswers)
{
    ITrackItemGroupRef feedback;
    for (const OffsetAnswer& answer : inAnswers) {
        const TickTime legalOffset = inQuery(TimelineLayout::ParseTime(answer.mProposed), &feedback);
        TimelineLayout::CheckTime("legalOffset", legalOffset, TimelineLayout::ParseTime(answer.mLegal), answer.mRow);
        TimelineLayout::CheckFeedback(feedback, answer.mFeedback, answer.mRow);
    }
}
}
