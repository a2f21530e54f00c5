/*
 * Keeps the nodes built while the depth is above zero, by owner, and works out where a recording
 * ends.
 */
#include "AudioRenderContext.h"

namespace SN {
void AudioRenderContext::Remember(const Ulvo::UlvoUnknownRef& inOwner, const IAudioGeneratorRef& inNode)
{
    // The key does not depend on which interface inOwner is. Holding the owner beside its node
    // keeps its address from being reused by another object.
    if (inOwner && mDepth > 0 && !mSettings.mIsCloningDisabled)
        mBuilt[Ulvo::AskForUnknown(inOwner.Get())] = {inOwner, inNode};
}

IAudioGeneratorRef AudioRenderContext::Find(const Ulvo::UlvoUnknownRef& inOwner) const
{
    if (!inOwner || mSettings.mIsCloningDisabled) return {};
    const auto found = mBuilt.find(Ulvo::AskForUnknown(inOwner.Get()));
    return found == mBuilt.end() ? IAudioGeneratorRef() : found->second.mNode;
}

void AudioRenderContext::Ascend()
{
    QELCORE_ASSERT(mDepth > 0);
    // Leaving the outermost level drops the nodes, so none is found by a later build.
    if (mDepth > 0 && --mDepth == 0) mBuilt.clear();
}

TickTime AudioRenderContext::GetRecordEnd() const
{
    // An unlimited duration stays kTime_Max, as adding the start could overflow.
    return mSettings.mDuration == qelmediatypes::kTime_Max ? qelmediatypes::kTime_Max
                                                           : mSettings.mStart + mSettings.mDuration;
}
}
