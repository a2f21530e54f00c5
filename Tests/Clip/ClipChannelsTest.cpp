/*
 * Checks how the channels of audio clips are sorted into channel groups, first by an explicit
 * mapping type and then by the preferences. Map builds the list of source channels from channel
 * types, CreateChannelGroups or ClipChannelGrouping turns it into groups, and GetGroups writes
 * these as short text for comparison. In that text the number before the bracket is the kind of
 * group, and each pair inside is a clip index and a channel, with -- for a channel that has no
 * source.
 */
#include "TestContent.h"
#include "TestMasterClips.h"
#include <CV/Corvel/PreferenceKeys.h>

using namespace CV;

namespace {

constexpr auto kMono = ZB::kAudioChannelType_Mono, kStereo = ZB::kAudioChannelType_Stereo,
               k51 = ZB::kAudioChannelType_51, k16 = ZB::kAudioChannelType_16Channel;

// The position in the list becomes the clip index, so the first digit of a pair in the expected
// texts points back to inClips.
SourceChannelMappings Map(const std::vector<ZB::AudioChannelType>& inClips)
{
    SourceChannelMappings mappings;
    for (std::size_t i = 0; i < inClips.size(); ++i)
        AddMappings(mappings, static_cast<SInt32>(i), TestContent::Create(TickTime(1.0), inClips[i]));
    return mappings;
}

using ClipChannelsTest = MasterClipTest;

TEST_F(ClipChannelsTest, GroupsAreMadeByMappingType)
{
    // Mono splits a stereo clip into two groups, and mono as stereo uses the same channel on both
    // sides. Where sources run out, the group keeps its full width: three monos make two stereo
    // groups, the last with an empty right side, and four monos fill four of the six 5.1 channels.
    // No clips give no groups.
    const struct {
        std::vector<ZB::AudioChannelType> mClips;
        UInt32 mMapping;
        const char* mGroups;
    } cases[] = {
        {{kStereo, kMono}, kChannelMapping_Mono, "0(00)0(01)0(10)"},
        {{kMono, kMono}, kChannelMapping_MonoAsStereo, "1(00 00)1(10 10)"},
        {{kMono, kMono, kMono}, kChannelMapping_Stereo, "1(00 10)1(20 --)"},
        {{kMono, kMono, kMono, kMono}, kChannelMapping_51, "2(00 10 20 30 -- --)"},
        {{kStereo}, kChannelMapping_AdaptiveOr51, "3(00 01)"},
        {{}, kChannelMapping_Stereo, ""},
    };
    for (const auto& each : cases)
        EXPECT_EQ(GetGroups(CreateChannelGroups(Map(each.mClips), each.mMapping)), each.mGroups);

    // Adaptive groups follow the clips: one group for each, as wide as its clip, so 16 and 4
    // channels are not pooled into 20.
    const ClipChannelGroups adaptive =
        CreateChannelGroups(Map({k16, ZB::kAudioChannelType_4Channel}), kChannelMapping_Adaptive);
    ASSERT_EQ(adaptive.size(), 2u);
    EXPECT_EQ(adaptive[0].mClipChannels.size(), 16u);
    EXPECT_EQ(adaptive[1].mClipChannels.size(), 4u);

    ClipChannelGroups groups = CreateChannelGroups(Map({kStereo, kStereo}), kChannelMapping_Stereo);
    // The first clip has shrunk from stereo to mono. Its channel 1 becomes a gap instead of being
    // cut out, so the group stays stereo and the other group is untouched.
    RemoveUnmappedChannels(groups, Map({kMono, kStereo}));
    EXPECT_EQ(GetGroups(groups), "1(00 --)1(10 11)");
}

TEST_F(ClipChannelsTest, PreferencesChooseTheGroups)
{
    const IPropertiesRef preferences(GetCorvel());
    const Guid unknown("11111111-2222-3333-4444-555555555555");
    // A map chosen for the channel type wins over the general mapping. In the last case the
    // mapping asks for mono, but the map ID is set to one that is not known, so the clip keeps the
    // layout of its file and reports the ID for that.
    const struct {
        std::vector<ZB::AudioChannelType> mClips;
        UInt32 mMapping; // both preferences, as far as they are set
        ImmutableString mKey;
        Guid mMapID;
        const char* mGroups;
        Guid mDefaultMappingID;
    } cases[] = {
        {{kStereo}, 0, {}, {}, "1(00 01)", {}},
        {{kStereo}, kChannelMapping_Mono, {}, {}, "0(00)0(01)", {}},
        {{k51}, kChannelMapping_AdaptiveOr51, {}, {}, "2(00 01 02 03 04 05)", {}},
        {{kMono},
         0,
         kPrefsDefaultChannelMapID_Mono,
         kDefaultChannelMapID_Stereo,
         "1(00 --)",
         kDefaultChannelMapID_Stereo},
        {{kMono, kMono},
         0,
         kPrefsDefaultChannelMapID_Mono,
         kDefaultChannelMapID_Stereo,
         "0(00)0(10)",
         {}}, // several monos have a key of their own
        {{kMono, kMono},
         0,
         kPrefsDefaultChannelMapID_MultiMono,
         kDefaultChannelMapID_Stereo,
         "1(00 10)",
         kDefaultChannelMapID_Stereo},
        {{kStereo},
         kChannelMapping_Mono,
         kPrefsDefaultChannelMapID_Stereo,
         unknown,
         "1(00 01)",
         kDefaultChannelMapID_UseFile},
    };
    for (const auto& each : cases) {
        preferences->SetValue(kPrefsDefaultSourceChannelMapping, each.mMapping, false);
        if (!each.mKey.empty()) preferences->SetValue(each.mKey, each.mMapID, false);
        ClipChannelGrouping grouping, ownGrouping;
        grouping.Choose(Map(each.mClips), false);
        EXPECT_EQ(GetGroups(grouping.mGroups), each.mGroups);
        EXPECT_EQ(grouping.mDefaultMappingID, each.mDefaultMappingID);
        // With true the preferences are passed over: the stereo clip gets its own layout and no
        // default mapping ID, whatever this case has set.
        ownGrouping.Choose(Map({kStereo}), true);
        EXPECT_EQ(GetGroups(ownGrouping.mGroups), "1(00 01)");
        EXPECT_EQ(ownGrouping.mDefaultMappingID, Guid());
        // The preferences are shared by the whole process, so they are cleared before the next
        // case, which may rely on their being unset.
        if (!each.mKey.empty()) preferences->ClearValue(each.mKey);
        preferences->ClearValue(kPrefsDefaultSourceChannelMapping);
    }
}

}
