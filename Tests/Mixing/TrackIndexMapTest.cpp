/*
 * Checks which audio track each clip of a selection is given when a track group maps the selection
 * by an offset. Two tests describe tracks and clips as letters and let Place turn the map into
 * track numbers. The others use real clips with links and compare the whole map.
 */
#include "TestMixFixture.h"
#include <CV/Sequence/ITrackItemSelection.h>
#include <Plinth/ApplicationInfo.h>
#include <Sequence/TrackItemGroup/Link.h>
#include <Sequence/TrackItemGroup/PersistentGroupContainer.h>
#include <Sequence/TrackItemGroup/TrackItemSelection.h>

using namespace CV;

namespace {

class TrackIndexMapTest : public MixTest {
protected:
    // The application info is global, so a host type set by one test must not reach the next.
    ~TrackIndexMapTest() override { Plinth::SetApplicationInfo({}); }

    static ITrackItemSelectionRef Select(const TrackItemList& inItems)
    {
        const ITrackItemSelectionRef selection(MakeObject<TrackItemSelection>());
        selection->AddItems(inItems);
        return selection;
    }

    // The position in the string is the enum value, m being 0 and 5 being 2, so the string must
    // keep the order of the enum.
    static ZB::AudioChannelType GetType(char inLetter)
    {
        return static_cast<ZB::AudioChannelType>(
            std::string_view("ms5a").find(static_cast<char>(std::tolower(inLetter))));
    }

    /// A letter for each track: mono, stereo, 5.1 or adaptive. A capital is a locked track, a dot a track without clip.
    /// Answers the track that each clip goes to.
    std::string Place(const std::string& inClips, const std::string& inTracks, SInt32 inOffset)
    {
        Use(AudioTrackGroup::Create(kRate, kStereo, 2, {}));
        for (const char letter : inTracks) AddTrack(GetType(letter))->SetLocked(std::isupper(letter));
        TrackItemList items;
        for (UInt32 index = 0; index < inClips.size(); ++index) {
            if (inClips[index] == '.') continue;
            items.push_back(MakeClip(0, 1, GetType(inClips[index])));
            TrackItemRef(items.back())->SetTrackIndex(index);
        }
        TrackIndexMap map;
        const ITrackItemSelectionRef selection = Select(items);
        mGroup->BuildTrackIndexMap(selection, PersistentGroupContainerRef(selection), inOffset, map);
        std::string text;
        for (const ITrackItemRef& item : items) text += std::to_string(map.at(TrackItemInfo(item)));
        return text;
    }
};

TEST_F(TrackIndexMapTest, ClipsLandOnTheNextTrackThatTakesThem)
{
    // The stereo clip passes the 5.1 and the mono track and lands on 2. An adaptive track takes
    // mono and stereo but not 5.1, so the last clip gets 1, past the only track.
    const struct {
        const char *mClips, *mTracks;
        SInt32 mOffset;
        const char* mPlaces;
    } kCases[] = {{"sm", "sm", 0, "01"},  {"s", "5ms", 0, "2"},    {"ss", "Sss", 0, "12"},
                  {"ms", "aa", 0, "01"},  {"..s.s", "s", 0, "12"}, {".m.s", "s", 0, "12"},
                  {"ss", "sss", 1, "12"}, {"ss", "5ss", -3, "12"}, {"5", "a", 0, "1"}};
    for (const auto& [clips, tracks, offset, places] : kCases)
        EXPECT_EQ(Place(clips, tracks, offset), places) << clips << " on " << tracks;
}

TEST_F(TrackIndexMapTest, OneKindOfHostMixesMonoAndStereoButNoTwoTracks)
{
    Plinth::SetApplicationInfo({.type = Plinth::kApplicationType_MixesChannelTypes});
    EXPECT_EQ(Place("ms", "sm", 0), "01");
    EXPECT_EQ(Place("ms", "Sss", 0), "12");
}

TEST_F(TrackIndexMapTest, AClipTakesItsTransitionAlongAndAvoidsALinkedClipThatStays)
{
    const auto track = AddTrack();
    const auto moved = AddClip(track, 0, 2);
    const auto transition = AddTransition(track, 0, 1, {}, moved);
    const LinkRef link = Link::Create();
    link->AddItems({moved, AddClip(AddTrack(), 0, 2)});
    const PersistentGroupContainerRef links(Select({}));
    links->AddLink(link);

    TrackIndexMap map;
    // Track 1 is the aim, but the linked clip there overlaps and is not selected, so the clip ends
    // on 2. The transition gets an entry without being selected.
    mGroup->BuildTrackIndexMap(Select({moved}), links, 1, map);
    EXPECT_EQ(map, (TrackIndexMap{{TrackItemInfo(moved), 2}, {TrackItemInfo(transition), 2}}));
}

TEST_F(TrackIndexMapTest, KeepingTheOrderOfTracksPutsNoClipBesideALinkedOne)
{
    const auto first = AddClip(AddTrack(), 0, 2);
    const auto middle = AddTrack();
    const auto second = AddClip(middle, 4, 6);
    const LinkRef link = Link::Create();
    link->AddItems({first, AddClip(middle, 0, 2), AddClip(AddTrack(), 0, 2)});
    const PersistentGroupContainerRef links(Select({}));
    links->AddLink(link);

    TrackIndexMap map;
    // The linked clips on tracks 1 and 2 push first on to 3. Second overlaps neither of them, but
    // has to stay after first and so gets 4.
    mGroup->BuildTrackIndexMap(Select({first, second}), links, 1, map);
    EXPECT_EQ(map, (TrackIndexMap{{TrackItemInfo(first), 3}, {TrackItemInfo(second), 4}}));
}

}
