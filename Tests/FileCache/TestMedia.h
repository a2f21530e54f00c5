/*
 * Provides a media for the cache tests that keeps a path, a media info, an offline reason and a
 * preview mark, and answers everything else with constants. The tests set the fields directly,
 * while the caches work through the interfaces. Going offline takes two steps: an action is
 * created first, and the field changes when it is committed. In a document only the path is
 * stored, so the other fields have their defaults after loading.
 */
#pragma once
#include <CV/Core/IExecutor.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Media/IMedia.h>
#include <CV/Media/IMediaInfo.h>
#include <Core/Action.h>
#include <Core/Node.h>
#include <Core/ProjectPasses.h>
#include <Media/IMediaPrivate.h>
#include <UlvoFoundation/ClassFactory.h>

// A media with a path and nothing else, which documents can hold.
class TestMedia : public CV::IMedia,
                  public CV::IMediaPrivate,
                  public CV::ISerializeable,
                  public CV::Node,
                  public CV::ProjectPasses {
    // The class lists itself as an interface too, so a reference to a general media can be turned
    // back into a TestMediaRef to reach the fields.
    ULVO_OBJECT(TestMedia, CV::IMedia, CV::IMediaPrivate, CV::ISerializeable, CV::Node, CV::ProjectPasses, TestMedia)
public:
    static constexpr CV::Guid kInterfaceID{"0F0B2A5E-6C5A-4D7E-9A41-5D3C1B7E2F60"};
    // Test suites that load documents must register this class ID with the class factory first.
    static constexpr CV::StoredClass kStored{"TestMedia", CV::Guid("6E1D5B70-24E8-4F0C-8A5F-0B9E6B7C4D21"), 1};
    // The default path allows creation without arguments. Serialize then fills in the stored path.
    explicit TestMedia(const CV::UTF16String& inFilePath = {}) : Node("TestMedia"), mFilePath(inFilePath) {}

    CV::UTF16String GetFilePath() const override { return mFilePath; }
    CV::IMediaInfoRef GetMediaInfo() const override { return mMediaInfo; }
    // Derived from the reason, so the two can't disagree: anything but kMediaOffline_Never means
    // offline.
    bool IsOffline() const override { return mOfflineReason != CV::kMediaOffline_Never; }
    CV::UInt32 GetOfflineReason() const override { return mOfflineReason; }
    // Nothing changes yet. A caller that drops the action without committing it leaves the media
    // as it was.
    CV::IActionRef CreateSetOfflineAction(CV::UInt32 inReason) override
    {
        return CV::CreateAction(SetOffline{this, inReason});
    }
    void SetIsPreviewMedia(bool inIsPreviewMedia) override { mIsPreviewMedia = inIsPreviewMedia; }
    bool IsPreviewMedia() const override { return mIsPreviewMedia; }
    void CompleteLoad(const CV::IProjectLoadSupportRef&, CV::PostProcessContext&) override
    {
        // Keeps the mark as it stands at this moment. A mark that is set later changes
        // mIsPreviewMedia alone, which lets a test check the order of the two calls.
        mWasPreviewMediaAtLoad = mIsPreviewMedia;
    }
    const CV::StoredClass& GetStoredClass() const override { return kStored; }
    // Used for both directions. A new field that should survive saving has to be added here.
    void Serialize(CV::StoredPart& ioPart) override { ioPart.Value("FilePath", mFilePath); }

    CV::UTF16String mFilePath;
    // Null until a test assigns one. A query of the video preview cache that doesn't include
    // everything then leaves the media out.
    CV::IMediaInfoRef mMediaInfo;
    CV::UInt32 mOfflineReason = CV::kMediaOffline_Never;
    bool mIsPreviewMedia = false, mWasPreviewMediaAtLoad = false;

    // From here on the answers are fixed and only satisfy the interfaces. They don't follow the
    // fields above.
    CV::UTF16String GetFileKey() const override { return {}; }
    CV::UTF16String GetTitle() const override { return {}; }
    CV::Guid GetImplementationID() const override { return {}; }
    CV::UInt32 GetStreamNumber() const override { return 0; }
    CV::SInt32 GetSingleAudioChannel() const override { return -1; }
    // No streams in any of the three answers: has none, counts 0, returns null.
    bool HasStream(const CV::Guid&) const override { return false; }
    CV::UInt32 GetStreamCount(const CV::Guid&) const override { return 0; }
    CV::IMediaStreamRef GetStream(const CV::Guid&) const override { return {}; }
    void RemoveStreams(bool, bool) override {}
    CV::TickTime GetDuration() const override { return {}; }
    CV::TickTime GetVidDurationAtArbFrameRate(const CV::FrameRate&) const override { return {}; }
    // Null, unlike the action for going offline, so a test can't commit this one.
    CV::IActionRef CreateSetDurationAction(const CV::TickTime&) override { return {}; }
    bool IsInfinite() const override { return false; }
    CV::TickTime GetStart() const override { return {}; }
    CV::TickTime GetAlternateStart() const override { return {}; }
    CV::IActionRef CreateSetMediaStartAction(const CV::TickTime&) override { return {}; }
    CV::UTF16String GetTapeName() const override { return {}; }
    CV::UTF16String GetAlternateTapeName() const override { return {}; }
    CV::UTF16String GetLogComment() const override { return {}; }
    CV::SInt32 GetCaptureStatus() const override { return 0; }
    void SetCaptureStatus(CV::SInt32) override {}
    CV::MediaInfoStatus GetMediaInfoStatus(bool) override { return CV::kMediaInfo_Online; }
    void RequestMediaInfoRelink(bool) override {}
    CV::IActionRef CreateSetMediaInfoAction(const CV::IMediaInfoRef&, const CV::FrameRate&) override { return {}; }
    // The path stays as it is, which agrees with HasBeenReplaced below.
    void ReplaceMedia(const CV::UTF16String&, const CV::UTF16String&, const CV::BinaryData&, bool, bool, bool,
                      const CV::BinaryData&) override
    {
    }
    bool HasBeenReplaced() const override { return false; }
    CV::ReplacedMediaInfo GetReplacedMediaInfo() const override { return {}; }
    bool IsFileMedia() const override { return true; }
    bool IsFileBased() const override { return true; }
    bool IsFileAvailable() const override { return true; }
    // True even if the path is empty or the file has been deleted. Tests that care about the file
    // must look at the disk.
    bool IsMediaFileOnDisk() const override { return true; }
    bool IsVideoFileMedia() const override { return true; }
    bool IsStandardRateVideoFile() const override { return true; }
    bool IsProxy() const override { return false; }
    void SetIsProxy(bool) override {}
    void RegisterFilePath(const CV::UTF16String&) override {}
    CV::BinaryData GetModificationState() override { return {}; }
    void FinishAudioConform() override {}
    CV::BinaryData GetMediaOpaqueData() const override { return {}; }
    CV::IActionRef CreateSetMediaOpaqueDataAction(const CV::BinaryData&) override { return {}; }
    // A failure, as there are no preferences to open.
    CV::Result OpenPreferences(const CV::IMediaInfoProviderRef&) override { return -1; }
    void GetProperties(CV::UTF16String&) override {}
    bool ForwardMetaDataQuery() const override { return false; }
    bool ForwardMediaInfoQueryA() const override { return false; }
    bool ForwardMediaInfoQueryB() const override { return false; }
    bool ForwardMediaInfoQueryC() const override { return false; }
    // Null, so code under test that needs a copy of its media can't use this class.
    CV::IMediaRef Clone() const override { return {}; }
    void StartAudioConform() override {}
    void OnRemoveFromProject() override {}
    void RelinkMediaInfoIfNeeded() override {}

private:
    struct SetOffline {
        // A counted reference, which keeps the media alive for as long as the action exists.
        CV::InterfaceRef<TestMedia> mMedia;
        CV::UInt32 mReason;
        // Const although it changes the media, because the write goes through the reference. The
        // transaction isn't used.
        void Commit(const CV::ITransactionRef&) const { mMedia->mOfflineReason = mReason; }
    };
};
using TestMediaRef = CV::InterfaceRef<TestMedia>;
