#pragma once
#include <CV/Project/IProjectItem.h>
#include <functional>
#include <vector>

// What lies behind the clip items of a bin tree.
namespace CV {

// Also visits the master clips inside listed bins.
void VisitMasterClips(const ProjectItemList& inItems, const std::function<void(const IMasterClipRef&)>& inVisit);

/// What a master clip plays: each media and sequence once, in the order of its clips.
struct PlayedParts {
    std::vector<IMediaRef> mMedia;
    std::vector<ISequenceRef> mSequences;
};
PlayedParts GetPlayedParts(const IMasterClipRef& inMasterClip);

/// Commits an edit after which the project has the items, or has them no more. Sound is conformed while it has its media.
void CommitWithSound(const ProjectItemList& inItems, const std::function<void()>& inEdit,
                     const ITransactionRef& inTransaction);

/// The sequences that the items play, then those inside them: each once, in the order in which they are played.
struct SequencesBehindItems {
    std::vector<ISequenceRef> mSequences;
    std::size_t mPlayedCount = 0; // by the items themselves
};
SequencesBehindItems GetSequencesBehind(const ProjectItemList& inItems);

/// Visits the clip items that have a master clip, also those that lie in the listed bins.
void VisitClipItems(const ProjectItemList& inItems, const std::function<void(const IClipProjectItemRef&)>& inVisit);

}
