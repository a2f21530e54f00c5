#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Component/Param/KeyframeStorage.h>
#include <string>
#include <string_view>

namespace CV {

/// The forms that the text of a keyframe has had, oldest first.
enum KeyframeTextForm : UInt32 {
    kKeyframeText_Spaced,        // seconds, value and mode, with blanks between them
    kKeyframeText_Short,         // ticks, value and mode, with commas
    kKeyframeText_DoubledSpeeds, // the full form, of the one version that wrote its speeds doubled
    kKeyframeText_Full,
};

/// How a kind of parameter stores its keyframes.
struct KeyframeTextFormat {
    /// The version of the class that first wrote the full form, with doubled speeds; 0: it always had the present one.
    UInt32 mFullFormSince = 0;

    /// Whether numbers lose the zeros at their ends. They keep their point: "2.".
    bool mIsTrimmed = true;

    /// The last mode that the kind can interpolate. A keyframe of a higher one is read as linear.
    UInt32 mHighestMode = ZB::kfInterpolation_Time;
};

/// Keyframes as documents have them, in UTF-8. The full form is
///     ticks,value,mode,flags,incoming speed,incoming influence,outgoing speed,outgoing influence
/// and for a point, whose value is x:y, it goes on
///     ,spatial mode,spatial flags,incoming x,incoming y,outgoing x,outgoing y
/// A string that is empty or holds a delimiter is "=" and its Base64, with a ninth field "1" to say so.
/// Data is "ticks,Base64" as a text, but is stored under keys of its own. In a list, ";" follows each keyframe.
template <class T> struct KeyframeSerializer {
    using K = ParamKeyframe<T>;

    /// Writes the start keyframe and the keyframes.
    static void SerializeOut(StoredPart& ioPart, const KeyframeStorage<T>& inStorage,
                             const KeyframeTextFormat& inFormat);

    /// Reads them. A field that is missing or no finite number is 0, and of two keyframes at one time the first stays.
    /// An influence outside 0 to 1 is an input contract violation.
    static void SerializeIn(StoredPart& ioPart, KeyframeStorage<T>& ioStorage, const KeyframeTextFormat& inFormat);

    static std::string KeyframeToString(const K& inKeyframe, bool inIsTrimmed);
    static std::string KeyframesToString(const KeyframeList<K>& inKeyframes, bool inIsTrimmed);
};

using PointKeyframeSerializer = KeyframeSerializer<PointValue>;
using ArbKeyframeSerializer = KeyframeSerializer<BinaryData>;

}
