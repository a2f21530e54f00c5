#pragma once
#include "SequenceSteps.h"
#include <Sequence/Action/GroupActions.h>
#include <Sequence/TrackItemGroup/PersistentGroup.h>

/// What the edits of links and groups have in common. A clip is in one link and one group of its sequence at most.
namespace CV {
using TrackItems = std::vector<TrackItemRef>;

/// The clips that now lie where the list says.
TrackItemGroupRef FindListedClips(const Sequence& inSequence, const TrackItemInfoList& inList);

/// The item has come into a link, or left one. If it is on a track, it says so, and its track is drawn again there.
void AnnounceLinkChange(const TrackItemRef& inItem, const ITransactionRef& inTransaction);
/// The same about a group.
void AnnounceGroupChange(const TrackItemRef& inItem, const ITransactionRef& inTransaction);

/// The items leave the group and say so.
void RemoveFromGroup(const PersistentGroupRef& inGroup, const TrackItems& inItems,
                     const ITransactionRef& inTransaction);
void DissolveLink(const LinkContainerRef& inContainer, const LinkRef& inLink, const ITransactionRef& inTransaction);
/// Takes the item out of its link, if it has one. A link that would keep a single item is dissolved.
void LeaveLink(const SequenceRef& inSequence, const TrackItemRef& inItem, const ITransactionRef& inTransaction);
/// Hands a link from the sequence to a group, or back.
void MoveLink(const LinkRef& inLink, const LinkContainerRef& inFrom, const LinkContainerRef& inTo,
              const ITransactionRef& inTransaction);
/// The group leaves the sequence, which gets its links, and lets go of every item.
void DissolveGroup(const SequenceRef& inSequence, const PersistentGroupRef& inGroup,
                   const ITransactionRef& inTransaction);

/// The clips that have no group join that of the others, or a new one if none has any. Their links come along, unless
/// they reach out of it.
void GroupClips(const SequenceRef& inSequence, TrackItems inClips, const ITransactionRef& inTransaction);

/// Links and groups new clips in the sequence as they are in their selection.
void TieNewClips(const SequenceRef& inSequence, const PersistentGroupContainer& inTies,
                 const ITransactionRef& inTransaction);
}
