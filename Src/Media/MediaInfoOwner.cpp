/*
 * Guards the media information, its state and the number of the look-up under way with one lock.
 * BeginRelink hands out a number, and EndRelink or GiveUpRelink count only while that number is
 * still current. Setting the information or marking it stale resets the number to 0, which
 * overtakes whatever is under way.
 */
#include <CV/Media/IMediaInfo.h>
#include <Media/MediaInfoOwner.h>

namespace CV {

IMediaInfoRef MediaInfoOwner::GetMediaInfo() const
{
    const Ulvo::CriticalSectionLock lock(mLock);
    return mMediaInfo;
}

MediaInfoOwner::State MediaInfoOwner::GetMediaInfoState() const
{
    const Ulvo::CriticalSectionLock lock(mLock);
    return mState;
}

void MediaInfoOwner::SetMediaInfo(const IMediaInfoRef& inMediaInfo)
{
    // After the swap this holds the old one, which is released when the lock is free again.
    IMediaInfoRef mediaInfo = inMediaInfo;
    const Ulvo::CriticalSectionLock lock(mLock);
    mMediaInfo.Swap(mediaInfo);
    mState = kLinked;
    mRelink = 0;
}

void MediaInfoOwner::MarkMediaInfoStale()
{
    const Ulvo::CriticalSectionLock lock(mLock);
    mState = kStale;
    mRelink = 0;
}

void MediaInfoOwner::MarkFileChanged()
{
    const Ulvo::CriticalSectionLock lock(mLock);
    mHasFileChanged = true;
}

bool MediaInfoOwner::HasFileChanged() const
{
    const Ulvo::CriticalSectionLock lock(mLock);
    return mHasFileChanged;
}

// Returns 0 if no look-up may begin. A linked media whose file has changed stays linked while it
// is read again.
UInt32 MediaInfoOwner::BeginRelink()
{
    const Ulvo::CriticalSectionLock lock(mLock);
    const bool readsAgain = mState == kLinked && mHasFileChanged && mMediaInfo;
    if (mRelink != 0 || (mState != kStale && !readsAgain)) return 0;
    if (mState == kStale) mState = kRelinking;
    // Cleared before the file is read, so that a change during the reading shows again.
    mHasFileChanged = false;
    // The count skips 0 when it wraps, since 0 means none.
    if (++mRelinkCount == 0) ++mRelinkCount;
    return mRelink = mRelinkCount;
}

void MediaInfoOwner::GiveUpRelink(UInt32 inNumber)
{
    const Ulvo::CriticalSectionLock lock(mLock);
    if (inNumber == 0 || inNumber != mRelink) return;
    mState = kStale;
    mRelink = 0;
}

bool MediaInfoOwner::EndRelink(UInt32 inNumber, const IMediaInfoRef& inMediaInfo)
{
    IMediaInfoRef mediaInfo = inMediaInfo;
    const Ulvo::CriticalSectionLock lock(mLock);
    // If look-up 5 was overtaken and 6 has begun, ending 5 changes nothing.
    if (inNumber == 0 || inNumber != mRelink) return false;
    mMediaInfo.Swap(mediaInfo);
    mState = kLinked;
    mRelink = 0;
    return true;
}

}
