/*
 * Default transitions, channel mappings and the mixdown type are kept as keyed properties of the
 * object that GetCorvel returns, not in the Preferences instance. The getters read through Get,
 * which tells an unset value from a set one, and choose their own fallback; the setters write
 * through Set, which marks the value as persistent. Separately, LoadPreferencesFile and
 * SavePreferencesFile move a whole Preferences object between memory and a file, under one fixed
 * key.
 */
#include "Preferences.h"
#include <CV/Core/ClassIDs.h>
#include <CV/Core/IProgress.h>
#include <CV/Core/SerializationErrors.h>
#include <CV/Core/StoredPart.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Corvel/PreferenceKeys.h>
#include <Core/CreatableClass.h>
#include <Core/Serializer.h>
#include <Sonarium/Sonarium.h>
#include <UlvoMessaging/Station.h>
#include <algorithm>
#include <optional>

namespace CV {

CV_CREATABLE_CLASS(Preferences)

static const ImmutableString kPreferencesKey = ImmutableString::CreateStatic("Preferences");

const StoredClass& Preferences::GetStoredClass() const
{
    static constexpr StoredClass kStored{"Preferences", kPreferencesClassID, 30};
    return kStored;
}

void Preferences::Serialize(StoredPart& ioPart)
{
    const UInt32 version = ioPart.GetVersion();
    // Only an equal version is read. A lower or a higher one throws before any property is
    // touched, so nothing is converted here.
    if (version != GetVersion()) throw exIncomingObjectVersionTooOld("Preferences", static_cast<SInt32>(version));
    SerializeProperties(ioPart);
}

Result LoadPreferencesFile(const UTF16String& inFilePath, PreferencesRef& outPreferences)
{
    QELCORE_REQUIRE(!inFilePath.empty());
    const Result result = Serializer::LoadObject(inFilePath, kPreferencesKey, {}, outPreferences);
    // A failed load has to leave outPreferences empty, so that no caller goes on with a half-read
    // object.
    QELCORE_ENSURE(ResultSucceeded(result) || outPreferences == NULL);
    return result;
}

Result SavePreferencesFile(const PreferencesRef& inPreferences, const UTF16String& inFilePath)
{
    QELCORE_REQUIRE(inPreferences != NULL);
    QELCORE_REQUIRE(!inFilePath.empty());
    // The key has to be the one that LoadPreferencesFile asks for, or the saved object would not
    // be found again.
    return Serializer::SaveObject(inPreferences, kPreferencesKey, inFilePath, {}, 0);
}

template <class T> static std::optional<T> Get(const ImmutableString& inKey) // empty: nobody has set it
{
    // T must be the type that the matching setter stores: UInt32 settings travel as UInt64, ticks
    // as SInt64.
    T value{};
    return IPropertiesRef(GetCorvel())->GetValue(inKey, value) ? std::optional(value) : std::nullopt;
}

template <class T> static void Set(const ImmutableString& inKey, const T& inValue)
{
    IPropertiesRef(GetCorvel())->SetValue(inKey, inValue, /*inPersistent=*/true);
}

static const ImmutableString& GetTransitionKey(bool inVideo)
{
    return inVideo ? kPrefsDefaultVideoTransitionMatchName : kPrefsDefaultAudioTransitionMatchName;
}

UTF16String Preferences::GetDefaultTransitionMatchName(bool inVideo)
{
    const UTF16String matchName = Get<UTF16String>(GetTransitionKey(inVideo)).value_or(UTF16String());
    QELCORE_ENSURE(!matchName.empty());
    return matchName;
}

void Preferences::SetDefaultTransitionMatchName(bool inVideo, const UTF16String& inMatchName)
{
    QELCORE_REQUIRE(!inMatchName.empty());
    Set(GetTransitionKey(inVideo), inMatchName);
}

UInt32 Preferences::GetDefaultVideoTransitionDuration()
{
    constexpr UInt32 kFewestFrames = 2, kFramesWhileUnset = 30;
    const auto frames = Get<UInt64>(kPrefsDefaultVideoTransitionDuration);
    QELCORE_ASSERT(frames,
                   "Default video transition duration was never set before GetDefaultVideoDuration was called!");
    // Unset gives 30. The lower limit applies on reading, not on writing: the setter accepts 1,
    // which is stored as 1 and comes back from here as 2.
    return std::max<UInt32>(kFewestFrames, static_cast<UInt32>(frames.value_or(kFramesWhileUnset)));
}

void Preferences::SetDefaultVideoTransitionDuration(UInt32 inFrames)
{
    QELCORE_REQUIRE(inFrames > 0);
    Set<UInt64>(kPrefsDefaultVideoTransitionDuration, inFrames);
}

TickTime Preferences::GetDefaultAudioTransitionDuration()
{
    constexpr double kFewestSeconds = 0.001, kSecondsWhileUnset = 5;
    const auto ticks = Get<SInt64>(kPrefsDefaultAudioTransitionDuration);
    QELCORE_ASSERT(ticks, "Default audio transition duration was never set before GetDefaultAudioDuration was called!");
    // Unset gives 5 seconds. A stored tick count of zero or less is raised to a millisecond, so
    // the result is positive in either case.
    return std::max(ticks ? TickTime::TicksToTime(*ticks) : TickTime(kSecondsWhileUnset), TickTime(kFewestSeconds));
}

void Preferences::SetDefaultAudioTransitionDuration(const TickTime& inTime)
{
    QELCORE_REQUIRE(inTime > qelmediatypes::kTime_Zero);
    Set<SInt64>(kPrefsDefaultAudioTransitionDuration, inTime.GetTicks());
}

UInt32 Preferences::GetDefaultSourceChannelMapping()
{
    // Unset is an ordinary case here, so unlike the durations it is not asserted.
    return static_cast<UInt32>(Get<UInt64>(kPrefsDefaultSourceChannelMapping).value_or(kChannelMapping_UseFile));
}

void Preferences::SetDefaultSourceChannelMapping(UInt32 inMapping)
{
    Set<UInt64>(kPrefsDefaultSourceChannelMapping, inMapping);
}

static ImmutableString GetChannelMapKey(UInt32 inLayout) // empty for a layout that has none
{
    // The layout number is the index, so the order of the keys is fixed by the callers' numbering:
    // 0 takes the mono key, 3 the multi-mono key, and 4 or more has none.
    const ImmutableString keys[] = {kPrefsDefaultChannelMapID_Mono, kPrefsDefaultChannelMapID_Stereo,
                                    kPrefsDefaultChannelMapID_51, kPrefsDefaultChannelMapID_MultiMono};
    return inLayout < std::size(keys) ? keys[inLayout] : ImmutableString();
}

Guid Preferences::GetDefaultChannelMapID(UInt32 inLayout)
{
    // A layout without a key is not refused here, as it is by the setter; if the lookup finds
    // nothing, the result is a default Guid.
    return Get<Guid>(GetChannelMapKey(inLayout)).value_or(Guid());
}

void Preferences::SetDefaultChannelMapID(const Guid& inID, UInt32 inLayout)
{
    const ImmutableString key = GetChannelMapKey(inLayout);
    QELCORE_REQUIRE(!key.empty());
    Set(key, inID);
}

UInt32 Preferences::GetAudioMixdownType()
{
    constexpr UInt64 kTypeWhileUnset = 2;
    return static_cast<UInt32>(Get<UInt64>(kPrefsAudioMixdownType).value_or(kTypeWhileUnset));
}

void Preferences::SetAudioMixdownType(UInt32 inType)
{
    Set<UInt64>(kPrefsAudioMixdownType, inType);
    // The audio library holds its own mixdown type. Without this call only the stored value would
    // change.
    SN::AudioChannelMix::Set51MixdownType(inType);
}

void Preferences::PostPreferencesMessage(const Message& inMessage)
{
    // Posting hands the message to the UI thread, whichever thread calls.
    Ulvo::StationUtils::PostMessageToUIThread(kPreferencesStation, inMessage);
}

}
