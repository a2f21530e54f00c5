#pragma once
#include "Shot.h"
#include <CV/CV.h>

/// Has a sequence describe its sound, as the graph that a renderer of sound reads.
SN::IAudioGeneratorRef MakeAudioGraph(const CV::ISequenceRef& inSequence);

/// The same on a player's own thread, while the user edits. When an edit comes first the answer is empty: play on with
/// the former graph, and ask again.
SN::IAudioGeneratorRef MakeAudioGraph(const CV::ISequenceRef& inSequence, const CV::IDataLockRef& inDataLock);

/// The takes to mix at a time, read from that graph.
Shots FindSounds(const SN::IAudioGeneratorRef& inGraph, const CV::TickTime& inTime);
