#pragma once
#include "Shot.h"
#include <CV/CV.h>
#include <functional>

/// Draws the tracks of a sequence in the terminal, with its markers, transitions and effects.
void DrawTimeline(const CV::ISequenceRef& inSequence);

/// Lists what a renderer plays up to a time: a line for each stretch in which the same takes go on.
void ListShots(const std::string& inLabel, const CV::TickTime& inEnd, const CV::FrameRate& inFrameRate,
               const std::function<Shots(const CV::TickTime&)>& inFind);

/// Lists the bins of a project, then draws each of its sequences.
void DrawProject(const CV::IProjectRef& inProject);
