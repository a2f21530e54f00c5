#include <algorithm>
#include <cstdlib>
#include <qeltemporalxmp/Marker.h>

using Records = std::vector<qeltemporalxmp::MarkerRef>;

static Records Read(std::string_view inPacket, TXMPMeta& outMeta)
{
    outMeta.ParseFromBuffer(inPacket.data(), static_cast<XMP_StringLen>(inPacket.size()));
    Records records;
    qeltemporalxmp::ReadAllMarkers(outMeta, records);
    return records;
}

static std::string SerializeWithoutMarkers(TXMPMeta& ioMeta)
{
    qeltemporalxmp::WriteAllMarkers({}, ioMeta);
    std::string text;
    ioMeta.SerializeToBuffer(&text);
    return text;
}

// A packet is refused, or its markers can be written into it and come back the same, and so does all the rest.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* inData, std::size_t inSize)
{
    TXMPMeta meta;
    Records records;
    std::string written, rest;
    try {
        records = Read({reinterpret_cast<const char*>(inData), inSize}, meta);
        qeltemporalxmp::WriteAllMarkers(records, meta);
        meta.SerializeToBuffer(&written);
        rest = SerializeWithoutMarkers(meta);
    } catch (const XMP_Error&) {
        return 0;
    }
    const auto isSame = [](const auto& inOne, const auto& inOther) {
        return *inOne == *inOther && inOne->GetGUID() == inOther->GetGUID();
    };
    const bool hasReplacements = written.find("\uFFFD") != written.npos; // of characters that only XML 1.1 can hold
    if (!std::ranges::equal(records, Read(written, meta), isSame) && !hasReplacements) std::abort();
    if (SerializeWithoutMarkers(meta) != rest) std::abort();
    return 0;
}
