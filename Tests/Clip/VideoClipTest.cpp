/*
 * Checks when a video clip keeps or drops the cutlist it has built, and how its numeric scaling
 * policy agrees with the older yes-or-no setting. Edits run through a root that has the clip as
 * its child, so that they can be undone.
 */
#include "TestContent.h"
#include <Clip/VideoClip.h>
#include <Core/TestRoot.h>
#include <Zephyrbase/Cutlist.h>
#include <Zephyrbase/TestEmptyCutlists.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

using namespace CV;

namespace {

TEST(VideoClipTest, BuildsItsCutlistOnceForEachChange)
{
    const auto factory = MakeObject<TestEmptyCutlists>();
    ZB::SetCutlistFactory(factory);
    const auto root = MakeObject<TestRoot>();
    const VideoClipRef clip =
        VideoClip::Create(TestContent::Create(TickTime(10.0)), qelmediatypes::kFrameRate_VideoPAL);
    root->AddChild(clip);
    ZB::IRenderableCutlistRef cutlist, other;
    clip->GetRenderableCutlist(cutlist, false);
    EXPECT_FALSE(cutlist);
    clip->GetRenderableCutlist(cutlist, true);
    // The poster frame leaves the cutlist valid, so the next request gets the same one.
    root->Execute(clip->CreateSetPosterFrameAction(TickTime(1.0)));
    clip->GetRenderableCutlistWithPreviewFiles(other, false);
    EXPECT_TRUE(cutlist && other == cutlist);
    root->Execute(clip->CreateSetFrameBlendAction(true));
    clip->GetRenderableCutlist(other, false);
    EXPECT_FALSE(other);
    clip->GetRenderableCutlist(other, true);
    root->Undo();
    clip->GetRenderableCutlist(other, false);
    EXPECT_FALSE(other);
    // The two builds are the first request with true and the one after the frame blend edit. Undo
    // drops the second cutlist, and a request with false builds none.
    EXPECT_EQ(factory->mCount, 2);
    factory->mSource.Clear();
    ZB::SetCutlistFactory({});
}

TEST(VideoClipTest, KnowsThePolicyAsOlderHostsDo)
{
    const VideoClipRef clip =
        VideoClip::Create(TestContent::Create(TickTime(10.0)), qelmediatypes::kFrameRate_VideoPAL);
    const auto root = MakeObject<TestRoot>();
    root->AddChild(clip);
    // Policy 2 is neither yes nor no: it reads as true with one report, and undo must bring back
    // 2, not 1.
    clip->SetScaleToFramePolicyInternal(2);
    {
        TestReports reports;
        EXPECT_TRUE(clip->GetScaleToFrameSize());
        EXPECT_EQ(reports.Take().size(), 1u);
    }
    for (const bool scale : {true, false}) {
        root->Execute(clip->CreateSetScaleToFrameSizeAction(scale));
        EXPECT_EQ(clip->GetScaleToFramePolicy(), SInt32(scale));
        root->Undo();
        EXPECT_EQ(clip->GetScaleToFramePolicy(), 2);
    }
}

}
