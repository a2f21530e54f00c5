#include <CV/Core/SerializationErrors.h>
#include <Core/FileDataSink.h>
#include <UlvoFoundation/File.h>
#include <qelcore/Debug.h>

namespace CV {

Result StreamDataSink::Write(const char* inData, UInt32 inSize)
{
    mStream.write(inData, inSize);
    return mStream.fail() ? kResult_Unspecified : kResult_DocumentDone;
}

FileDataSink::FileDataSink(Ulvo::File& inFile) : mFile(inFile) { QELCORE_REQUIRE(inFile.IsOpen()); }

Result FileDataSink::Write(const char* inData, UInt32 inSize)
{
    // A save ends when all is on the disk, which can work while the rest of the text is made.
    constexpr UInt64 kPortion = 8 << 20;
    if (mWaitingSize >= kPortion) {
        mFile.StartWritingBack();
        mWaitingSize = 0;
    }
    mWaitingSize += inSize;
    return mFile.Write(inData, inSize);
}
}
