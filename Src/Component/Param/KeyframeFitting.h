#pragma once
#include <Zephyrbase/Keyframe.h>
#include <Zephyrbase/PointKeyframe.h>

// The rules by which a keyframe is fitted to those around it, before it is added or after an edit.
// Keyframes whose values follow no curve have no eases to fit, and are left alone.
namespace CV {

/// Null: there is none.
template <class K> struct Neighbours {
    const K* mPrevious = nullptr;
    const K* mNext = nullptr;
    const K* mBeforePrevious = nullptr;
    const K* mAfterNext = nullptr;
};

/// The eases of an automatic Bezier keyframe: one speed on both sides.
template <class K> void FitEase(K& ioKeyframe, const Neighbours<K>& inNeighbours);

/// The eases of a linear keyframe: on each side the slope towards that neighbour.
template <class K> void FitSlopes(K& ioKeyframe, const Neighbours<K>& inNeighbours);

/// The tangents of an automatic path.
void FitTangents(ZB::PointKeyframe& ioKeyframe, const Neighbours<ZB::PointKeyframe>& inNeighbours);

/// Fit the tangents or the eases, if the keyframe's modes leave them to its neighbours. False: they don't. The eases of
/// points are speeds along the path, so all paths around them come first.
bool FitPath(ZB::PointKeyframe& ioKeyframe, const Neighbours<ZB::PointKeyframe>& inNeighbours);
template <class K> bool FitPace(K& ioKeyframe, const Neighbours<K>& inNeighbours);

}
