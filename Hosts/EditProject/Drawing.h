#pragma once
#include <CV/CV.h>

/// Draws the tracks of a sequence in the terminal, with its markers, transitions and effects.
void DrawTimeline(const CV::ISequenceRef& inSequence);

/// Lists the bins of a project, then draws each of its sequences.
void DrawProject(const CV::IProjectRef& inProject);
