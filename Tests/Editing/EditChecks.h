#pragma once
#include "RandomEditor.h"
#include <UlvoMessaging/Station.h>
#include <set>
#include <stdexcept>

/// What has to hold after a random edit. Each check throws a Fault that says what does not.
namespace TestEditing {

struct Fault : std::runtime_error {
    using runtime_error::runtime_error;
};

/// The timeline is sound, its video lies on frames, every clip has content between its points and knows whether it is
/// linked and grouped, and its current selection holds items of its tracks, in order.
void CheckSequence(const SequenceRef& inSequence);
/// The items are where the feedback of the edit's query showed them.
void CheckFeedback(const RandomEdit& inEdit, const Sequence& inSequence);
/// The edit has changed nothing that is none of its business.
void CheckSideEffects(const RandomEdit& inEdit, const TimelineState& inBefore, const TimelineState& inAfter);
/// The messages cover every time at which the sequence plays something else now.
void CheckMessages(const std::vector<SequenceChangedMessage>& inMessages, const TimelineState& inBefore,
                   const TimelineState& inAfter);

/// Hears clips tell that they have come into a link or a group, or are in none any more.
class TieListener : public Ulvo::Listener {
public:
    /// Call it before the edit.
    void Follow(const TimelineState& inState);
    /// Each clip that was on a track before, and is now, has told what has become of it. Then all that is forgotten.
    void Check(const TimelineState& inBefore, const TimelineState& inAfter);

private:
    void OnMessage(const Message& inMessage) override;

    std::set<ITrackItemRef> mFollowed, mLinkChanges, mGroupChanges;
};

using Elements = std::vector<std::string_view>;
/// Two documents are the same, but for the counters from which new objects get their IDs, and the values of inIgnored.
void CheckDocument(const std::string& inWhen, const std::string& inFound, const std::string& inExpected,
                   const Elements& inIgnored = {});
}
