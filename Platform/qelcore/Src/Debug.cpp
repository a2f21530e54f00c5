/*
 * Passes failed assertions, violated contracts and trace text to the host's handlers, or to
 * standard error where none is set, and keeps named switches as text. Reports, trace levels, trace
 * output and switches each have their own mutex. A trace line passes a quick look at one atomic
 * number, then the level of its category under a shared lock, and only then reaches the output.
 */
#include <qelcore/Debug.h>

#include <qelcore/String.h>
#include <qelcore/Threads.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <limits>
#include <map>
#include <mutex>
#include <shared_mutex>

namespace qelcore::debug {

namespace {

// The state below is made on first use and never destroyed: static objects report and trace while the process starts
// and ends.

struct Reports {
    std::recursive_mutex mutex; // a handler may fail an assertion itself
    ReportHandler handler;
};

Reports& GetReports()
{
    static Reports& sReports = *new Reports;
    return sReports;
}

// Written by length, because a string_view need not end in a zero.
void WriteToStandardError(std::string_view inText) { std::fwrite(inText.data(), 1, inText.size(), stderr); }

void WriteReport(const Report& inReport)
{
    std::string line = inReport.isContract ? "Contract violated: " : "Assertion failed: ";
    line += inReport.condition;
    if (!inReport.message.empty()) line += ": " + inReport.message;
    line += " (" + std::string(inReport.where.file_name()) + ":" + std::to_string(inReport.where.line()) + ", " +
            inReport.where.function_name() + ")\n";
    WriteToStandardError(line);
}

// Hands the report to the host's handler; false when there is none.
bool Handle(const Report& inReport)
{
    Reports& reports = GetReports();
    // Held while the handler runs, so reports from several threads come one at a time, and
    // SetReportHandler on another thread waits until the old handler is done.
    const std::lock_guard lock(reports.mutex);
    if (!reports.handler) return false;
    const ReportHandler handler = reports.handler; // it may set another one
    handler(inReport);
    return true;
}

// The highest level that any category traces at. Until the levels have been read, every question gets through.
std::atomic<int> sHighestLevel{std::numeric_limits<int>::max()};

class TraceLevels {
public:
    TraceLevels()
    {
        // Entries are applied from left to right, and "*" clears those before it: "*=1,audio=3"
        // gives audio 3 and all others 1, but "audio=3,*=1" gives 1 to all.
        const char* const variable = std::getenv("QELCORE_TRACE");
        std::string_view rest = variable ? variable : "";
        while (!rest.empty()) {
            const std::string_view entry = rest.substr(0, rest.find(','));
            const std::size_t equals = entry.find('=');
            // An entry without '=' is passed over.
            if (equals != std::string_view::npos)
                Change(entry.substr(0, equals), utility::StringToNumber<std::int32_t>(entry.substr(equals + 1)));
            rest.remove_prefix(std::min(rest.size(), entry.size() + 1));
        }
        // Replaces the starting value that lets every question through. No lock is needed yet:
        // other threads wait in GetTraceLevels until the object is made.
        UpdateHighest();
    }

    bool IsEnabled(std::string_view inCategory, int inLevel) const
    {
        const std::shared_lock lock(mMutex);
        const auto found = mLevels.find(inCategory);
        const int level = found != mLevels.end() ? found->second : mLevelOfOthers;
        // A level of 0 or less turns the category off, even for an inLevel of 0.
        return level > 0 && inLevel <= level;
    }

    void Set(std::string_view inCategory, int inLevel)
    {
        const std::unique_lock lock(mMutex);
        Change(inCategory, inLevel);
        // Done under the same lock as the change, so that the number and the map agree once the
        // lock is free.
        UpdateHighest();
    }

private:
    // Except in the constructor, the caller holds the lock and calls UpdateHighest afterwards.
    void Change(std::string_view inCategory, int inLevel)
    {
        if (inCategory == "*") {
            mLevels.clear();
            mLevelOfOthers = inLevel;
        } else {
            mLevels.insert_or_assign(std::string(inCategory), inLevel);
        }
    }

    void UpdateHighest()
    {
        // An upper bound for all categories: with others at 1 and audio at 3 it is 3, so a
        // question at level 2 still needs the lookup.
        int highest = mLevelOfOthers;
        for (const auto& [category, level] : mLevels) highest = std::max(highest, level);
        sHighestLevel = highest;
    }

    mutable std::shared_mutex mMutex;
    std::map<std::string, int, std::less<>> mLevels;
    int mLevelOfOthers = 0;
};

TraceLevels& GetTraceLevels()
{
    static TraceLevels& sLevels = *new TraceLevels;
    return sLevels;
}

struct TraceOutput {
    std::mutex mutex;
    std::function<void(std::string_view)> handler;
};

TraceOutput& GetTraceOutput()
{
    static TraceOutput& sOutput = *new TraceOutput;
    return sOutput;
}

struct Switches {
    std::shared_mutex mutex;
    std::map<std::string, std::string, std::less<>> texts;
};

Switches& GetSwitches()
{
    static Switches& sSwitches = *new Switches;
    return sSwitches;
}

}

ReportHandler SetReportHandler(ReportHandler inHandler)
{
    Reports& reports = GetReports();
    const std::lock_guard lock(reports.mutex);
    // After the swap the parameter holds the former handler, which goes back to the caller.
    std::swap(reports.handler, inHandler);
    return inHandler;
}

void BreakAfterAssertDialog(std::atomic<bool>& ioReported, std::string inCondition, std::string inMessage,
                            const std::source_location& inWhere)
{
    const Report report{false, std::move(inCondition), std::move(inMessage), inWhere};
    // A handler gets every failure. Without one, only the first for this flag is written: exchange
    // answers false just once, even if several threads fail together. The flag stays untouched
    // while a handler takes the reports.
    if (!Handle(report) && !ioReported.exchange(true)) WriteReport(report);
}

void BreakAfterContractDialog(std::string inCondition, std::string inMessage, const std::source_location& inWhere)
{
    const Report report{true, std::move(inCondition), std::move(inMessage), inWhere};
    // There is no flag here, so each violation is written.
    if (!Handle(report)) WriteReport(report);
}

bool TraceEnabled(std::string_view inCategory, int inLevel)
{
    // Relaxed order is enough, since the number only filters and IsEnabled decides under its lock.
    // The first call gets through and thereby has the levels read.
    const int highest = sHighestLevel.load(std::memory_order_relaxed);
    return highest > 0 && inLevel <= highest && GetTraceLevels().IsEnabled(inCategory, inLevel);
}

void Trace(std::string_view inText)
{
    TraceOutput& output = GetTraceOutput();
    // Held during the handler, so texts don't mix. The handler must not trace or set a handler
    // itself, as this mutex is not recursive.
    const std::lock_guard lock(output.mutex);
    if (output.handler) output.handler(inText);
    else WriteToStandardError(inText);
}

void TraceLine(std::string_view inCategory, int inLevel, std::string_view inText)
{
    if (!TraceEnabled(inCategory, inLevel)) return;
    // Thread, category and level come first, as in "<7> <audio> <2> text".
    std::string line = "<" + std::to_string(threads::GetCurrentThreadID()) + "> <";
    line.append(inCategory).append("> <").append(std::to_string(inLevel)).append("> ").append(inText).append("\r\n");
    Trace(line);
}

void SetTraceLevel(std::string_view inCategory, int inLevel) { GetTraceLevels().Set(inCategory, inLevel); }

void SetTraceHandler(std::function<void(std::string_view)> inHandler)
{
    TraceOutput& output = GetTraceOutput();
    const std::lock_guard lock(output.mutex);
    output.handler = std::move(inHandler);
}

bool DebugDatabase::GetBool(std::string_view inName, bool inDefault)
{
    Switches& switches = GetSwitches();
    const std::shared_lock lock(switches.mutex);
    const auto found = switches.texts.find(inName);
    // Only the exact text "true" counts as true. inDefault is for a missing name, not for other
    // texts such as "1".
    return found == switches.texts.end() ? inDefault : found->second == "true";
}

void DebugDatabase::Set(std::string_view inName, std::string_view inText)
{
    Switches& switches = GetSwitches();
    const std::unique_lock lock(switches.mutex);
    switches.texts.insert_or_assign(std::string(inName), inText);
}

}
