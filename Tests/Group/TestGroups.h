#pragma once
#include <Core/TestRoot.h>
#include <Plinth/ApplicationInfo.h>
#include <Sequence/Edit.h>
#include <Sequence/TestLayouts.h>
#include <gmock/gmock.h>

/// A test of groups or of small edits, on a timeline that it lays out itself.
class GroupTestBase : public SequenceTestBase {
protected:
    using Work = std::function<void(const CV::ITransactionRef&)>;

    /// The host is of another kind until the end of the scope.
    struct Application {
        explicit Application(Plinth::ApplicationType inType) { Plinth::SetApplicationInfo({.type = inType}); }
        ~Application() { Plinth::SetApplicationInfo({}); }
    };

    static CV::IActionRef ActionOf(const Work& inWork)
    {
        struct Record {
            Work Commit;
        };
        return CV::CreateAction(Record{inWork});
    }
    static CV::ClipTrackRef TrackOf(const CV::TestTimeline& inTimeline, std::string_view inTrack = "V0")
    {
        return CV::ClipTrackRef(inTimeline.GetTrack(inTrack));
    }
    static CV::ClipTrackItemRef ClipAt(const CV::TestTimeline& inTimeline, double inTime,
                                       std::string_view inTrack = "V0")
    {
        return CV::ClipTrackItemRef(inTimeline.GetClip(inTrack, inTime));
    }
    static CV::TrackItemSelectionRef Selected(const CV::TestTimeline& inTimeline, std::string_view inItems)
    {
        return CV::TrackItemSelectionRef(Pick(inTimeline, inItems));
    }
    /// A link, a persistent group or a plain one of these items, in no container.
    template <class Kind>
    static CV::InterfaceRef<Kind> GroupOf(const CV::TestTimeline& inTimeline, std::string_view inItems)
    {
        const CV::InterfaceRef<Kind> group = Kind::Create();
        group->CopyInit(*Selected(inTimeline, inItems).Get());
        return group;
    }
    template <class T>
    static void ExpectItems(const CV::InterfaceRef<T>& inGroup, std::string_view inItems,
                            CV::TestTimeline::Caller inCaller = CV::TestTimeline::Caller::current())
    {
        const testing::ScopedTrace trace(inCaller.file_name(), static_cast<int>(inCaller.line()), "");
        EXPECT_NO_THROW(CV::TimelineLayout::CheckItems(CV::ITrackItemGroupRef(inGroup), inItems));
    }
    /// The conditions and messages of all that was reported since the last call.
    std::string TakeReports()
    {
        std::string text;
        for (const std::string& report : mReports.Take()) text += report + "\n";
        return text;
    }
};
