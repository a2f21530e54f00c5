#include <Audio/StackAudioRenderContextDescender.h>
#include <Core/UnannouncedSound.h>
#include <qelcore/Debug.h>

namespace CV {

StackAudioRenderContextDescender::StackAudioRenderContextDescender(const SN::IAudioRenderContextRef& inContext)
    : mContext(inContext)
{
    QELCORE_REQUIRE(mContext != NULL);
    // Once for each graph: an effect may have turned its knob without a word, and the files of that sound are old.
    if (mContext->GetDepth() == 0) NoteUnannouncedSound();
    mContext->Descend();
}

}
