#pragma once
#include "TimelineState.h"
#include <Zephyrbase/Cutlist.h>

/// What a sequence keeps of its picture and sound, and has to work out anew when an edit concerns it.
namespace TestEditing {

/// While it exists, a host makes cut lists. Their segments depend on all that is seen, and an update looks only at its
/// range: a list that was not told of a change differs from a new one.
struct ExactCutlists {
    ExactCutlists();
    ExactCutlists(const ExactCutlists&) = delete;
    ~ExactCutlists() { ZB::SetCutlistFactory({}); }
};

/// The cut lists, and the hashes and preview IDs of the sound, equal new ones. Throws a Fault otherwise.
void CheckKeptResults(const SequenceRef& inSequence);

/// Those results, with the lengths, delays and marker times that follow from the stored values. A line for each.
std::string DescribeResults(const SequenceRef& inSequence);
}
