#include <Audio/StackAudioRenderContextDescender.h>
#include <qelcore/Debug.h>

namespace CV {

StackAudioRenderContextDescender::StackAudioRenderContextDescender(const SN::IAudioRenderContextRef& inContext)
    : mContext(inContext)
{
    QELCORE_REQUIRE(mContext != NULL);
    mContext->Descend();
}

}
