#pragma once
#include <CV/Project/IProjectItem.h>
#include <functional>
#include <vector>

// What lies behind the clip items of a bin tree.
namespace CV {

// Also visits the master clips inside listed bins.
void VisitMasterClips(const ProjectItemList& inItems, const std::function<void(const IMasterClipRef&)>& inVisit);

struct PlayedParts { // each once, in the order of the clips that play them
    std::vector<IMediaRef> mMedia;
    std::vector<ISequenceRef> mSequences;
};
PlayedParts GetPlayedParts(const IMasterClipRef& inMasterClip);

/// Visits the clip items that have a master clip, also those that lie in the listed bins.
void VisitClipItems(const ProjectItemList& inItems, const std::function<void(const IClipProjectItemRef&)>& inVisit);

}
