#include <Core/ValueText.h>
#include <qelcore/JSON.h>
#include <utility>
#include <vector>

namespace CV {
namespace JSON = qelcore::serialization;

static const UTF16String kWrapper = u"SerializerWrappedObject", kChannelLabel = u"channellabel";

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
        for (const auto& channel : inLayout)
            channels.emplace_back(JSON::grammar::object{{kChannelLabel, std::int64_t(channel.mChannelLabel)}});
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
        for (const JSON::Variant& channel : *channels)
            JSON::ExtractPropertyFromObject(channel, kChannelLabel, layout.emplace_back().mChannelLabel);
        return layout;
    });
}
}
