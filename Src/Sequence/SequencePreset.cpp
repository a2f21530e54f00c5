/*
 * Holds the settings of a sequence preset, with its names and descriptions in several languages,
 * and stores them in a file. Save and Load hand the object to the Serializer under one key, and
 * Serialize passes each value through the same call for reading and writing, with branches for
 * older versions. From version 5 on the audio tracks travel as one JSON text, made by ToText and
 * read by FromText. For older versions ReadTrackCounts builds them from plain numbers.
 */
#include <CV/Core/IProgress.h>
#include <CV/Core/SerializationErrors.h>
#include <CV/Core/StoredPart.h>
#include <Core/CreatableClass.h>
#include <Core/Serializer.h>
#include <Sequence/ChannelMatrix.h>
#include <Sequence/SequencePreset.h>
#include <UlvoFoundation/Application.h>
#include <algorithm>

namespace CV {

CV_CREATABLE_CLASS(SequencePreset)

using qelcore::serialization::Variant;
using JSONArray = qelcore::serialization::grammar::array;
using JSONObject = qelcore::serialization::grammar::object;

// Save stores the object under this key and Load asks for it by the same one, so changing it cuts
// off the files already written.
static const ImmutableString kSequencePresetKey = ImmutableString::CreateStatic("SequencePreset");
static const UTF16String kWrapper = u"SerializerWrappedObject";

// Tries the application's language, then US English, then the first entry in key order. An empty
// text counts as missing in the first two tries, but the last returns whatever it finds. With
// "Film" for de_DE and an empty text for en_US, a French application shows "Film".
static UTF16String FindText(const std::map<UTF16String, UTF16String>& inTexts)
{
    for (const UTF16String& language : {Ulvo::GetLanguageString(), UTF16String(u"en_US")}) {
        const auto found = inTexts.find(language);
        if (found != inTexts.end() && !found->second.empty()) return found->second;
    }
    return inTexts.empty() ? UTF16String() : inTexts.begin()->second;
}

UTF16String ISequencePreset::GetName() const { return FindText(mNames); }

UTF16String ISequencePreset::GetDescription() const { return FindText(mDescriptions); }

void ISequencePreset::SetName(const UTF16String& inLanguage, const UTF16String& inName) { mNames[inLanguage] = inName; }

void ISequencePreset::SetDescription(const UTF16String& inLanguage, const UTF16String& inDescription)
{
    mDescriptions[inLanguage] = inDescription;
}

// Name and description are set for the application's current language only, so texts in other
// languages stay as they were. The other values are replaced, the whole list of audio tracks
// included.
void ISequencePreset::SetValues(const UTF16String& inName, const UTF16String& inDescription,
                                const Guid& inEditingModeGUID, const ParamRect& inVideoFrameSize,
                                const FrameRate& inVideoFrameRate, const PixelAspectRatio& inVideoPixelAspectRatio,
                                const FieldType& inVideoFieldType, const bool& inVideoUseMaxBitDepth,
                                const bool& inVideoUseMaxRenderQuality, const FrameRate& inAudioFrameRate,
                                const SInt32& inAudioChannelType, const SInt32& inAdaptiveNumChannels,
                                const TimeDisplay& inVideoTimeDisplay, const TimeDisplay& inAudioTimeDisplay,
                                const UTF16String& inPreviewPresetFileName, const UInt32& inPreviewPresetVideoCodec,
                                const UInt32& inInitialNumberOfVideoTracks,
                                const std::vector<AudioTrackPreset>& inAudioTracks,
                                const ParamRect& inPreviewVideoFrameSize)
{
    SetName(Ulvo::GetLanguageString(), inName);
    SetDescription(Ulvo::GetLanguageString(), inDescription);
    mEditingModeGUID = inEditingModeGUID;
    mVideoFrameSize = inVideoFrameSize;
    mVideoFrameRate = inVideoFrameRate;
    mVideoPixelAspectRatio = inVideoPixelAspectRatio;
    mVideoFieldType = inVideoFieldType;
    mVideoUseMaxBitDepth = inVideoUseMaxBitDepth;
    mVideoUseMaxRenderQuality = inVideoUseMaxRenderQuality;
    mAudioFrameRate = inAudioFrameRate;
    mAudioChannelType = inAudioChannelType;
    mAdaptiveNumChannels = inAdaptiveNumChannels;
    mVideoTimeDisplay = inVideoTimeDisplay;
    mAudioTimeDisplay = inAudioTimeDisplay;
    mPreviewPresetFileName = inPreviewPresetFileName;
    mPreviewPresetVideoCodec = inPreviewPresetVideoCodec;
    mInitialNumberOfVideoTracks = inInitialNumberOfVideoTracks;
    mAudioTracks = inAudioTracks;
    mPreviewVideoFrameSize = inPreviewVideoFrameSize;
}

void ISequencePreset::GetAudioTracks(std::vector<AudioTrackPreset>& outAudioTracks) const
{
    outAudioTracks = mAudioTracks;
}

void ISequencePreset::SetAudioTracks(const std::vector<AudioTrackPreset>& inAudioTracks)
{
    mAudioTracks = inAudioTracks;
}

// Both conditions must hold, so a stereo submix track is not counted among the plain stereo
// tracks.
SInt32 ISequencePreset::CountAudioTracks(SInt32 inChannelType, bool inSubmix) const
{
    return static_cast<SInt32>(std::ranges::count_if(mAudioTracks, [&](const AudioTrackPreset& inTrack) {
        return inTrack.mChannelType == inChannelType && inTrack.mIsSubmix == inSubmix;
    }));
}

Result SequencePreset::Save(const UTF16String& inFilePath)
{
    QELCORE_REQUIRE(!inFilePath.empty());
    return Serializer::SaveObject(UlvoUnknownRef(this), kSequencePresetKey, inFilePath, {}, 0);
}

Result SequencePreset::Load(const UTF16String& inFilePath, SequencePresetRef& outPreset)
{
    QELCORE_REQUIRE(!inFilePath.empty());
    return Serializer::LoadObject(inFilePath, kSequencePresetKey, {}, outPreset);
}

SequencePresetRef SequencePreset::Clone() const { return MakeObject<SequencePreset>(*this); }

// The property names must stay the same as in FromText. The array keeps the order of the tracks,
// which is the only record of that order.
static UTF16String ToText(const std::vector<AudioTrackPreset>& inTracks)
{
    JSONArray tracks;
    for (const AudioTrackPreset& track : inTracks) {
        tracks.push_back(JSONObject{
            {u"mName", track.mName},
            {u"mChannelType", static_cast<UInt64>(track.mChannelType)},
            {u"mMatrix", ChannelMatrixToJSON(track.mMatrix)},
            {u"mIsSubmix", track.mIsSubmix},
            {u"mIsOpen", track.mIsOpen},
            {u"mPan", double(track.mPan)},
        });
    }
    return GetJSONString(JSONObject{{kWrapper, std::move(tracks)}});
}

static std::vector<AudioTrackPreset> FromText(const UTF16String& inText)
{
    const Variant value = qelcore::serialization::JSONParse(inText);
    // A text without the wrapper is taken to be the array itself.
    const Variant* const wrapped = GetVariantInObject(value, kWrapper);
    std::vector<AudioTrackPreset> tracks;
    for (const Variant& item : qelcore::serialization::JSONCast<JSONArray>(wrapped ? *wrapped : value)) {
        // The reference stays valid for this round, since nothing else is added to the vector
        // before the next one.
        AudioTrackPreset& track = tracks.emplace_back();
        // These two go through locals because the JSON form differs from the field: the channel
        // type is narrowed from 64 bits and the matrix is converted. Both start with a usable
        // value, in case the property is not there.
        SInt64 channelType = 0;
        Variant matrix = JSONArray();
        ExtractPropertyFromObject(item, u"mName", track.mName);
        ExtractPropertyFromObject(item, u"mChannelType", channelType);
        ExtractPropertyFromObject(item, u"mMatrix", matrix);
        ExtractPropertyFromObject(item, u"mIsSubmix", track.mIsSubmix);
        ExtractPropertyFromObject(item, u"mIsOpen", track.mIsOpen);
        ExtractPropertyFromObject(item, u"mPan", track.mPan);
        track.mChannelType = static_cast<SInt32>(channelType);
        track.mMatrix = ChannelMatrixFromJSON(matrix);
    }
    return tracks;
}

// Before version 5 a preset only had the number of tracks of each kind.
static void ReadTrackCounts(StoredPart& ioPart, std::vector<AudioTrackPreset>& ioTracks)
{
    // The order of the table becomes the order of the tracks, which are appended to the list.
    // Counts of 2 mono, 1 stereo and 1 mono submix give mono, mono, stereo, mono submix.
    const struct {
        const char* mKey;
        SInt32 mChannelType;
        bool mIsSubmix;
    } kCounts[] = {
        {"InitialNumberOfMonoTracks", 0, false},         {"InitialNumberOfStereoTracks", 1, false},
        {"InitialNumberOfFiveOneTracks", 2, false},      {"InitialNumberOfAdaptiveTracks", 3, false},
        {"InitialNumberOfMonoSubmixTracks", 0, true},    {"InitialNumberOfStereoSubmixTracks", 1, true},
        {"InitialNumberOfFiveOneSubmixTracks", 2, true}, {"InitialNumberOfAdaptiveSubmixTracks", 3, true},
    };
    constexpr UInt32 kMostTracks = 1000; // a damaged number must not fill the memory
    for (const auto& [key, channelType, isSubmix] : kCounts) {
        // Adaptive tracks, channel type 3, are counted from version 4 on, so for older presets
        // neither of their two keys is asked for.
        if (channelType == 3 && ioPart.GetVersion() < 4) continue;
        UInt32 count = 0;
        ioPart.Value(key, count);
        // The limit holds for each key by itself: 1000 mono tracks pass, 1001 end the load before
        // anything is inserted for that key.
        if (count > kMostTracks) throw exIllegalData(u"A sequence preset has too many audio tracks.");
        // Only type and submix flag are known from a count. Name, matrix, pan and the rest keep
        // the defaults of AudioTrackPreset.
        AudioTrackPreset track;
        track.mChannelType = channelType;
        track.mIsSubmix = isSubmix;
        ioTracks.insert(ioTracks.end(), count, track);
    }
}

void SequencePreset::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(1, "SequencePreset");
    ioPart.Map("Names", "NameItem", mNames);
    ioPart.Map("Descriptions", "DescriptionItem", mDescriptions);
    // Reading takes only the names ending in Win further down. What is written here are second
    // copies of the same three fields.
    if (ioPart.IsWriting()) { // for other systems
        ioPart.Value("EditingModeGUID.Mac", mEditingModeGUID);
        ioPart.Value("PreviewPresetFileName.Mac", mPreviewPresetFileName);
        ioPart.Value("PreviewPresetVideoCodec.Mac", mPreviewPresetVideoCodec);
    }
    ioPart.Value("EditingModeGUID.Win", mEditingModeGUID);
    ioPart.Value("VideoFrameRate", mVideoFrameRate);
    ioPart.Value("VideoFrameSize", mVideoFrameSize);
    ioPart.Value("VideoPixelAspectRatio", mVideoPixelAspectRatio);
    ioPart.Value("VideoFieldType", mVideoFieldType);
    ioPart.Value("VideoUseMaxBitDepth", mVideoUseMaxBitDepth);
    ioPart.Value("VideoUseMaxRenderQuality", mVideoUseMaxRenderQuality, Since{2});
    ioPart.Value("AudioFrameRate", mAudioFrameRate);
    ioPart.Value("AudioChannelType", mAudioChannelType);
    // Presets of version 1 and 2 have no such number and get the largest one allowed.
    if (ioPart.GetVersion() >= 3) ioPart.Value("AdaptiveNumChannels", mAdaptiveNumChannels);
    else mAdaptiveNumChannels = kMaxAdaptiveChannels;
    ioPart.Value("VideoTimeDisplay", mVideoTimeDisplay);
    ioPart.Value("AudioTimeDisplay", mAudioTimeDisplay);
    ioPart.Value("PreviewPresetFileName.Win", mPreviewPresetFileName);
    ioPart.Value("PreviewPresetVideoCodec.Win", mPreviewPresetVideoCodec);
    ioPart.Value("InitialNumberOfVideoTracks", mInitialNumberOfVideoTracks);
    // Must stand between reading the video frame size and the next call: the video size serves as
    // the default, which a stored preview size then replaces.
    if (ioPart.IsReading()) mPreviewVideoFrameSize = mVideoFrameSize; // where there is no other
    ioPart.Value("PreviewVideoFrameSize", mPreviewVideoFrameSize);

    // The number of audio tracks per kind is all that these versions hold, so the JSON text is not
    // asked for.
    if (ioPart.GetVersion() < 5) {
        ReadTrackCounts(ioPart, mAudioTracks);
        return;
    }
    UTF16String tracks = ioPart.IsWriting() ? ToText(mAudioTracks) : UTF16String();
    // The list is replaced only if a text was found. Otherwise it stays as it is, and no empty
    // text reaches the JSON parser.
    if (ioPart.Value("AudioTracks", tracks) && ioPart.IsReading()) mAudioTracks = FromText(tracks);
}

}
