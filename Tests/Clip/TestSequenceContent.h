/*
 * Gives tests a sequence and the content through which clips play it. The sequence keeps nothing
 * but its name, which changes directly or through an action, and answers with fixed PAL and 48 kHz
 * rates. The content holds a reference to a sequence and hands it to whoever asks, until the
 * reference is replaced or cleared.
 */
#pragma once
#include "TestContent.h"
#include <Core/Action.h>
#include <Project/TestSequence.h>
#include <utility>

class TestNamedSequence : public TestSequence {
public:
    CV::UTF16String GetName() const override { return mName; }
    void SetName(const CV::UTF16String& inName) { mName = inName; }
    CV::IActionRef CreateSetNameAction(const CV::UTF16String& inName) override
    {
        return CV::CreateAction(
            CV::SetValueAction<&TestNamedSequence::GetName, &TestNamedSequence::SetName>(this, inName));
    }
    CV::FrameRate GetVideoFrameRate() const override { return qelmediatypes::kFrameRate_VideoPAL; }
    CV::FrameRate GetAudioFrameRate() const override { return qelmediatypes::kFrameRate_Audio48000; }
    // Makes a sequence with an empty name, as mName is not carried over.
    CV::ISequenceRef Clone() const override { return CV::MakeObject<TestNamedSequence>(); }

private:
    CV::UTF16String mName;
};

// A sequence as clips play it. Each use has a content of its own.
class TestSequenceContent : public TestContent, public CV::ISequenceContent {
    ULVO_DERIVED_OBJECT(TestSequenceContent, TestContent, CV::ISequenceContent)
public:
    TestSequenceContent(CV::ISequenceRef inSequence, const CV::Guid& inMediaType)
        : mSequence(std::move(inSequence)), mMediaType(inMediaType)
    {
        mContentType = CV::kContentType_Sequence;
        mDuration = CV::TickTime(10.0);
    }
    CV::Guid GetMediaType() const override { return mMediaType; }
    // The copy is a new content that refers to the same sequence, not to a clone of it; the flag
    // makes no difference.
    CV::IContentRef Clone(bool) const override { return CV::MakeObject<TestSequenceContent>(mSequence, mMediaType); }
    CV::ISequenceRef GetSequence() const override { return mSequence; }
    bool IsMulticam() const override { return false; }
    CV::IActionRef CreateSetIsMulticamAction(bool) override { return {}; }
    CV::SInt32 GetSelectedTrackIndex() const override { return 0; }
    CV::IActionRef CreateSelectTrackIndexAction(CV::SInt32) override { return {}; }
    void SetTarget(const CV::UlvoUnknownRef& inNewTarget) override { mSequence = CV::ISequenceRef(inNewTarget); }
    // GetSequence gives an empty reference after this, until SetTarget sets another.
    void ReleaseReferences() override { mSequence.Clear(); }

private:
    CV::ISequenceRef mSequence;
    const CV::Guid mMediaType;
};
