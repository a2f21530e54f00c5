#pragma once
#include <CV/CV.h>
#include <vector>

/// A take at one moment of the film, as it is seen or heard.
struct Shot {
    CV::UTF16String mTake;
    CV::TickTime mTime; // in the take, as it is played: frame mTime.ToFrame64(IVideoStream::GetFrameRate()) of its file
    double mSpeed = 1;  // below zero, it plays backwards
    CV::UTF16String mEffects = {};
    bool mIsMixedIn = false; // a transition leads over to it, from the shot before
};
using Shots = std::vector<Shot>;
