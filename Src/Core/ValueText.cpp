#include <Core/ValueText.h>
#include <qelcore/JSON.h>
#include <utility>
#include <vector>

namespace CV {
namespace JSON = qelcore::serialization;

static const UTF16String kWrapper = u"SerializerWrappedObject", kChannelLabel = u"channellabel";

char* PutText(char* outText, const Guid& inGuid)
{
    const auto put = [&outText]<class N>(N inNumber) {
        for (int shift = sizeof(N) * 8 - 4; shift >= 0; shift -= 4) *outText++ = "0123456789abcdef"[inNumber >> shift & 15];
    };
    put(inGuid.mData1);
    *outText++ = '-';
    put(inGuid.mData2);
    *outText++ = '-';
    put(inGuid.mData3);
    for (std::size_t i = 0; i < inGuid.mData4.size(); ++i) {
        if (i == 0 || i == 2) *outText++ = '-';
        put(inGuid.mData4[i]);
    }
    return outText;
}

// Documents repeat the same few layouts for every clip.
template <class To, class From, class Key, class Make> static const To& Remember(const Key& inKey, Make inMake)
{
    static thread_local std::vector<std::pair<From, To>> sKnown;
    for (const auto& [key, value] : sKnown)
        if (key == inKey) return value;
    To value = inMake();
    if (sKnown.size() == 16) sKnown.clear();
    return sKnown.emplace_back(inKey, std::move(value)).second;
}

const std::string& GetLayoutText(const ZB::AudioChannelLayout& inLayout)
{
    return Remember<std::string, ZB::AudioChannelLayout>(inLayout, [&inLayout] {
        JSON::grammar::array channels;
        for (const auto& channel : inLayout) channels.emplace_back(JSON::grammar::object{{kChannelLabel, std::int64_t(channel.mChannelLabel)}});
        return Ulvo::MakeStdString(JSON::GetJSONString(JSON::grammar::object{{kWrapper, std::move(channels)}}));
    });
}

void ParseText(std::string_view inText, ZB::AudioChannelLayout& outLayout)
{
    outLayout = Remember<ZB::AudioChannelLayout, std::string>(inText, [inText] {
        const JSON::Variant value = JSON::JSONParse(Ulvo::MakeString(inText));
        const JSON::Variant* const wrapped = JSON::GetVariantInObject(value, kWrapper);
        const auto* const channels = std::get_if<JSON::grammar::array>(wrapped ? wrapped : &value);
        if (!channels) throw qelcore::Exception("no channel layout");
        ZB::AudioChannelLayout layout;
        for (const JSON::Variant& channel : *channels) JSON::ExtractPropertyFromObject(channel, kChannelLabel, layout.emplace_back().mChannelLabel);
        return layout;
    });
}
}
