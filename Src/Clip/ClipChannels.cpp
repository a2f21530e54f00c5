/*
 * Decides how the channels of a clip's sounds are gathered into channel groups, and stores the
 * result. MapChannels lists the source channels, and ClipChannelGrouping::Choose turns that list
 * into groups by a preset, a preference or the layout of the file. When the source channels
 * change, Follow files the present grouping under the former list, and either brings back an
 * earlier grouping for the new list or chooses one and carries changes over. The serializers nest
 * in the same way as the data, from the list of groups through the group to the channel. Much of
 * the code relies on mappings being ordered by rising clip index, as MapChannels makes them.
 */
#include <CV/Audio/AudioChannelsPreset.h>
#include <CV/Clip/IClip.h>
#include <CV/Content/IContent.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/SerializationErrors.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Corvel/IPreferences.h>
#include <CV/Corvel/PreferenceKeys.h>
#include <Clip/ClipChannels.h>
#include <Core/CreatableClass.h>
#include <Utils/StoredRecord.h>
#include <algorithm>
#include <array>

namespace CV {

// The two keys differ in style, but documents contain them as they are, so renaming one would lose
// its value when reading.
class ClipChannelSerializer : public StoredRecord<ClipChannel> {
    ULVO_OBJECT(ClipChannelSerializer, ISerializeable, ClipChannelSerializer)
public:
    static constexpr Guid kInterfaceID{"9B3F6E14-2C7A-4D58-A1E0-73D5C8F2046B"};
    using StoredRecord::StoredRecord;
    static constexpr StoredClass kStored{"ClipChannelSerializer", kClipChannelSerializerClassID, 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override
    {
        ioPart.Value("SourceClipIndex", AsUnsigned(mRecord.mSourceClipIndex));
        ioPart.Value("mSourceChannelIndex", AsUnsigned(mRecord.mSourceChannelIndex));
        if (ioPart.IsWriting()) return;
        // Older readers turned -1 into the highest number.
        for (SInt32* const index : {&mRecord.mSourceClipIndex, &mRecord.mSourceChannelIndex})
            if (*index == Ulvo::Limits<SInt32>::Max()) *index = -1;
    }
};

// Reads or writes one group. It doesn't fail on missing channels itself but leaves a flag for the
// serializer of the whole list.
class ClipChannelVectorSerializer : public StoredRecord<ClipChannelGroup> {
    ULVO_OBJECT(ClipChannelVectorSerializer, ISerializeable, ClipChannelVectorSerializer)
public:
    static constexpr Guid kInterfaceID{"731971D3-C5CB-41E0-B5AA-964C35109835"};
    using StoredRecord::StoredRecord;
    static constexpr StoredClass kStored{"ClipChannelVectorSerializer", kClipChannelVectorSerializerClassID, 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override
    {
        mHasAllChannels =
            SerializeRecords<ClipChannelSerializer>(ioPart, "ClipChannels", "ClipChannelItem", mRecord.mClipChannels);
        ioPart.Value("ChannelType", mRecord.mChannelType);
    }
    bool mHasAllChannels = true;
};

// Collects the groups, and on reading notes in mMissing what was not found instead of throwing.
// That leaves the decision to the caller, who also knows which class to name in the error.
class ClipChannelGroupVectorSerializer : public StoredRecord<ClipChannelGroups> {
    ULVO_OBJECT(ClipChannelGroupVectorSerializer, ISerializeable, ClipChannelGroupVectorSerializer)
public:
    static constexpr Guid kInterfaceID{"6C7B1C6E-6F00-4A9D-8597-CD0D52F8F87A"};
    using StoredRecord::StoredRecord;
    static constexpr StoredClass kStored{"ClipChannelGroupVectorSerializer", kClipChannelGroupVectorSerializerClassID,
                                         1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override
    {
        std::vector<InterfaceRef<ClipChannelVectorSerializer>> groups;
        for (const ClipChannelGroup& group : mRecord) groups.push_back(MakeObject<ClipChannelVectorSerializer>(group));
        const bool hasAllGroups = ioPart.Objects("ClipChannelVectors", "ClipChannelVectorItem", groups);
        if (ioPart.IsWriting()) return;
        if (!hasAllGroups) mMissing = u"a channel vector group";
        // Groups are appended in the order of the file, since ClipChannelGrouping::Find looks them
        // up by index.
        for (const auto& group : groups) {
            if (!group->mHasAllChannels) mMissing = u"a channel vector";
            mRecord.push_back(group->mRecord);
        }
    }
    UTF16String mMissing; // empty: it was read whole
};

CV_CREATABLE_CLASS(ClipChannelSerializer)
CV_CREATABLE_CLASS(ClipChannelVectorSerializer)
CV_CREATABLE_CLASS(ClipChannelGroupVectorSerializer)

// Most files have one mono or stereo stream: in a document, all their master clips share one object, and save four
// each.
static InterfaceRef<ClipChannelGroupVectorSerializer> GetStoredGroups(const ClipChannelGroups& inGroups)
{
    using Stored = InterfaceRef<ClipChannelGroupVectorSerializer>;
    const auto make = [](const ClipChannelGroups& inUsual) {
        return MakeObject<ClipChannelGroupVectorSerializer>(inUsual);
    };
    // Created on first use and shared by all later callers, so these objects must never be
    // changed. The first is one mono group with channel 0 of clip 0, the second one stereo group
    // with channels 0 and 1 of clip 0.
    static const std::array<Stored, 2> kUsualGroups{make({{{{0, 0}}, ZB::kAudioChannelType_Mono}}),
                                                    make({{{{0, 0}, {0, 1}}, ZB::kAudioChannelType_Stereo}})};
    const auto found =
        std::ranges::find_if(kUsualGroups, [&](const Stored& inStored) { return inStored->mRecord == inGroups; });
    return found == kUsualGroups.end() ? make(inGroups) : *found;
}

// Damage is checked before ioGroups is assigned, so on an exception the caller still has its
// former groups.
void SerializeChannelGroups(StoredPart& ioPart, ClipChannelGroups& ioGroups, const char16_t* inOwnerClass)
{
    InterfaceRef<ClipChannelGroupVectorSerializer> groups;
    if (ioPart.IsWriting()) groups = GetStoredGroups(ioGroups);
    ioPart.Object("AudioClipChannelGroups", groups);
    if (ioPart.IsWriting()) return;
    if (!groups->mMissing.empty()) throw exIllegalData(inOwnerClass + (u" did not find " + groups->mMissing));
    ioGroups = groups->mRecord; // without them the document can't be read
}

// A custom type has no fixed number of channels, so the sound itself has to be asked.
UInt32 CountChannels(const IAudioRenderableRef& inSound)
{
    const ZB::AudioChannelType type = inSound->GetAudioChannelType();
    return type == ZB::kAudioChannelType_Custom ? inSound->GetNumAudioChannels() : ZB::GetAudioChannelCount(type);
}

// Appends one entry for each channel: a stereo sound at clip index 1 adds channels 0 and 1 of clip
// 1, both marked as stereo. A mapping takes the channel first and the clip second, the reverse of
// ClipChannel, so the two can't be filled alike.
void AddMappings(SourceChannelMappings& ioMappings, SInt32 inClipIndex, const IAudioRenderableRef& inSound)
{
    const auto count = static_cast<SInt32>(CountChannels(inSound));
    for (SInt32 channel = 0; channel < count; ++channel)
        ioMappings.push_back({channel, inClipIndex, inSound->GetAudioChannelType()});
}

SourceChannelMappings MapChannels(const std::vector<IClipRef>& inSounds)
{
    SourceChannelMappings mappings;
    // Groups refer to the channels of the content. The clip itself counts some layouts as stereo.
    for (SInt32 index = 0; const IClipRef& clip : inSounds) {
        if (const IAudioRenderableRef sound(clip->GetContent()); sound) AddMappings(mappings, index, sound);
        // Clips without sound are counted too, so that an index remains the place of the clip in
        // inSounds.
        ++index;
    }
    return mappings;
}

// Cuts the mappings into groups of the size of the channel type. Three channels mapped as stereo
// give the groups 0, 1 and 2, silence; mapped as mono as stereo they give 0, 0 and 1, 1 and 2, 2.
// The two kinds ending in Or51 count as mono and adaptive here, because Choose has already
// exchanged them for 5.1 where that applies. kChannelMapping_UseFile must be resolved before the
// call, or it ends in the default case with no groups.
ClipChannelGroups CreateChannelGroups(const SourceChannelMappings& inMappings, UInt32 inMappingType)
{
    ZB::AudioChannelType channelType = ZB::kAudioChannelType_Mono;
    switch (inMappingType) {
    case kChannelMapping_Mono:
    case kChannelMapping_MonoOr51: break;
    case kChannelMapping_MonoAsStereo:
    case kChannelMapping_Stereo: channelType = ZB::kAudioChannelType_Stereo; break;
    case kChannelMapping_51: channelType = ZB::kAudioChannelType_51; break;
    case kChannelMapping_Adaptive:
    case kChannelMapping_AdaptiveOr51: channelType = ZB::kAudioChannelType_16Channel; break;
    default: QELCORE_ASSERT(false, "The default channel mapping is of no known kind."); return {};
    }
    const bool isMonoAsStereo = inMappingType == kChannelMapping_MonoAsStereo;
    // Mono as stereo advances by one channel although each group has two, since the second is a
    // copy of the first.
    const std::size_t channelCount = ZB::GetAudioChannelCount(channelType), step = isMonoAsStereo ? 1 : channelCount;

    ClipChannelGroups groups;
    for (std::size_t first = 0; first < inMappings.size(); first += step) {
        ClipChannelGroup group{{}, channelType};
        const std::size_t end = std::min(first + step, inMappings.size());
        for (std::size_t i = first; i < end; ++i)
            group.mClipChannels.push_back({inMappings[i].mClipIndex, inMappings[i].mChannelIndex});
        if (isMonoAsStereo) group.mClipChannels.push_back(group.mClipChannels[0]);
        else if (channelType != ZB::kAudioChannelType_16Channel)
            group.mClipChannels.resize(channelCount); // with silence
        groups.push_back(std::move(group));
    }
    return groups;
}

static bool IsMapped(const ClipChannel& inChannel, const SourceChannelMappings& inMappings)
{
    return std::ranges::any_of(inMappings, [&](const SourceChannelMapping& inMapping) {
        return inChannel == ClipChannel{inMapping.mClipIndex, inMapping.mChannelIndex};
    });
}

// Sets such channels to silence in place instead of erasing them, so the remaining ones keep their
// positions and each group still has the size its channel type calls for.
void RemoveUnmappedChannels(ClipChannelGroups& ioGroups, const SourceChannelMappings& inMappings)
{
    for (ClipChannelGroup& group : ioGroups) {
        for (ClipChannel& channel : group.mClipChannels)
            if (!IsMapped(channel, inMappings)) channel = {};
    }
}

// A group is only returned if it has exactly the wanted number of channels; a bad index gives null
// too. The pointer refers into mGroups and is lost as soon as the groups change.
const ClipChannelGroup* ClipChannelGrouping::Find(UInt32 inIndex, UInt32 inChannelCount) const
{
    return inIndex < mGroups.size() && ZB::GetAudioChannelCount(mGroups[inIndex].mChannelType) == inChannelCount
               ? &mGroups[inIndex]
               : nullptr;
}

namespace {
// The values are handed to the preferences as numbers, so they must not be reordered.
enum FileLayout : UInt32 {
    kFileLayout_Mono = 0,
    kFileLayout_Stereo = 1,
    kFileLayout_51 = 2,
    kFileLayout_SeveralMonos = 3
}; // as preferences number them
// Pairs the layout used to look up a preference with the mapping to fall back on when the
// preferences leave the choice to the file.
struct FileChannels {
    FileLayout mLayout;
    ChannelMappingType mOwnMapping;
};
}

// Needs at least one mapping. The type of the first channel decides for the whole file, so a
// stereo stream followed by mono ones counts as stereo.
static FileChannels GetFileChannels(const SourceChannelMappings& inMappings)
{
    // As clip indices rise, the last one tells whether there is more than one clip: 0 means that
    // all channels are in the first.
    const FileLayout mono = inMappings.back().mClipIndex == 0 ? kFileLayout_Mono : kFileLayout_SeveralMonos;
    switch (inMappings.front().mChannelType) {
    case ZB::kAudioChannelType_Mono:
    case ZB::kAudioChannelType_Custom: return {mono, kChannelMapping_Mono};
    case ZB::kAudioChannelType_Stereo: return {kFileLayout_Stereo, kChannelMapping_Stereo};
    case ZB::kAudioChannelType_51: return {kFileLayout_51, kChannelMapping_51};
    case ZB::kAudioChannelType_16Channel: return {kFileLayout_SeveralMonos, kChannelMapping_Adaptive};
    default:
        QELCORE_ASSERT(false, "MasterClip::SetInitialSourceChannelMappings unhandled case");
        return {mono, kChannelMapping_Mono};
    }
}

// Any other ID, such as that of a preset that can't be found any more, leaves the choice to the
// file.
static UInt32 GetMappingOfDefaultMap(const Guid& inDefaultChannelMapID)
{
    if (inDefaultChannelMapID == kDefaultChannelMapID_Mono) return kChannelMapping_Mono;
    if (inDefaultChannelMapID == kDefaultChannelMapID_Stereo) return kChannelMapping_Stereo;
    if (inDefaultChannelMapID == kDefaultChannelMapID_51) return kChannelMapping_51;
    if (inDefaultChannelMapID == kDefaultChannelMapID_Adaptive) return kChannelMapping_Adaptive;
    return kChannelMapping_UseFile;
}

// Looks in order of precedence: a preset set for the file's layout, then a default map for that
// layout, then the general default mapping, and last the file's own layout. Ignoring the
// preferences leads straight to the last. Without mappings the groups end up empty. mMappings is
// not set here, so the caller has to do it.
void ClipChannelGrouping::Choose(const SourceChannelMappings& inMappings, bool inIgnorePreferences)
{
    mGroups.clear();
    if (inMappings.empty()) return;
    const FileChannels file = GetFileChannels(inMappings);
    UInt32 mapping = kChannelMapping_UseFile;
    if (!inIgnorePreferences) {
        const IPreferencesRef preferences = GetCorvel()->GetPreferences();
        mapping = preferences->GetDefaultSourceChannelMapping();
        // An empty ID means that nothing is set for this layout, and the general mapping read
        // above stays in force.
        if (const Guid mapID = preferences->GetDefaultChannelMapID(file.mLayout); mapID != Guid()) {
            if (const IAudioChannelsPresetRef preset = FindPresetByID(mapID)) {
                mAudioPresetID = mapID;
                mGroups = preset->GetChannelGroups();
                // A preset may name channels this file doesn't have; these fall silent while the
                // shape of the preset is kept.
                RemoveUnmappedChannels(mGroups, inMappings);
                return;
            }
            mapping = GetMappingOfDefaultMap(mapID);
            // Records the ID only if it led to a mapping, so no ID is kept that means nothing.
            mDefaultMappingID = mapping == kChannelMapping_UseFile ? kDefaultChannelMapID_UseFile : mapID;
        }
        // The kinds ending in Or51 make one group of a 5.1 sound, and otherwise act as mono or
        // adaptive.
        const bool is51 = inMappings.front().mChannelType == ZB::kAudioChannelType_51;
        if (is51 && (mapping == kChannelMapping_MonoOr51 || mapping == kChannelMapping_AdaptiveOr51))
            mapping = kChannelMapping_51;
    }
    mGroups = CreateChannelGroups(inMappings, mapping == kChannelMapping_UseFile ? file.mOwnMapping : mapping);
}

// Files a copy under inMappings, replacing an earlier one, so that there is at most one grouping
// for each list of mappings. It must not be called on an element of ioFormer, since erasing moves
// the elements. Empty groupings are not kept, as there would be nothing to bring back.
void ClipChannelGrouping::Keep(const SourceChannelMappings& inMappings,
                               std::vector<ClipChannelGrouping>& ioFormer) const
{
    if (inMappings.empty() || mGroups.empty()) return;
    std::erase_if(ioFormer, [&](const ClipChannelGrouping& inKept) { return inKept.mMappings == inMappings; });
    ioFormer.push_back(*this);
    ioFormer.back().mMappings = inMappings;
}

// Returns whether the grouping was renewed. Changing from media A to B and back to A brings back
// the groups that A had, including changes made by hand, because Keep filed them before B was
// handled.
bool ClipChannelGrouping::Follow(const SourceChannelMappings& inFormerMappings, const SourceChannelMappings& inMappings,
                                 std::vector<ClipChannelGrouping>& ioFormer)
{
    // Groups that are empty are chosen again even for the same mappings.
    if (inMappings == inFormerMappings && !mGroups.empty()) return false;
    Keep(inFormerMappings, ioFormer);
    if (const auto known = std::ranges::find(ioFormer, inMappings, &ClipChannelGrouping::mMappings);
        known != ioFormer.end()) {
        *this = *known;
        return true;
    }
    ClipChannelGrouping untouched;
    // Works out what the former media would have got by default. A former group that differs from
    // it is taken as changed by hand and worth carrying over.
    untouched.Choose(inFormerMappings, /*inIgnorePreferences=*/false);
    // Copied first, since Choose clears mGroups.
    const ClipChannelGroups formerGroups = mGroups;
    Choose(inMappings, /*inIgnorePreferences=*/false);
    mMappings = inMappings;
    // Changes are carried over only between groupings with the same number of groups and the same
    // type in the first group. Equal sizes also ensure that formerGroups[0] exists.
    const bool isAlike = !mGroups.empty() && mGroups.size() == formerGroups.size() &&
                         mGroups[0].mChannelType == formerGroups[0].mChannelType;
    for (std::size_t index = 0; isAlike && index < mGroups.size(); ++index) {
        const bool isUntouched = index < untouched.mGroups.size() && formerGroups[index] == untouched.mGroups[index];
        if (isUntouched) continue; // it may lack channels that the former media lacked
        std::vector<ClipChannel>& channels = mGroups[index].mClipChannels;
        const std::vector<ClipChannel>& formerChannels = formerGroups[index].mClipChannels;
        // Suppose two mono groups play channels 0 and 1, and the second was changed to play 0. The
        // first is untouched and keeps the new choice; the second takes over channel 0 if the new
        // media has it. A channel the new media lacks is not taken over, so the newly chosen one
        // stays.
        for (std::size_t place = 0; place < std::min(channels.size(), formerChannels.size()); ++place) {
            const ClipChannel& former = formerChannels[place];
            // A negative index marks silence. It matches no mapping, so it needs its own test to
            // be carried over as a deliberate choice.
            const bool isSilent = former.mSourceClipIndex < 0 || former.mSourceChannelIndex < 0;
            if (isSilent || IsMapped(former, inMappings)) channels[place] = former;
        }
    }
    return true;
}

// Stores what Keep has collected, so earlier groupings can be brought back after the document is
// opened again.
void SerializeFormerGroupings(StoredPart& ioPart, std::vector<ClipChannelGrouping>& ioFormer)
{
    const auto serializeChannel = [](StoredPart inItem, SourceChannelMapping& ioChannel) {
        inItem.Value("SourceClipIndex", ioChannel.mClipIndex);
        inItem.Value("SourceChannelIndex", ioChannel.mChannelIndex);
        inItem.Value("ChannelType", ioChannel.mChannelType);
    };
    const auto serialize = [&](StoredPart inItem, ClipChannelGrouping& ioGrouping) {
        SerializeSections(inItem.OptionalSection("Channels"), "Channel", ioGrouping.mMappings, serializeChannel);
        InterfaceRef<ClipChannelGroupVectorSerializer> groups;
        if (inItem.IsWriting()) groups = GetStoredGroups(ioGrouping.mGroups);
        // If the groups are absent, the grouping stays empty and is dropped at the end, so the
        // loss of an old choice doesn't keep the document from loading.
        if (inItem.Object("FormerGroups", groups)) ioGrouping.mGroups = groups->mRecord;
        inItem.Value("FormerPreset", ioGrouping.mAudioPresetID, Guid());
        inItem.Value("FormerMapping", ioGrouping.mDefaultMappingID, Guid());
    };
    // Nothing is written for an empty list, and reading accepts that the section is absent.
    if (ioPart.IsReading() || !ioFormer.empty())
        SerializeSections(ioPart.OptionalSection("FormerChannelGroups"), "FormerChannelGroup", ioFormer, serialize);
    std::erase_if(ioFormer, [](const ClipChannelGrouping& inFormer) { // damaged
        return inFormer.mMappings.empty() || inFormer.mGroups.empty();
    });
}

// Deals out the new channels in order into groups of the type of the first present group, and
// fills the last one with silence: three channels in a stereo grouping give 0, 1 and 2, silence.
// Unlike CreateChannelGroups, it fills up 16-channel groups as well. The grouping is passed by
// value, so the caller's own is not changed.
ClipChannelGrouping Regroup(ClipChannelGrouping inGrouping, const SourceChannelMappings& inMappings)
{
    inGrouping.mMappings = inMappings;
    ClipChannelGroups& groups = inGrouping.mGroups;
    const ZB::AudioChannelType channelType = groups.empty() ? ZB::kAudioChannelType_None : groups[0].mChannelType;
    const std::size_t groupSize = ZB::GetAudioChannelCount(channelType);
    // There is no type to go by, and the divisions by groupSize below would fail, so the layout of
    // the file decides.
    if (groupSize == 0) {
        inGrouping.Choose(inMappings, /*inIgnorePreferences=*/true);
        return inGrouping;
    }
    groups.clear();
    for (std::size_t i = 0; i < inMappings.size(); ++i) {
        if (i % groupSize == 0) groups.push_back({std::vector<ClipChannel>(groupSize), channelType});
        groups.back().mClipChannels[i % groupSize] = {inMappings[i].mClipIndex, inMappings[i].mChannelIndex};
    }
    return inGrouping;
}

// Adds groups for clips that come after the last one already mapped, and leaves the present groups
// as they are, with any changes made to them. If the mappings end at clip 1 and the new list
// covers clips 0 to 2, only the channels of clip 2 are grouped and appended.
ClipChannelGrouping WithLaterStreams(ClipChannelGrouping inGrouping, SourceChannelMappings inMappings)
{
    if (inGrouping.mMappings.empty()) return inGrouping;
    std::erase_if(inMappings, [&](const SourceChannelMapping& inMapping) {
        // The last mapping holds the highest clip index only because the mappings are in rising
        // order.
        return inMapping.mClipIndex <= inGrouping.mMappings.back().mClipIndex;
    });
    if (inMappings.empty()) return inGrouping;
    const ClipChannelGroups laterGroups = Regroup(inGrouping, inMappings).mGroups;
    inGrouping.mGroups.insert(inGrouping.mGroups.end(), laterGroups.begin(), laterGroups.end());
    return inGrouping;
}

}
