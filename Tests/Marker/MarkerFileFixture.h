#pragma once
#include "TestMarkers.h"
#include <Clip/TestMasterClips.h>
#include <Marker/MarkerExecutorManager.h>
#include <Marker/MarkerOwner.h>
#include <Media/TestExecutor.h>
#include <Project/TestProject.h>
#include <functional>
#include <gmock/gmock.h>
#include <optional>

namespace CV {

// A film with two markers in its file. The test says when the worker runs and when the main thread is pumped.
class MarkerFileTest : public MasterClipTest {
protected:
    ~MarkerFileTest() override
    {
        mManager.reset();
        Pump();
        EXPECT_THAT(mReports.Take(), testing::IsEmpty());
    }
    static void Pump()
    {
        while (qelcore::threads::PumpMainThread() != 0) continue;
    }
    void Settle()
    {
        do Pump();
        while (mWorker->Run() != 0);
    }
    IMarkerRef Add(const IMarkersRef& inMarkers, const std::string& inName, double inStart)
    {
        const IMarkerRef marker = MakeMarker(inName, inStart);
        mProject.Execute(inMarkers->CreateAddMarkerAction(marker));
        return marker;
    }
    void Remove(const IMarkersRef& inMarkers, const UTF16String& inName)
    {
        mProject.Execute(inMarkers->CreateRemoveMarkerAction(inMarkers->GetMarker(inName)));
    }
    void Remove(const UTF16String& inName) { Remove(mVideo, inName); }
    void ExpectEverywhere(const std::string& inMarkers)
    {
        Settle();
        EXPECT_EQ(Describe(mFile->GetRecords()), inMarkers);
        EXPECT_EQ(Describe(mVideo), inMarkers);
        EXPECT_EQ(Describe(mAudio), inMarkers);
    }

    void Relink(const TestMarkerFile::Ref& inFile, bool inAlignByTimecode = false)
    {
        Relink(MasterClipRef(mFilm), inFile, inAlignByTimecode);
    }
    void Relink(const MasterClipRef& inFilm, const TestMarkerFile::Ref& inFile, bool inAlignByTimecode = false)
    {
        inFilm->UpdateClipsFromMedia(Open(inFile), qelmediatypes::kTimeDisplay_25Timecode, kRate,
                                     qelmediatypes::kFrameRate_Audio48000, inAlignByTimecode);
        Settle();
    }

    /// The picture's markers in a copy that is loaded and finds the file again.
    IMarkersRef Reopen(const IMasterClipRef& inLoaded) { return Reopen(inLoaded, mFile); }
    IMarkersRef Reopen(const IMasterClipRef& inLoaded, const TestMarkerFile::Ref& inFile)
    {
        const IMarkersRef markers = BringOnline(inLoaded, inFile);
        Settle();
        return markers;
    }
    /// Its markers have asked for the film then.
    IMarkersRef BringOnline(const IMasterClipRef& inLoaded, const TestMarkerFile::Ref& inFile)
    {
        SetMediaInfoProvider(TestMediaInfoProvider::Create({{inFile->mFilePath, TestMediaInfo::Ref(inFile)}}));
        mProject.mRoot->AddChild(inLoaded);
        Complete(inLoaded);
        const IClipRef clip = inLoaded->GetClip(kMediaType_Video, 0);
        const IMediaRef media = IMediaContentRef(clip->GetContent())->GetMedia();
        EXPECT_TRUE(qelcore::threads::PumpMainThreadUntil(
            [&] { return media->GetMediaInfoStatus(true) == kMediaInfo_Online; }));
        return GetMarkers(clip);
    }

    /// As if the program had been started again: only documents and files tell what was before.
    void StartNewSession()
    {
        NodeList nodes;
        mProject.mRoot->GetChildren(/*inDocumentOnly=*/false, nodes);
        for (const auto& node : nodes)
            if (const IMasterClipRef film(node); film)
                for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio})
                    if (const IClipRef clip = film->GetClip(mediaType, 0)) MarkerOwnerRef(clip)->SetMarkerContent({});
        mManager.emplace(mWorker);
    }

    /// Starts a session for each road, with these records in the film, opens the document and edits the sound's markers and
    /// then the picture's.
    void EditAfterOpening(const std::string& inText, const TestMarkerFile::Records& inRecords,
                          const std::function<void()>& inCheck)
    {
        for (const auto& film : {LoadFast<IMasterClip>(inText), LoadGenerally<IMasterClip>(inText)}) {
            StartNewSession();
            mFile->SetRecords(inRecords);
            Reopen(film);
            for (const Guid& mediaType : {kMediaType_Audio, kMediaType_Video}) {
                Add(GetMarkers(film->GetClip(mediaType, 0)), "w", 2);
                Settle();
            }
            inCheck();
        }
    }

    /// Starts a session for each road, opens the document while its film is linked to the copy, and links the film. That has
    /// the records as no session has seen them.
    void OpenWithCopy(const std::string& inText, const TestMarkerFile::Ref& inCopy,
                      const TestMarkerFile::Records& inRecords, const std::function<void(const IMarkersRef&)>& inCheck)
    {
        for (const auto& film : {LoadFast<IMasterClip>(inText), LoadGenerally<IMasterClip>(inText)}) {
            StartNewSession();
            mFile->SetRecords(inRecords);
            const IMarkersRef markers = Reopen(film, inCopy);
            Relink(MasterClipRef(film), mFile);
            inCheck(markers);
        }
    }

    TestReports mReports;
    const std::shared_ptr<TestExecutor> mWorker = std::make_shared<TestExecutor>();
    std::optional<MarkerExecutorManager> mManager{mWorker};
    const TestMarkerFile::Ref mFile = MakeObject<TestMarkerFile>(
        u"/films/beach.mov", TestMarkerFile::Records{MakeRecord("b", 20), MakeRecord("a", 10)});
    const MasterClipRef mFilm = Import(mFile);
    const IMarkersRef mVideo = GetMarkers(mFilm->GetClip(kMediaType_Video, 0));
    const IMarkersRef mAudio = GetMarkers(mFilm->GetClip(kMediaType_Audio, 0));
};

}
