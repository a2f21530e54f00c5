#include <CV/Core/SerializationErrors.h>
#include <Core/FileDataSink.h>
#include <UlvoFoundation/File.h>
#include <qelcore/Debug.h>

namespace CV {

Result StreamDataSink::Write(const char* inData, UInt32 inSize)
{
    mStream.write(inData, inSize);
    return mStream.fail() ? -1 : kResult_DocumentDone;
}

FileDataSink::FileDataSink(Ulvo::File& inFile) : mFile(inFile) { QELCORE_REQUIRE(inFile.IsOpen()); }

Result FileDataSink::Write(const char* inData, UInt32 inSize)
{
    constexpr UInt64 kPortion =
        8 << 20; // a save ends when all is on the disk, which can work while the rest of the text is made
    if (mWaitingSize >= kPortion) {
        mFile.StartWritingBack();
        mWaitingSize = 0;
    }
    mWaitingSize += inSize;
    return mFile.Write(inData, inSize);
}
}
