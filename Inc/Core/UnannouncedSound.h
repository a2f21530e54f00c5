#pragma once
#include <CV/Core/Types.h>

/// A hash of sound is kept until a message tells of a change. A setter that sends none cannot reach the hashes of the
/// clips, tracks and outer sequences that play its object, so it outdates all hashes of the process instead. Each is
/// made anew when it is next asked for; edits, which are frequent, don't call this. Any thread, without a lock.
namespace CV {

/// Call it after the change.
void NoteUnannouncedSound();

/// How often NoteUnannouncedSound has been called.
UInt32 GetUnannouncedSoundCount();

}
