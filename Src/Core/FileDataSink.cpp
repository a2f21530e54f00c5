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

Result FileDataSink::Write(const char* inData, UInt32 inSize) { return mFile.Write(inData, inSize); }
}
