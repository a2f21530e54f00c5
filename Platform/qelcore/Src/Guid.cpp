#include <qelcore/Guid.h>

#include <pthread.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <system_error>
#include <type_traits>

namespace qelcore::utility {

static_assert(sizeof(Guid) == 16 && std::is_trivially_copyable_v<Guid>);

namespace {

std::array<char, 36> WriteText(const Guid& inGuid)
{
    std::array<char, 36> text;
    inGuid.PutText(text.data());
    return text;
}

// Random bytes for the next GUIDs of a thread: asking the system for those of each one takes ten times as long.
struct RandomBytes {
    std::array<std::uint8_t, 256> mBytes; // as many as the system gives at once
    std::size_t mCount;                   // so many of them are left, at the front
};
constinit thread_local RandomBytes sRandomBytes{};

}

Guid Guid::CreateUnique()
{
    // The child of a fork has one thread, and must not make the GUIDs that its parent makes.
    [[maybe_unused]] static const int sForgetsAfterFork =
        pthread_atfork(nullptr, nullptr, [] { sRandomBytes.mCount = 0; });
    RandomBytes& random = sRandomBytes;
    if (random.mCount == 0) {
        if (getentropy(random.mBytes.data(), random.mBytes.size()) != 0)
            throw std::system_error(errno, std::generic_category(), "getentropy");
        random.mCount = random.mBytes.size();
    }
    std::array<std::uint8_t, 16> bytes;
    random.mCount -= bytes.size();
    std::copy_n(random.mBytes.begin() + random.mCount, bytes.size(), bytes.begin());
    bytes[6] = (bytes[6] & 0x0F) | 0x40; // a random GUID says so in these bits, which also keep it from being nil
    bytes[8] = (bytes[8] & 0x3F) | 0x80;
    Guid result;
    result.SetBytes(bytes);
    return result;
}

char* Guid::PutText(char* outText) const
{
    const auto put = [&outText]<class N>(N inNumber) {
#pragma GCC unroll 8
        for (std::size_t digit = 2 * sizeof(N); digit != 0; --digit)
            *outText++ = "0123456789abcdef"[inNumber >> 4 * (digit - 1) & 15];
    };
    put(mData1);
    *outText++ = '-';
    put(mData2);
    *outText++ = '-';
    put(mData3);
#pragma GCC unroll 8
    for (std::size_t i = 0; i < 8; ++i) {
        if (i == 0 || i == 2) *outText++ = '-';
        put(mData4[i]);
    }
    return outText;
}

UTF16String Guid::AsString() const
{
    const auto text = WriteText(*this);
    return {text.begin(), text.end()};
}

std::ostream& operator<<(std::ostream& ioStream, const Guid& inGuid)
{
    const auto text = WriteText(inGuid);
    return ioStream << std::string_view(text.data(), text.size());
}

}

std::size_t std::hash<qelcore::utility::Guid>::operator()(const qelcore::utility::Guid& inGuid) const noexcept
{
    return std::hash<std::string_view>{}({reinterpret_cast<const char*>(&inGuid), sizeof inGuid});
}
