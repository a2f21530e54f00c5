/*
 * Refills the buffer that the scanner reads from. The unread bytes move to the front, so pointers
 * into the buffer are stale after a read.
 */
#include "FileDataSource.h"
#include <cstring>

namespace CV::ProjectLoader {

bool FileDataSource::ReadBlock()
{
    if (mIsCanceled) return false;
    const std::size_t kept = mEnd - mPosition;
    // Doubles the buffer once more than half is kept: 200 KB left of 256 KB makes it 512 KB.
    if (2 * kept > mBuffer.size()) {
        std::vector<char> buffer(2 * mBuffer.size());
        std::memcpy(buffer.data(), mPosition, kept);
        mBuffer.swap(buffer);
    } else std::memmove(mBuffer.data(), mPosition, kept);
    std::size_t size = 0;
    if (!ResultSucceeded(mFile.Read(mBuffer.data() + kept, mBuffer.size() - 1 - kept, size))) size = 0;
    mBuffer[kept + size] = 0;
    mPosition = mBuffer.data();
    mEnd = mPosition + kept + size;
    if (size == 0) return false;
    // Both totals are rounded up: the first 1500 bytes report 2 steps, and 500 more report none.
    const UInt64 steps =
        (mSize + size + kProgressStep - 1) / kProgressStep - (mSize + kProgressStep - 1) / kProgressStep;
    mSize += size;
    mProgress.Step(mTask, static_cast<SInt32>(steps));
    mIsCanceled = mProgress.IsCanceled();
    return !mIsCanceled;
}

}
