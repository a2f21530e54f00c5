/*
 * Stands in for the host while a test loads a project: one class answers what the load asks, the
 * other stores what the load reports. TestLoadSupport overrides the load type, the project and the
 * source factory, and the rest stays as the interface has it. CorrectingLoadSupport adds a
 * TestLoadStatus and agrees to the correction, so a test passes it to a load and afterwards reads
 * the public fields of mStatus.
 */
#pragma once
#include <CV/Audio/ISourceFactory.h>
#include <CV/Clip/IMasterClip.h>
#include <CV/Component/IVideoFilter.h>
#include <CV/DVD/IDVDMenuInfo.h>
#include <CV/Project/IProject.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <CV/Project/ProjectLog.h>
#include <CV/Sequence/ITransition.h>
#include <Sonarium/AudioParam.h>
#include <Zephyrbase/AudioChannels.h>
#include <vector>

// Keeps all that a load reports.
class TestLoadStatus : public CV::IProjectLoadStatus {
    ULVO_OBJECT(TestLoadStatus, CV::IProjectLoadStatus)
public:
    void AddMissingItem(const CV::UlvoUnknownRef& inItem) override { mMissingItems.push_back(inItem); }
    // The text that comes with an entry is dropped; the entries stay in the order in which they
    // were reported.
    void AddLogEntry(const CV::UTF16String&, const CV::ProjectLoadLogEntry& inEntry) override
    {
        mLog.push_back(inEntry);
    }
    // Counted rather than flagged, so a test notices a second report.
    void SetPixelAspectRatiosCorrected() override { ++mCorrections; }

    std::vector<CV::UlvoUnknownRef> mMissingItems;
    std::vector<CV::ProjectLoadLogEntry> mLog;
    int mCorrections = 0;
};

// A host that has no effects installed, and by default nothing else either.
class TestLoadSupport : public CV::IProjectLoadSupport {
    ULVO_OBJECT(TestLoadSupport, CV::IProjectLoadSupport)
public:
    explicit TestLoadSupport(CV::ProjectLoadType inLoadType = CV::kProjectLoadType_Open,
                             const CV::IProjectRef& inProject = {})
        : mLoadType(inLoadType), mProject(inProject)
    {
    }
    CV::SInt32 GetLoadType() override { return mLoadType; }
    CV::IProjectRef GetProject() override { return mProject; }
    CV::ISourceFactoryRef GetSourceFactory() override { return mSourceFactory; }

    // Empty until a test assigns one, which it may do at any time before the load asks.
    CV::ISourceFactoryRef mSourceFactory;

private:
    CV::ProjectLoadType mLoadType;
    CV::IProjectRef mProject;
};

// A host that has old pixel aspect ratios corrected, and keeps what the load reports.
class CorrectingLoadSupport : public TestLoadSupport {
public:
    CV::IProjectLoadStatusRef GetLoadStatus() override { return mStatus; }
    bool CorrectsPixelAspectRatios() override { return true; }

    // Made with the object and never exchanged, so what a test reads after the load is what the
    // load wrote to.
    const CV::InterfaceRef<TestLoadStatus> mStatus = Ulvo::MakeObject<TestLoadStatus>();
};
