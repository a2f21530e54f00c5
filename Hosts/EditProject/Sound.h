#pragma once
#include "Shot.h"
#include <CV/CV.h>

/// Has a sequence describe its sound, as the graph that a renderer of sound reads.
SN::IAudioGeneratorRef MakeAudioGraph(const CV::ISequenceRef& inSequence);

/// The takes to mix at a time, read from that graph.
Shots FindSounds(const SN::IAudioGeneratorRef& inGraph, const CV::TickTime& inTime);
