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
}

void MediaInfoOwner::MarkMediaInfoStale()
{
    const Ulvo::CriticalSectionLock lock(mLock);
    mState = kStale;
}

UInt32 MediaInfoOwner::BeginRelink()
{
    const Ulvo::CriticalSectionLock lock(mLock);
    if (mState != kStale) return 0;
    mState = kRelinking;
    if (++mRelinkCount == 0) ++mRelinkCount;
    return mRelinkCount;
}

void MediaInfoOwner::GiveUpRelink(UInt32 inNumber)
{
    const Ulvo::CriticalSectionLock lock(mLock);
    if (mState == kRelinking && inNumber == mRelinkCount) mState = kStale;
}

bool MediaInfoOwner::EndRelink(UInt32 inNumber, const IMediaInfoRef& inMediaInfo)
{
    IMediaInfoRef mediaInfo = inMediaInfo;
    const Ulvo::CriticalSectionLock lock(mLock);
    if (mState != kRelinking || inNumber != mRelinkCount) return false;
    mMediaInfo.Swap(mediaInfo);
    mState = kLinked;
    return true;
}

}
