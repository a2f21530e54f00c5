/*
 * Plays the importer and its files: a provider maps paths to media information, which hands out
 * picture and sound sources with settable properties. Create puts the sources into a
 * TestMediaInfo, and the provider returns that same object to whoever asks, so a later change to a
 * member shows in the next answer to anyone who holds it. Calls that would work on a file keep a
 * record at most and answer with zero or a preset result. Only the two conforming flags are
 * atomic; the other members have no lock.
 */
#pragma once
#include <CV/Media/IMediaInfo.h>
#include <Sonarium/AudioSource.h>
#include <Sonarium/AudioWaveform.h>
#include <UlvoFoundation/Object.h>
#include <UlvoMessaging/Station.h>
#include <Zephyrbase/Source.h>
#include <atomic>
#include <functional>
#include <map>
#include <mutex>
#include <utility>
#include <vector>

// Files as an importer describes them, for tests without a host. The members are what the next question answers: set
// them before other threads ask.

class TestVideoSource : public CV::IVideoSource, public ZB::ISource {
    ULVO_OBJECT(TestVideoSource, CV::IVideoSource, ZB::ISource, TestVideoSource)
public:
    static constexpr CV::Guid kInterfaceID{"6F4D5B58-3C1B-4F4C-8B7B-0F2B8B1B7A01"};
    // The duration is worked out here from frames and rate: 50 frames at the default rate of 25
    // last two seconds. Setting mFrameRate later does not change mDuration, so a test that wants
    // another rate passes it in.
    explicit TestVideoSource(CV::SInt64 inFrames, CV::FrameRate inFrameRate = qelmediatypes::kFrameRate_VideoPAL)
        : mFrameRate(inFrameRate), mDuration(inFrames, inFrameRate)
    {
    }
    CV::FrameRate GetFrameRate() const override { return mFrameRate; }
    CV::ParamRect GetFrameRect() const override { return mFrameRect; }
    CV::PixelAspectRatio GetPixelAspectRatio() const override { return mPixelAspectRatio; }
    CV::FieldType GetFieldType() const override { return mFieldType; }
    CV::AlphaChannel GetAlphaType() const override { return mAlphaType; }
    CV::UInt32 GetCodecType() const override { return 0x74657374; }
    bool IsInfinite() const override { return mIsInfinite; }
    bool HasPulldown() const override { return mHasPulldown; }
    // Support does not depend on the profile asked about: one entry in mColorProfiles is enough
    // for a yes to any data, and an empty list means no.
    bool IsColorProfileSupported(const CV::BinaryData&) const override { return !mColorProfiles.empty(); }
    void GetColorProfiles(const CV::BinaryData&, std::vector<CV::ColorProfile>& outProfiles) const override
    {
        outProfiles = mColorProfiles;
    }
    // The factor stretches the time: with 2.0, a source of 50 frames answers with the length of
    // 100.
    CV::TickTime GetDuration(double inRateFactor) const override { return mDuration * inRateFactor; }
    // Follows the same flag as IsInfinite, so one switch turns the source into a still and the two
    // answers cannot disagree.
    CV::SInt32 GetSourceKind() const override { return mIsInfinite ? ZB::kSourceKind_Still : 0; }

    CV::FrameRate mFrameRate;
    CV::TickTime mDuration;
    CV::ParamRect mFrameRect{0, 0, 1920, 1080};
    CV::PixelAspectRatio mPixelAspectRatio = qelmediatypes::kPixelAspectRatio_Square;
    CV::FieldType mFieldType = qelmediatypes::kFieldType_Progressive;
    CV::AlphaChannel mAlphaType = qelmediatypes::kAlphaChannel_None;
    std::vector<CV::ColorProfile> mColorProfiles;
    bool mIsInfinite = false, mHasPulldown = false;
};

// Silence, kept in a conformed file.
class TestAudioSource : public SN::IAudioSource, public SN::IAudioSourceFile, public ZB::ISource {
    ULVO_OBJECT(TestAudioSource, SN::IAudioSource, SN::IAudioSourceFile, ZB::ISource, TestAudioSource)
public:
    static constexpr CV::Guid kInterfaceID{"6F4D5B58-3C1B-4F4C-8B7B-0F2B8B1B7A02"};
    // Counts in samples, not in frames of picture: 96000 at the default rate last two seconds.
    explicit TestAudioSource(CV::SInt64 inSamples, CV::FrameRate inFrameRate = qelmediatypes::kFrameRate_Audio48000,
                             ZB::AudioChannelType inChannelType = ZB::kAudioChannelType_Stereo)
        : mFrameRate(inFrameRate), mDuration(inSamples, inFrameRate), mChannelType(inChannelType)
    {
    }
    CV::FrameRate GetFrameRate() const override { return mFrameRate; }
    ZB::AudioChannelType GetChannelType() const override { return mChannelType; }
    // The count and the layout below both come from mChannelType, so they agree whatever type a
    // test sets.
    CV::UInt32 GetNumChannels() const override { return ZB::GetAudioChannelCount(mChannelType); }
    ZB::AudioChannelLayout GetChannels() const override { return ZB::CreateAudioChannelLayout(mChannelType); }
    CV::SInt32 GetSampleType() const override { return 3; }
    // An empty reference: callers have to manage without a waveform.
    SN::IAudioWaveformRef GetWaveform() override { return {}; }
    // The position is not looked at, so reading past the end gives silence too and is no error.
    void ReadAudioData(CV::SInt64, SN::AudioBuffer& outBuffer) override { outBuffer.FillWithSilence(); }

    // Answers with the flag alone. Neither Build nor FinishConforming touches it, so a test that
    // wants an unfinished file sets it to false and later back to true itself.
    bool IsValid(bool) const override { return mIsConformed; }
    CV::Result Build(ZB::IAbortRef, const CV::ImmutableString&) override { return 0; }
    CV::UInt64 GetTotal() const override { return 0; }
    CV::UTF16String GetFilePath() const override { return mConformedPath; }
    CV::Result MoveTo(const CV::UTF16String&, const CV::UTF16String&) override { return 0; }
    void NotifyProjectSave(const CV::ConstString&, CV::SInt32) override {}
    CV::Result GetStatus() const override { return 0; }
    void StartConforming() override { mIsConforming = true; }
    void StopConforming() override { mIsConforming = false; }
    // Leaves mIsConforming as it was, so a test can tell a finish from a stop.
    void FinishConforming() override { mIsFinished = true; }
    CV::TickTime GetConformedDuration() const override { return mConformedDuration; }

    CV::TickTime GetDuration(double inRateFactor) const override { return mDuration * inRateFactor; }

    CV::FrameRate mFrameRate;
    // The constructor fills only mDuration; the conformed duration keeps its default until a test
    // sets it.
    CV::TickTime mDuration, mConformedDuration;
    ZB::AudioChannelType mChannelType;
    CV::UTF16String mConformedPath;
    bool mIsConformed = true; // the file is complete
    // Atomic, because conforming may be started or stopped on another thread than the one that
    // checks.
    std::atomic<bool> mIsConforming{false}, mIsFinished{false};
};

// A file with the streams a test gives it.
class TestMediaInfo : public CV::IMediaInfo, public CV::IMediaFile, public CV::IMediaMetaData {
    ULVO_OBJECT(TestMediaInfo, CV::IMediaInfo, CV::IMediaFile, CV::IMediaMetaData, TestMediaInfo)
public:
    static constexpr CV::Guid kInterfaceID{"6F4D5B58-3C1B-4F4C-8B7B-0F2B8B1B7A03"};
    using Ref = CV::InterfaceRef<TestMediaInfo>;
    using VideoRef = CV::InterfaceRef<TestVideoSource>;
    using AudioRef = CV::InterfaceRef<TestAudioSource>;
    // Gives back the station that the initializer of mStationID registered; without this, each
    // test object would leave one behind.
    ~TestMediaInfo() override { Ulvo::StationRegistry::DisposeStation(mStationID); }
    // The object is made empty and then filled, as MakeObject gets no arguments here. The sources
    // are shared, not copied: a test may keep its reference and change a source afterwards.
    static Ref Create(const CV::UTF16String& inFilePath, std::vector<VideoRef> inVideo, std::vector<AudioRef> inAudio)
    {
        const auto info = CV::MakeObject<TestMediaInfo>();
        info->mFilePath = inFilePath;
        info->mVideo = std::move(inVideo);
        info->mAudio = std::move(inAudio);
        return info;
    }
    // The path stays empty; TestMediaInfoProvider::Create fills it in if the object is given to a
    // provider.
    static Ref CreateVideo(CV::SInt64 inFrames)
    {
        return Create({}, {CV::MakeObject<TestVideoSource>(inFrames)}, {});
    } // 25 a second
    static Ref CreateAudio(CV::SInt64 inSamples)
    {
        return Create({}, {}, {CV::MakeObject<TestAudioSource>(inSamples)});
    }                                          // 48000 a second
    static Ref CreateFilm(CV::SInt64 inFrames) // with both
    {
        // 48000 samples a second over 25 frames a second make 1920 samples a frame, so sound and
        // picture end together: 50 frames go with 96000 samples, both two seconds.
        return Create({}, {CV::MakeObject<TestVideoSource>(inFrames)},
                      {CV::MakeObject<TestAudioSource>(inFrames * 1920)});
    }
    // Reaches those who listen at this object's own station; a clone has another one and stays
    // quiet.
    void Send(const CV::Message& inMessage) const { Ulvo::StationUtils::BroadcastMessage(mStationID, inMessage); }

    CV::UInt32 GetStreamCount(const CV::Guid& inMediaType) const override
    {
        return static_cast<CV::UInt32>(inMediaType == CV::kMediaType_Video   ? mVideo.size()
                                       : inMediaType == CV::kMediaType_Audio ? mAudio.size()
                                                                             : 0);
    }
    ZB::ISourceRef GetStreamSource(const CV::Guid& inMediaType, CV::SInt32 inIndex) const override
    {
        // Whatever is not video is looked up among the audio sources, even a type for which
        // GetStreamCount answers 0. An index out of range, a negative one included, throws from
        // at() and gives no empty reference.
        return inMediaType == CV::kMediaType_Video ? ZB::ISourceRef(mVideo.at(inIndex))
                                                   : ZB::ISourceRef(mAudio.at(inIndex));
    }
    CV::Guid GetImplementationID() const override { return mImplementationID; }
    CV::UTF16String GetFilePath() const override { return mFilePath; }
    // Kept apart from mFilePath and not derived from it, so it is empty unless a test sets it.
    CV::UTF16String GetActualFilePath(CV::UInt32) const override { return mActualFilePath; }
    CV::UTF16String GetTitle(CV::UInt32) const override { return mTitle; }
    CV::ImmutableString GetStationID() const override { return mStationID; }
    CV::BinaryData GetModificationState() const override { return mModificationState; }
    CV::Result CreateSource(const CV::Guid& inMediaType, CV::SInt32 inIndex, const CV::BinaryData& inOpaqueData,
                            const CV::FrameRate& inConformedAudioRate, const CV::UTF16String& inConformPath,
                            ZB::ISourceRef& outSource) override
    {
        // Called before the result is checked, so a test also sees the attempts that are then
        // refused.
        if (mOnCreateSource) mOnCreateSource(inConformedAudioRate, inConformPath);
        // Only negative results are failures. Zero and above go on to the implementation of the
        // interface, and the preset value itself is not returned.
        if (mCreateSourceResult < 0) return mCreateSourceResult;
        return IMediaInfo::CreateSource(inMediaType, inIndex, inOpaqueData, inConformedAudioRate, inConformPath,
                                        outSource);
    }
    // The copy shares the sources but registers a station of its own. Hooks, preset results, start
    // times, tape name, comment, actual path and XMP packet are not taken over, so a clone begins
    // with the defaults for these.
    CV::Result Clone(const CV::BinaryData&, CV::IMediaInfoRef& outMediaInfo) const override
    {
        const Ref copy = Create(mFilePath, mVideo, mAudio);
        copy->mTitle = mTitle;
        copy->mImplementationID = mImplementationID;
        copy->mModificationState = mModificationState;
        outMediaInfo = copy;
        return 0;
    }
    CV::Result OpenPreferences(const CV::PluginDependencyMap&, CV::BinaryData& ioOpaqueData,
                               bool& outNeedsNewMediaInfo) override
    {
        // Without a hook the call succeeds and leaves both the data and the flag as the caller set
        // them.
        return mOnOpenPreferences ? mOnOpenPreferences(ioOpaqueData, outNeedsNewMediaInfo) : 0;
    }

    CV::Guid GetDocumentID() const override { return {}; }
    CV::Guid GetContentState() const override { return {}; }
    void QuietFile(const CV::UTF16String& inFilePath, CV::SInt32, const CV::BinaryData&) override
    {
        // Keeps the paths in the order of the calls, repeats included, so a test can check how
        // often a file was quieted.
        mQuieted.push_back(inFilePath);
    }
    CV::Result RefreshFile(const CV::UTF16String&, std::set<CV::SInt32>&, const CV::BinaryData&,
                           const CV::PluginDependencyMap&) override
    {
        // Does not touch the set it is given: a refresh reports no changed streams of its own,
        // only the preset result.
        return mRefreshResult;
    }
    CV::Result DeleteFile(const CV::UTF16String&) override { return mDeleteResult; }
    bool IsVideoFile() const override { return !mVideo.empty(); }

    CV::TickTime GetStart() const override { return mStart; }
    CV::TickTime GetAlternateStart() const override { return mAlternateStart; }
    bool GetUseAlternateStart() const override { return mUseAlternateStart; }
    CV::UTF16String GetTapeName() const override { return mTapeName; }
    CV::UTF16String GetAlternateTapeName() const override { return {}; }
    CV::UTF16String GetLogComment() const override { return mLogComment; }
    bool IsDropFrame() const override { return false; }
    bool IsAlphaCorrect() const override { return false; }
    CV::BinaryData GetXMPPacket() override { return mXMPPacket; }
    bool CanWriteXMPPacket() const override { return true; }
    CV::UInt32 WriteXMPPacket(const CV::BinaryData& inPacket) override
    {
        // What is written is what GetXMPPacket answers next. The number returned rises by one with
        // each write, starting at 1, so that two writes can be told apart even if their packets
        // are equal.
        mXMPPacket = inPacket;
        return ++mLastWrite;
    }

    CV::UTF16String mFilePath, mActualFilePath, mTitle, mTapeName, mLogComment;
    CV::Guid mImplementationID{"6F4D5B58-3C1B-4F4C-8B7B-0F2B8B1B7AFF"};
    std::vector<VideoRef> mVideo;
    std::vector<AudioRef> mAudio;
    CV::TickTime mStart, mAlternateStart;
    bool mUseAlternateStart = false;
    CV::BinaryData mModificationState, mXMPPacket;
    CV::UInt32 mLastWrite = 0;
    CV::Result mCreateSourceResult = 0, mRefreshResult = 0, mDeleteResult = 0;
    std::vector<CV::UTF16String> mQuieted;
    std::function<void(const CV::FrameRate&, const CV::UTF16String&)> mOnCreateSource;
    std::function<CV::Result(CV::BinaryData&, bool&)> mOnOpenPreferences;

private:
    // Registered once for each object and const, so it stays the same from construction until the
    // destructor disposes of it.
    const CV::ImmutableString mStationID = Ulvo::StationRegistry::RegisterUniqueStation();
};

// The map is set in Create and only read afterwards. An exact match of the path is needed.
class TestMediaInfoProvider : public CV::IMediaInfoProvider { // media information by path; any other path is not found
    ULVO_OBJECT(TestMediaInfoProvider, CV::IMediaInfoProvider, TestMediaInfoProvider)
public:
    static constexpr CV::Guid kInterfaceID{"6F4D5B58-3C1B-4F4C-8B7B-0F2B8B1B7A04"};
    using Files = std::map<CV::UTF16String, TestMediaInfo::Ref>;
    static CV::InterfaceRef<TestMediaInfoProvider> Create(Files inFiles)
    {
        // Writes into the caller's own objects, so each entry must hold one. A path that is
        // already set is kept, which lets a test file information under another path than it
        // reports. An object entered twice without a path gets the one that sorts first.
        for (const auto& [path, info] : inFiles)
            if (info->mFilePath.empty()) info->mFilePath = path;
        const auto provider = CV::MakeObject<TestMediaInfoProvider>();
        provider->mFiles = std::move(inFiles);
        return provider;
    }
    CV::Result FindMediaInfo(CV::MediaDescription& ioDescription, CV::IMediaInfoRef& outMediaInfo) override
    {
        // Comes before the lookup and gets the description itself, so a hook that changes
        // mFilePath decides which file is found.
        if (mOnFind) mOnFind(ioDescription);
        const auto found = mFiles.find(ioDescription.mFilePath);
        // The output reference is left untouched on this way out; callers go by the result.
        if (found == mFiles.end()) return CV::kResult_MediaFileNotFound;
        outMediaInfo = found->second;
        return 0;
    }
    std::function<void(CV::MediaDescription&)> mOnFind; // first thing, on the thread that asks

private:
    Files mFiles;
};
