#include <Core/UnannouncedSound.h>
#include <atomic>

namespace CV {

static std::atomic<UInt32> sCount{0};

void NoteUnannouncedSound() { ++sCount; }
UInt32 GetUnannouncedSoundCount() { return sCount; }

}
