#include <Audio/PreviewID.h>
#include <Core/UnannouncedSound.h>
#include <mutex>

namespace CV {

static std::mutex sPreviewIDLock; // of every preview ID; held only while one is read or stored

void PreviewID::MarkStale(bool inForce)
{
    const std::lock_guard lock(sPreviewIDLock);
    ++mState;
    mForce = mForce || inForce;
}

UTF16String PreviewID::Get(const Collect& inCollect)
{
    std::unique_lock lock(sPreviewIDLock);
    const UInt32 state = mState + GetUnannouncedSoundCount();
    if (mTextState == state) return mText;
    const bool force = mForce;
    lock.unlock();

    AudioHashAccumulator hash;
    inCollect(hash, force);
    UTF16String text = MakePreviewID(mID, hash);

    lock.lock();
    if (mState + GetUnannouncedSoundCount() == state) { // else it has changed meanwhile, and the next call looks again
        mText = text;
        mTextState = state;
        mForce = false;
    }
    return text;
}

UTF16String MakePreviewID(const Guid& inID, const AudioHashAccumulator& inHash)
{
    return inID.AsString() + u'+' + AudioHashToString(inHash.GetHash());
}

}
