#pragma once
#include "Event.h"
#include "Progress.h"
#include <UlvoFoundation/File.h>
#include <string_view>
#include <vector>

namespace CV::ProjectLoader {

class FileDataSource { // the file and the one buffer that all scanning of a load shares
public:
    FileDataSource(const UTF16String& inPath, Progress& ioProgress) : mProgress(ioProgress), mBuffer(kBlockSize)
    {
        mPosition = mEnd = mBuffer.data();
        if (ResultSucceeded(mFile.Create(inPath, Ulvo::File::kAccess_Read)))
            mBlockCount = static_cast<SInt32>(Ulvo::File::SizeOnDisk(inPath) / kProgressStep) + 1;
    }
    bool IsOpen() const { return mFile.IsOpen(); }
    SInt32 GetBlockCount() const { return mBlockCount; } // the steps of the task that ReadBlock reports to
    void SetTask(SInt32 inTask) { mTask = inTask; }
    bool ReadBlock(); // keeps what stands from mPosition on, and reads behind it; false: the end, or canceled
    std::string_view GetRest() const { return {mPosition, mEnd}; } // of what has been read
    Event GetEndEvent() const { return mIsCanceled ? kEvent_Canceled : kEvent_Continue; }
    const char *mPosition = nullptr, *mEnd = nullptr; // the byte at mEnd is 0
private:
    static constexpr std::size_t kBlockSize = 256 << 10, kProgressStep = 1024;
    Ulvo::File mFile;
    Progress& mProgress;
    std::vector<char> mBuffer; // larger only for a longer tag or text
    UInt64 mSize = 0;          // read so far
    SInt32 mBlockCount = 1, mTask = 0;
    bool mIsCanceled = false;
};

}
