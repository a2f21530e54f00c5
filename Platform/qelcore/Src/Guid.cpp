#include <qelcore/Guid.h>

#include <boost/uuid/random_generator.hpp>

#include <type_traits>

namespace qelcore::utility {

static_assert(sizeof(Guid) == 16 && std::is_trivially_copyable_v<Guid>);

namespace {

std::array<char, 36> WriteText(const Guid& inGuid)
{
    std::array<char, 36> text;
    char* position = text.data();
    const auto write = [&position](std::uint64_t inValue, int inDigits) {
        for (int shift = 4 * (inDigits - 1); shift >= 0; shift -= 4) *position++ = "0123456789abcdef"[inValue >> shift & 15];
    };
    write(inGuid.mData1, 8);
    *position++ = '-';
    write(inGuid.mData2, 4);
    *position++ = '-';
    write(inGuid.mData3, 4);
    *position++ = '-';
    for (std::size_t i = 0; i < inGuid.mData4.size(); ++i) {
        if (i == 2) *position++ = '-';
        write(inGuid.mData4[i], 2);
    }
    return text;
}

}

Guid Guid::CreateUnique()
{
    const boost::uuids::uuid random = boost::uuids::random_generator()(); // its version bits keep it from being nil
    Guid result;
    result.SetBytes(std::to_array(random.data));
    return result;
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
