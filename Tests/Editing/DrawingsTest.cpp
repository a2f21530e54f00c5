/*
 * Carries out an edit on the first row of each drawing in a header and compares the track that
 * comes out with the row below it. Build turns a row into the layout of a Timeline, and Draw turns
 * track V0 back into a row, so both have to keep the same columns: second n stands at column 2n,
 * and what fills it at 2n + 1. Drawings and edits are matched by their order alone.
 */
#include "TestEditing.h"
#include <filesystem>
#include <fstream>

// The drawings of ISequenceEditor.h show what the edits do. A frame of them is a second here, and clip A plays its media
// from 10 s on, B from 20 s and C from 30 s.
namespace TestEditing {
namespace {

Timeline Build(const std::string& inRow)
{
    std::string layout;
    // Two neighbouring bars enclose a clip or a gap: bars at columns 4 and 12 with a B between
    // them give 2-6(20-24).
    for (std::size_t start = 0, end; (end = inRow.find('|', start + 1)) != std::string::npos; start = end) {
        const char first = inRow[inRow.find_first_not_of(" x", start + 1)];
        if (first == '|') continue; // a gap
        const std::size_t inPoint = first >= 'A' ? 10 * (first - 'A' + 1) : first - '0';
        layout += std::to_string(start / 2) + "-" + std::to_string(end / 2) + "(" + std::to_string(inPoint) + "-" +
                  std::to_string(inPoint + (end - start) / 2) + ") ";
    }
    // Marks at columns 7 and 9 give T3-5, as 7 / 2 = 3 and 9 / 2 + 1 = 5. All marks of a row count
    // as one transition.
    if (const std::size_t transition = inRow.find('x'); transition != std::string::npos)
        layout += "T" + std::to_string(transition / 2) + "-" + std::to_string(inRow.rfind('x') / 2 + 1);
    return Timeline(layout);
}

std::string Draw(const IClipTrackRef& inTrack)
{
    std::string row(64, ' ');
    for (const ITrackItemRef& item : inTrack->GetItems(kTrackItemType_Clip)) {
        const int start = item->GetStart().ToSeconds(), end = item->GetEnd().ToSeconds();
        const int inPoint = IClipTrackItemRef(item)->GetChildClip()->GetClip()->GetInPoint().ToSeconds();
        row.at(2 * start) = row.at(2 * end) = '|';
        // Column start + end is midway between the two bars. The division drops what a trim has
        // added, so in points 10 and 12 both give A.
        if (inPoint >= 10) row[start + end] = 'A' + inPoint / 10 - 1;
        else
            for (int frame = start; frame < end; ++frame) row[2 * frame + 1] = '0' + inPoint + frame - start;
    }
    for (const ITrackItemRef& item : inTrack->GetItems(kTrackItemType_Transition))
        for (int frame = item->GetStart().ToSeconds(); frame < item->GetEnd().ToSeconds(); ++frame)
            row.at(2 * frame + 1) = 'x';
    // On an empty track rfind answers npos, and npos + 1 is 0, so the row is empty.
    return row.substr(0, row.rfind('|') + 1);
}

TEST(Drawings, ShowWhatTheEditsDo)
{
    // In the order of the header.
    const std::function<IActionRef(const Timeline&)> edits[] = {
#define EDIT(...) [](const Timeline& t) { return __VA_ARGS__; }
        EDIT(t.Razor(2)),
        EDIT(t->CreateInsertAction(TickTime(2.0), TickTime(4.0))),
        EDIT(t.Extract(2, 6)),
        EDIT(t.Lift(2, 6)),
        EDIT(t.Overwrite(t.NewTrimmedClip(4, 30), 2)),
        EDIT(t.Insert(t.NewTrimmedClip(4, 30), 2)),
        EDIT(t.Remove(t.Take({4}))),
        EDIT(t.RippleDelete(t.Take({4}))),
        EDIT(t.Move(t.Take({4}), 2)),
        EDIT(t.MoveWith(t.Take({4}), -4, {.mInsert = true, .mRippleDelete = true})),
        EDIT(t.Trim(t.Take({0}), kTail, -2)),
        EDIT(t.RippleTrim(0, kTail, -2)),
        EDIT(t.RippleTrim(4, kHead, 2)),
        EDIT(t.Slip({4}, 2)),
        EDIT(t.Slide({4}, 2)),
        EDIT(t.Roll({0}, kTail, -2)),
        EDIT(t->CreateClipTrackShiftAction(kMediaType_Video, 0, TickTime(8.0), TickTime(12.0), TickTime(2.0))),
        EDIT(t->CreateSlipAndTrimTailAction(IClipTrackItemRef(t.GetClip("V0", 4)), TickTime(1.0), TickTime(-2.0))),
        EDIT(t.AddTransition(4, 2, 0.5f)),
        EDIT(t->CreateTrimTransitionAction(ITransitionTrackItemRef(t.GetTransition("V0", 6)), kHead, TickTime(-1.0))),
        EDIT(t->CreateSlideTransitionAction(ITransitionTrackItemRef(t.GetTransition("V0", 6)), TickTime(1.0))),
#undef EDIT
    };
    std::ifstream header(std::filesystem::path(CORVEL_TEST_SOURCES) / "API/Inc/CV/Sequence/ISequenceEditor.h");
    std::string before;
    std::size_t count = 0;
    for (std::string line; std::getline(header, line);) {
        const std::size_t start = line.find("///     |"), end = line.rfind('|');
        const std::string row = start == std::string::npos ? "" : line.substr(start + 8, end - start - 7);
        // A line without a drawing ends the block. Until then before stays the first row, so a
        // third row is held against another edit of that same first row.
        if (row.empty() || before.empty()) {
            before = row;
            continue;
        }
        SCOPED_TRACE(before + '\n' + line.substr(start + 8));
        ASSERT_LT(count, std::size(edits));
        Timeline timeline = Build(before);
        timeline.Execute(edits[count++](timeline));
        EXPECT_EQ(Draw(timeline.GetTrack("V0")), row);
    }
    // This fails too if the header could not be read, for then no edit has been counted.
    EXPECT_EQ(count, std::size(edits));
}

}
}
