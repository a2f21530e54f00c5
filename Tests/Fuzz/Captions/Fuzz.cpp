#include <UlvoFoundation/TestFolder.h>
#include <cstdlib>
#include <qelcaptioning/Captioning.h>
#include <qelcore/Error.h>

// The bytes are tried as a caption file, and as the text of a project. Whatever is taken is stored and comes back.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* inData, std::size_t inSize)
{
    static const TestFolder sFolder;
    const std::string text(reinterpret_cast<const char*>(inData), inSize);
    qelcaptioning::FileData fileData;
    qelcaptioning::Data data, again;
    try {
        if (ImportCaptionFile(sFolder.Write("Film.mcc", text), fileData)) ConvertFileDataToCaptionData(fileData, data);
        else data.SerializeInFromString(qelcore::utility::UTF8to16(text));
    } catch (const qelcore::Exception&) {
        return 0;
    }
    again.SerializeInFromString(data.SerializeOutToString());
    if (again != data) std::abort();
    qelcaptioning::CaptioningModelRef model;
    for (const bool is708 : {false, true})
        GetModelFromData(data, qelmediatypes::kTime_Min, qelmediatypes::kTime_Max, {is708, 1}, model);
    return 0;
}
