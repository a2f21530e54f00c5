/*
 * Turns a channel matrix into nested JSON arrays and back, with one pair of a channel and its
 * outputs for each entry.
 */
#include <Sequence/ChannelMatrix.h>

namespace CV {

using qelcore::serialization::JSONCast;
using qelcore::serialization::Variant;
using JSONArray = qelcore::serialization::grammar::array;

Variant ChannelMatrixToJSON(const ChannelMatrix& inMatrix)
{
    JSONArray pairs;
    for (const auto& [channel, outputs] : inMatrix) {
        JSONArray numbers;
        for (const UInt32 output : outputs) numbers.push_back(std::uint64_t(output));
        pairs.push_back(JSONArray{std::uint64_t(channel), std::move(numbers)});
    }
    return pairs;
}

ChannelMatrix ChannelMatrixFromJSON(const Variant& inValue)
{
    ChannelMatrix matrix;
    for (const Variant& pair : JSONCast<JSONArray>(inValue)) {
        const JSONArray& values = JSONCast<JSONArray>(pair);
        // Both values are read by index below, so a shorter pair has to be refused first.
        if (values.size() < 2) throw qelcore::Exception("A pair of a channel matrix is not whole");
        // The entry is made even if the list of outputs is empty, so a silent channel survives. A
        // channel that comes twice gets the outputs of both pairs.
        std::set<UInt32>& outputs = matrix[JSONCast<UInt32>(values[0])];
        for (const Variant& output : JSONCast<JSONArray>(values[1])) outputs.insert(JSONCast<UInt32>(output));
    }
    return matrix;
}

}
