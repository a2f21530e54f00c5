/*
 * Checks how video and audio streams keep, edit and store the facts about their media. Tests bring
 * a stream into a known state through setters, a fake source or a handwritten document, then
 * compare getters, saved text, change messages and reported contract failures. Saved text often
 * serves as the measure of equality, because one string comparison covers the stored state at
 * once. Edits run through the executor of a shared root, and a stream has to be a child of that
 * root for its messages to be counted. Messages and reports pile up until they are taken, so the
 * order of edits and counts matters.
 */
#include <CV/Clip/IClip.h>
#include <CV/Core/SerializationErrors.h>
#include <CV/Corvel/Corvel.h>
#include <CV/FileCache/IFileCache.h>
#include <Core/PostProcessContext.h>
#include <Core/PreProcessContext.h>
#include <Core/Serializer.h>
#include <Core/TestRoot.h>
#include <Corvel/TestLibrary.h>
#include <Media/AudioStream.h>
#include <Media/Media.h>
#include <Media/TestMediaInfo.h>
#include <Media/VideoStream.h>
#include <Project/ProjectLoader.h>
#include <Project/TestLoadSupport.h>
#include <UlvoFoundation/TestFolder.h>
#include <functional>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>
#include <qelcore/Threads.h>
#include <stdexcept>
#include <thread>

using namespace CV;
using namespace qelmediatypes;

namespace {

// Members are built in the order declared and destroyed in reverse, so mLibrary exists before the
// key, folder and root and outlives them. Streams held in a test body are gone before any of these
// members.
class StreamTest : public testing::Test {
protected:
    template <class T> std::string Save(const InterfaceRef<T>& inStream)
    {
        // A failed save is recorded with EXPECT rather than ASSERT, because ASSERT can't be used
        // in a function that returns a value. The caller then goes on with whatever text there is.
        std::string text;
        EXPECT_EQ(Serializer::SaveObject(IMediaStreamRef(inStream), mKey, {}, 1, text), kResult_DocumentDone);
        return text;
    }
    template <class T> InterfaceRef<T> Load(const std::string& inText)
    {
        // The ref stays null when the load fails, so callers test it before use and read mResult
        // for the reason.
        InterfaceRef<T> stream;
        mResult = Serializer::LoadObject(inText, mKey, {}, stream);
        return stream;
    }
    // Takes the second way into a stream: the text is written to a file and ProjectLoader reads it
    // from there. The loader hands back an untyped object, which is then converted to the wanted
    // interface. Running the same text through Load and this method shows whether both readers
    // agree.
    template <class T> InterfaceRef<T> LoadFast(const std::string& inText)
    {
        UlvoUnknownRef stream;
        mResult = ProjectLoader::LoadProject(mFolder.Write("Film.vqproj", inText), {}, stream);
        return InterfaceRef<T>(stream);
    }
    static std::string MakeDocument(const char* inClass, const char* inClassID, int inVersion,
                                    const std::string& inFields)
    {
        // The root element refers to object 1, and the single object carries that ID, so the
        // loader finds it as the root. The root's name has to match mKey. The fields are pasted in
        // unescaped and must already be well-formed XML.
        return std::string("<ArdentisData Version=\"3\"><Project ObjectRef=\"1\"/><") + inClass +
               " ObjectID=\"1\" ClassID=\"" + inClassID + "\" Version=\"" + std::to_string(inVersion) + "\">" +
               inFields + "</" + inClass + "></ArdentisData>";
    }
    static std::string MakeVideo(int inVersion, const std::string& inFields)
    {
        return MakeDocument("VideoStream", "a36e4719-3ec6-4a0c-ab11-8b4aab377aa5", inVersion, inFields);
    }
    static std::string MakeAudio(int inVersion, const std::string& inFields)
    {
        return MakeDocument("AudioStream", "0b5cf52f-2b85-4863-890b-8844b64ecfe9", inVersion, inFields);
    }
    // Taking the messages also removes them, so each call counts only what was sent since the
    // previous call. Some callers use it just to empty the queue.
    std::size_t CountMessages() { return mRoot->TakeMessages<MediaStreamChangedMessage>().size(); }

    const StartedLibrary mLibrary;
    const ImmutableString mKey = ImmutableString::CreateStatic("Project");
    const TestFolder mFolder;
    const InterfaceRef<TestRoot> mRoot = MakeObject<TestRoot>();
    // Holds the result of the latest Load or LoadFast; the next load overwrites it, so check it
    // straight after the load in question.
    Result mResult = 0;
};

// A source that fails while a stream is asking it for facts. Its length and rate differ from those
// of the 250-frame source it is meant to replace, so facts taken over before the throw would show
// up in the saved text.
class BrokenVideoSource : public TestVideoSource {
public:
    BrokenVideoSource() : TestVideoSource(1, kFrameRate_Film24) {}
    FieldType GetFieldType() const override { throw std::runtime_error("broken"); }
};

}

TEST_F(StreamTest, UndoOfAVideoEditGivesBackTheSameDocument)
{
    const ColorProfile profile{"P3", std::make_shared<qelcore::utility::RecycledMemory>(4, 7)};
    // Pairs an edit with the number of change messages expected from doing it, and again from
    // undoing it. Each edit must alter the saved text of the stream loaded below, so a new entry
    // needs a value that differs from that document. Changing the duration is expected to send no
    // message.
    const std::pair<std::function<IActionRef(VideoStream&)>, std::size_t> edits[] = {
        {[](VideoStream& s) { return s.CreateOverridePARAction(false, kPixelAspectRatio_Square); }, 1},
        {[](VideoStream& s) { return s.CreateOverrideAlphaTypeAction(true, kAlphaChannel_Straight); }, 1},
        {[](VideoStream& s) { return s.CreateOverrideAlphaMatteColorAction(true, ParamColor::Create(1, 2, 3)); }, 1},
        {[](VideoStream& s) { return s.CreateOverrideFieldTypeAction(true, kFieldType_LowerFirst); }, 1},
        {[](VideoStream& s) { return s.CreateSetIgnoreAlphaAction(true); }, 1},
        {[](VideoStream& s) { return s.CreateSetInvertAlphaAction(false); }, 1},
        {[](VideoStream& s) { return s.CreateSetRemovePulldownAction(true); }, 1},
        {[&](VideoStream& s) { return s.CreateSelectColorProfileAction(true, profile); }, 1},
        {[](VideoStream& s) { return s.CreateSelectColorProfileAction(false, {}); }, 1},
        {[](VideoStream& s) { return s.CreateOverrideFrameRateAction(true, kFrameRate_Film24); }, 1},
        {[](VideoStream& s) { return static_cast<IMediaStreamPrivate&>(s).CreateSetDurationAction(TickTime(3)); }, 0},
    };
    // Each fact is in a state that no setter makes: pulldown unknown, alpha with a white matte, values kept behind
    // flags that are off.
    const InterfaceRef<VideoStream> stream = Load<VideoStream>(MakeVideo(
        13, "<FrameRate>8467200000</FrameRate><IsFrameRateOverridden>true</"
            "IsFrameRateOverridden><OveriddenFrameRate>10160640000</OveriddenFrameRate>"
            "<Duration>2540160000000</Duration><RemovePulldown>-2</RemovePulldown><IsAlphaTypeOverridden>true</"
            "IsAlphaTypeOverridden>"
            "<OverriddenAlphaType>4</OverriddenAlphaType><IsPAROverridden>true</IsPAROverridden><OverriddenPAR>2,1</"
            "OverriddenPAR>"
            "<OverriddenInvertAlpha>true</OverriddenInvertAlpha><IsColorProfileSelected>true</IsColorProfileSelected>"
            "<SelectedColorProfileName>sRGB</SelectedColorProfileName>"));
    // ASSERT ends the test here, since the lines below would dereference a null stream.
    ASSERT_TRUE(stream);
    mRoot->AddChild(stream);
    const std::string before = Save(stream);
    for (const auto& [create, messages] : edits) {
        const auto index = &create - &edits[0].first;
        mRoot->GetExecutor()->Execute(create(*stream.Get()));
        EXPECT_EQ(CountMessages(), messages) << index;
        const std::string after = Save(stream);
        // Guards against an edit that does nothing, for which the undo check below would pass
        // without proving anything.
        EXPECT_NE(after, before) << index;
        mRoot->GetExecutor()->Undo(1);
        EXPECT_EQ(CountMessages(), messages) << index;
        EXPECT_EQ(Save(stream), before) << index;
        // Redo has to reach the same text as the first run, which fails if undo damaged the values
        // the action holds.
        mRoot->GetExecutor()->Redo(1);
        EXPECT_EQ(Save(stream), after) << index;
        // Puts the stream back to the starting text for the next edit. The count that follows is
        // thrown away, so messages from this redo and undo don't leak into the next entry's total.
        mRoot->GetExecutor()->Undo(1);
        CountMessages();
    }
    mRoot->RemoveChild(stream);
}

TEST_F(StreamTest, UndoOfAnAudioEditGivesBackSpeedAndLayout)
{
    const auto source = MakeObject<TestAudioSource>(480000);
    const InterfaceRef<AudioStream> stream = AudioStream::Create();
    stream->SetAudioSource(source, -1);
    stream->SetChannels({ZB::kAudioChannelType_Custom, ZB::AudioChannelLayout(3)});
    stream->SetSpeed(1.0 / 3.0); // no rate gives exactly this
    mRoot->AddChild(stream);
    const IExecutorRef executor = mRoot->GetExecutor();

    // The source lasts 10 seconds at 48000 samples a second. Reading it at 24000 gives a speed of
    // 24000 / 48000 = 0.5 and a duration of 10 / 0.5 = 20 seconds.
    executor->Execute(stream->CreateOverrideFrameRateAction(true, FrameRate(24000)));
    EXPECT_EQ(stream->GetSpeed(), 0.5);
    EXPECT_EQ(stream->GetDuration(), TickTime(20));
    EXPECT_EQ(stream->GetOverriddenFrameRate(), FrameRate(24000));
    executor->Execute(stream->CreateOverrideFrameRateAction(false, FrameRate(24000)));
    EXPECT_FALSE(stream->IsFrameRateOverridden());
    executor->Undo(2);
    // Exact equality is intended. Since no rate yields one third, undo can't recompute the speed
    // from a rate and has to bring back the stored value.
    EXPECT_EQ(stream->GetSpeed(), 1.0 / 3.0);
    EXPECT_EQ(CountMessages(), 3u); // rendered sound is out of date each time
    TestReports reports;
    // A default-constructed rate leads to a speed of zero, which the contract on inSpeed refuses
    // with both an exception and a report.
    EXPECT_ANY_THROW(executor->Execute(stream->CreateOverrideFrameRateAction(true, FrameRate())));
    EXPECT_EQ(reports.Take(), std::vector<std::string>{"contract inSpeed != 0: "});

    executor->Execute(static_cast<IMediaStreamPrivate*>(stream.Get())->CreateSetDurationAction(TickTime(5)));
    // The original duration leaves speed out: it goes from 10 to 5 and back while the stream runs
    // at one third speed.
    EXPECT_EQ(stream->GetOriginalDuration(), TickTime(5));
    executor->Undo(1);
    EXPECT_EQ(stream->GetOriginalDuration(), TickTime(10));

    executor->Execute(stream->CreateSetAudioChannelTypeAction(ZB::kAudioChannelType_51));
    EXPECT_EQ(stream->GetNumAudioChannels(), 6u);
    // Nothing has emptied the queue since the count of three, so this single message also shows
    // that the refused override, the duration edit and its undo sent none.
    EXPECT_EQ(CountMessages(), 1u);
    executor->Undo(1);
    // Undo must restore the type and the layout together. A custom type doesn't imply a channel
    // count, so the 3 can only come from the saved layout.
    EXPECT_EQ(stream->GetAudioChannelType(), ZB::kAudioChannelType_Custom);
    EXPECT_EQ(stream->GetNumAudioChannels(), 3u);
    EXPECT_EQ(CountMessages(), 1u);
    mRoot->RemoveChild(stream);
}

TEST_F(StreamTest, RatesAndPulldownDecideTheDuration)
{
    const InterfaceRef<VideoStream> stream = VideoStream::Create();
    VideoStreamInfo info;
    info.mFrameRate = kFrameRate_Video30;
    info.mDuration = TickTime(10);
    // When both flags are set, numbered stills win: the stream counts as a moving sequence and
    // keeps its 10 second duration.
    info.mIsStill = info.mIsNumberedStills = true;
    stream->SetStreamInfo(info);
    EXPECT_FALSE(stream->IsStill());
    EXPECT_EQ(stream->GetDuration(), TickTime(10));
    // Removing pulldown turns 30 frames a second into 24 but leaves the running time alone, so 10
    // seconds now hold 240 frames instead of 300.
    stream->SetRemovePulldown(VideoStream::kRemoved);
    EXPECT_EQ(stream->GetDuration(), TickTime(10));
    EXPECT_EQ(stream->GetFrameRate(), kFrameRate_Film24);
    // An overridden rate plays the same frames at another speed. With pulldown removed there are
    // 240 frames, and 240 / 25 = 9.6 seconds.
    stream->SetFrameRateOverride({true, kFrameRate_VideoPAL});
    EXPECT_EQ(stream->GetDuration(), TickTime(9.6));
    // Keeping the pulldown brings back all 300 frames, and 300 / 25 = 12 seconds.
    stream->SetRemovePulldown(VideoStream::kKept);
    EXPECT_EQ(stream->GetDuration(), TickTime(12));
    // An override that is switched on but holds an unset rate has no effect on duration, so the
    // native 10 seconds return.
    stream->SetFrameRateOverride({true, FrameRate()});
    EXPECT_EQ(stream->GetDuration(), TickTime(10));

    // The NTSC rate must map to 23.976 and not to the exact 24 that 30 maps to.
    info.mFrameRate = kFrameRate_VideoNTSC;
    stream->SetStreamInfo(info);
    stream->SetRemovePulldown(VideoStream::kRemoved);
    EXPECT_EQ(stream->GetNativeFrameRate(), kFrameRate_23976);
}

TEST_F(StreamTest, ASourceTellsTheFactsAndOverridesStay)
{
    const auto source = MakeObject<TestVideoSource>(250);
    source->mAlphaType = kAlphaChannel_Premultiplied;
    source->mFieldType = kFieldType_UpperFirst;
    const InterfaceRef<VideoStream> stream = VideoStream::Create();
    mRoot->AddChild(stream);
    // The overrides are made before the source arrives, to show that taking over a source's facts
    // doesn't wipe them. The original field type then comes from the source while the effective
    // one stays with the user.
    mRoot->GetExecutor()->Execute(stream->CreateOverrideFieldTypeAction(true, kFieldType_LowerFirst));
    stream->SetOverriddenFrameRect(true, {0, 0, 10, 20});
    stream->SetVideoSource(source);
    EXPECT_TRUE(stream->GetSource() == source);
    EXPECT_EQ(stream->GetDuration(), TickTime(10));
    EXPECT_EQ(stream->GetAlphaType(), kAlphaChannel_Premultiplied);
    EXPECT_EQ(stream->GetOriginalFieldType(), kFieldType_UpperFirst);
    EXPECT_EQ(stream->GetFieldType(), kFieldType_LowerFirst);
    EXPECT_EQ(IVideoSegmentsRef(stream)->GetFrameRect().right, 10);

    const std::string told = Save(stream);
    // Setting a source is all or nothing: if the new one throws partway, the stream keeps its old
    // source and its old facts.
    EXPECT_ANY_THROW(stream->SetVideoSource(MakeObject<BrokenVideoSource>()));
    EXPECT_EQ(Save(stream), told);
    EXPECT_TRUE(stream->GetSource() == source);

    const InterfaceRef<VideoStream> copy(stream->Clone());
    EXPECT_EQ(Save(copy), Save(stream));
    EXPECT_EQ(copy->GetFrameRect().right, 10);
    // The clone shares the source but holds its own reference, so releasing it here leaves the
    // copy's in place. The released stream still knows its duration, because facts are kept apart
    // from the source.
    stream->ReleaseVideoSource();
    EXPECT_FALSE(stream->GetSource());
    EXPECT_TRUE(copy->GetSource() == source);
    EXPECT_EQ(stream->GetDuration(), TickTime(10));

    TestReports reports;
    // The two misuses end differently. A null source breaks a contract and throws, while the
    // ignore alpha type only trips an assertion, after which the edit still goes through. The
    // reports are compared as a list, so their order counts too.
    EXPECT_ANY_THROW(stream->SetVideoSource({}));
    mRoot->GetExecutor()->Execute(stream->CreateOverrideAlphaTypeAction(true, kAlphaChannel_Ignore));
    EXPECT_EQ(reports.Take(), (std::vector<std::string>{"contract inVideoSource != NULL: ",
                                                        "assertion inAlphaType != qelmediatypes::kAlphaChannel_Ignore: "
                                                        "Set ignore alpha through SetOverriddenIgnoreAlpha"}));
    EXPECT_EQ(stream->GetAlphaType(), kAlphaChannel_Ignore);
    mRoot->RemoveChild(stream);
}

TEST_F(StreamTest, VideoStreamsComeBackOnBothRoads)
{
    const InterfaceRef<VideoStream> stream = VideoStream::Create();
    const std::string unset = Save(stream);
    // Values nobody has set are left out of the document, so a reader can tell them from values
    // that were set. The field type is the exception checked below: it is written even when
    // unknown.
    for (const char* key : {"IsStill", "CodecType", "RemovePulldown", "\"IgnoreAlpha\"", "IsColorProfileSelected"})
        EXPECT_EQ(unset.find(key), unset.npos) << key;
    EXPECT_NE(unset.find("<OriginalFieldType>3</OriginalFieldType>"), unset.npos) << unset;

    const auto source = MakeObject<TestVideoSource>(250);
    source->mAlphaType = kAlphaChannel_Premultiplied;
    source->mPixelAspectRatio = kPixelAspectRatio_DVNTSC;
    stream->SetVideoSource(source);
    stream->SetRemovePulldown(VideoStream::kKept);
    stream->SetFrameRateOverride({true, kFrameRate_Film24});
    // The name is a single letter that takes two bytes in UTF-8, so the round trip also covers
    // text outside ASCII.
    const ColorProfile profile{"\xC3\x84", std::make_shared<qelcore::utility::RecycledMemory>(4, 7)};
    mRoot->GetExecutor()->Execute(stream->CreateSelectColorProfileAction(true, profile));
    const std::string text = Save(stream);
    EXPECT_NE(text.find("<AlphaType>5</AlphaType>"), text.npos) << text;
    // Either reader must give a stream that saves to the identical text.
    for (const auto& loaded : {Load<VideoStream>(text), LoadFast<VideoStream>(text)}) {
        ASSERT_TRUE(loaded);
        EXPECT_EQ(Save(loaded), text);
        EXPECT_EQ(loaded->GetSelectedColorProfile().name, profile.name);
        // Compares the contents rather than the pointers, since a loaded profile has memory of its
        // own.
        EXPECT_EQ(*loaded->GetSelectedColorProfile().data, *profile.data);
    }
}

TEST_F(StreamTest, OldVideoStreamsMeanWhatTheyMeant)
{
    // One set of fields is read at several versions, so a difference in the result comes from the
    // version alone. The two still flags contradict each other on purpose, and pulldown and field
    // type are absent to expose the defaults.
    const std::string fields = "<IsFrameStore>true</IsFrameStore><IsNumberedStills>false</"
                               "IsNumberedStills><Duration>9223372036854775807</Duration><AlphaType>3</AlphaType>";
    for (int version : {4, 6, 7, 8, 9, 10, 13}) {
        const InterfaceRef<VideoStream> stream = Load<VideoStream>(MakeVideo(version, fields));
        ASSERT_TRUE(stream) << version;
        // Before version 7 IsFrameStore decides, and from 7 on IsNumberedStills does. At version
        // 8, for example, the stream is not numbered stills, its missing pulldown still reads as
        // kFromOldProject and its missing field type as invalid.
        EXPECT_EQ(stream->IsNumberedStills(), version < 7) << version;
        EXPECT_EQ(stream->GetRemovePulldown(), version < 9 ? VideoStream::kFromOldProject : VideoStream::kNeverSet)
            << version;
        EXPECT_EQ(stream->GetOriginalFieldType(), version < 10 ? kFieldType_Invalid : kFieldType_Unknown) << version;
        // The largest signed 64-bit value is stored as the duration of a still and has to come
        // back as kStillMediaDuration, not as a real length.
        EXPECT_EQ(stream->GetDuration(), kStillMediaDuration) << version;
        EXPECT_EQ(stream->GetOriginalAlphaType(), kAlphaChannel_Premultiplied) << version;
    }
    // Version 4 is the oldest one accepted; 3 gives no stream and an error that says why.
    EXPECT_FALSE(Load<VideoStream>(MakeVideo(3, fields)));
    EXPECT_EQ(mResult, kResult_ObjectVersionTooOld);
}

TEST_F(StreamTest, TheFirstPassAfterALoadCorrectsOldRatios)
{
    const std::string fields = "<OriginalPAR>1,1</OriginalPAR><OverriddenPAR>9,10</OverriddenPAR>";
    for (int version : {11, 12}) {
        const InterfaceRef<VideoStream> stream = Load<VideoStream>(MakeVideo(version, fields));
        const auto support = MakeObject<CorrectingLoadSupport>();
        // The second pass runs on ratios that are already corrected and must leave them alone. At
        // version 11 the count therefore ends at 1, not 2, and at version 12 the 9:10 ratio is
        // kept as it is.
        for (int pass = 0; pass < 2; ++pass) {
            ProjectLoadPostProcessContext context({}, {});
            stream->PostProcessLoad(support, context);
        }
        EXPECT_EQ(stream->GetOverriddenPAR() != PixelAspectRatio(9, 10), version < 12) << version;
        EXPECT_EQ(support->mStatus->mCorrections, version < 12 ? 1 : 0) << version;
    }
}

TEST_F(StreamTest, AudioStreamsComeBackOnBothRoads)
{
    const InterfaceRef<AudioStream> stream = AudioStream::Create();
    const auto source = MakeObject<TestAudioSource>(480000, kFrameRate_Audio48000, ZB::kAudioChannelType_51);
    // Picking one channel makes the stream report mono, yet the channel count remains that of the
    // whole 5.1 source, which is 6.
    stream->SetAudioSource(source, 2);
    EXPECT_EQ(stream->GetAudioChannelType(), ZB::kAudioChannelType_Mono);
    EXPECT_EQ(stream->GetNumAudioChannels(), 6u);

    source->mConformedPath = u"/Cache/film.cfa"; // written once it is complete
    // The unfinished case comes first, so the empty path is checked before a finished one fills it
    // in. The path is picked up by PreProcessSave, which therefore has to run before the Save
    // below.
    for (bool isConformed : {false, true}) {
        source->mIsConformed = isConformed;
        PreProcessContext context(u"Film", 1, u"/Film.vqproj");
        stream->PreProcessSave(context);
        EXPECT_EQ(stream->GetFilePath().empty(), !isConformed);
    }
    const std::string text = Save(stream);
    for (const auto& loaded : {Load<AudioStream>(text), LoadFast<AudioStream>(text)}) {
        ASSERT_TRUE(loaded);
        EXPECT_EQ(Save(loaded), text);
        EXPECT_EQ(loaded->GetNumAudioChannels(), 6u); // never stored
        EXPECT_EQ(loaded->GetDuration(), TickTime(10));
        EXPECT_EQ(loaded->GetFilePath(), u"/Cache/film.cfa");
    }

    const std::string fields =
        "<SingleChannel>1</SingleChannel><ChannelType>4</ChannelType><Duration>9223372036854775807</Duration>";
    for (int version : {2, 4, 5}) {
        const InterfaceRef<AudioStream> old = Load<AudioStream>(MakeAudio(version, fields));
        ASSERT_TRUE(old) << version;
        // Versions before 5 ignore SingleChannel and report the stored four-channel type; from 5
        // on the picked channel makes it mono. The count is 4 either way, as it follows the stored
        // channel type.
        EXPECT_EQ(old->GetAudioChannelType(), version < 5 ? ZB::kAudioChannelType_4Channel : ZB::kAudioChannelType_Mono)
            << version;
        EXPECT_EQ(old->GetNumAudioChannels(), 4u);
        EXPECT_EQ(old->GetDuration(), kStillMediaDuration);
    }
    EXPECT_FALSE(Load<AudioStream>(MakeAudio(1, fields)));
    EXPECT_EQ(mResult, kResult_ObjectVersionTooOld);
}

TEST_F(StreamTest, AMediaIsHeldWeakly)
{
    const InterfaceRef<VideoStream> stream = VideoStream::Create();
    TestReports reports;
    // A stream that never had a media reports an assertion when asked for it, but still returns
    // null.
    EXPECT_FALSE(stream->GetMedia());
    EXPECT_EQ(reports.Take(),
              std::vector<std::string>{"assertion mMediaWeakRef: mMediaWeakRef is NULL, how did we get here?"});
    MediaRef media = Media::Create();
    media->AttachVideoStream(stream);
    const IMediaStreamRef copy = stream->Clone();
    EXPECT_TRUE(copy->GetMedia() == media);
    // Drops the test's reference, and the media goes away because neither stream keeps it alive.
    // Both had a media once, so the null they now return is expected and nothing is reported.
    media.Clear();
    EXPECT_FALSE(stream->GetMedia());
    EXPECT_FALSE(copy->GetMedia());
    EXPECT_TRUE(reports.Take().empty());
}

TEST_F(StreamTest, ColorProfilesComeFromTheSourceOrTheUser)
{
    const auto source = MakeObject<TestVideoSource>(250);
    const MediaRef media = Media::CreateFromMediaInfo(TestMediaInfo::Create(u"/film.mov", {source}, {}), {}, {}, {});
    mRoot->AddChild(media);
    const IVideoStreamRef stream(media->GetStream(kMediaType_Video));
    mRoot->GetExecutor()->Execute(stream->CreateSelectColorProfileAction(true, {"own", {}}));
    EXPECT_EQ(stream->GetColorProfile().name, ""); // none is supported
    // A selected profile counts only while the source offers profiles. Once it does, the user's
    // choice wins even though it isn't in the source's list, and without a choice the first in the
    // list is used.
    source->mColorProfiles = {{"first", {}}, {"second", {}}};
    EXPECT_EQ(stream->GetColorProfile().name, "own");
    EXPECT_EQ(stream->GetDefaultColorProfile().name, "first");
    mRoot->GetExecutor()->Undo(1);
    EXPECT_EQ(stream->GetColorProfile().name, "first");
    mRoot->RemoveChild(media);
}

TEST_F(StreamTest, SoundThatIsIncompleteOrLostIsConformed)
{
    // Claims to be valid until the disk is checked, like a sound whose file has disappeared.
    struct LostSound : TestAudioSource {
        using TestAudioSource::TestAudioSource;
        bool IsValid(bool inCheckDisk) const override { return !inCheckDisk; }
    };
    const auto incomplete = MakeObject<TestAudioSource>(480000);
    incomplete->mIsConformed = false;
    const InterfaceRef<TestAudioSource> lost(MakeObject<LostSound>(480000));
    for (const auto& source : {incomplete, lost}) {
        const MediaRef media =
            Media::CreateFromMediaInfo(TestMediaInfo::Create(u"/film.wav", {}, {source}), {}, {}, {});
        const InterfaceRef<AudioStream> stream(media->GetStream(kMediaType_Audio));
        std::set<SInt32> shared;
        // A stream removed from the project must not start conforming, even though its sound needs
        // it.
        stream->SetRemovedFromProject(true);
        stream->RefreshFile(u"/film.wav", shared, {}, {});
        EXPECT_FALSE(source->mIsConforming);
        stream->SetRemovedFromProject(false);
        // Refreshing on another thread only queues the work: conforming begins when the main
        // thread is pumped. Joining first keeps the captured locals alive for the thread and makes
        // the check that follows free of timing.
        std::thread([&] { stream->RefreshFile(u"/film.wav", shared, {}, {}); }).join(); // as the file cache does
        EXPECT_FALSE(source->mIsConforming);
        qelcore::threads::PumpMainThread();
        EXPECT_TRUE(source->mIsConforming);
        // Detaching the source must also stop the conforming that is under way.
        stream->DetachAudioSource();
        EXPECT_FALSE(source->mIsConforming);
    }
}
