#pragma once
#include <CV/Component/IComponentParam.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Component/KeyframeStorage.h>
#include <UlvoFoundation/Geometry.h>
#include <Zephyrbase/BinaryData.h>
#include <string>
#include <string_view>
#include <vector>

namespace CV {
enum KeyframeTextForm : UInt32 {
    kKeyframeText_Spaced,    // seconds, value, mode; spaces between
    kKeyframeText_Short,     // ticks, value, mode; commas
    kKeyframeText_Corrected, // the full form of the one version that wrote other speeds
    kKeyframeText_Full,
};
template <class T> struct KeyframeSerializer { // keyframes as documents have them, in UTF-8
    using K = ParamKeyframe<T>;
    static void Serialize(StoredPart& ioPart, KeyframeStorage<T>& ioStorage, UInt32 inFullFormSince,
                          bool inIsTrimmed); // "StartKeyframe" and "Keyframes"
    static std::string KeyframeToString(const K& inKeyframe, bool inIsTrimmed);
    static std::string KeyframesToString(const KeyframeList<K>& inKeyframes, bool inIsTrimmed);
    static K StringToKeyframe(std::string_view inText, KeyframeTextForm inForm);
    static std::vector<K> StringToKeyframes(std::string_view inText, KeyframeTextForm inForm);
};
using PointKeyframeSerializer = KeyframeSerializer<Ulvo::ParamPoint<double>>;
using ArbKeyframeSerializer = KeyframeSerializer<ZB::BinaryData>; // Serialize has keys of its own
}
