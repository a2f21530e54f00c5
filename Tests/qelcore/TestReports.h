/*
 * Installs a report handler for its lifetime and then puts the previous one back, so nested scopes
 * must end in reverse order. The handler points to the object, which therefore cannot be copied.
 */
#pragma once
#include <qelcore/Debug.h>

#include <string>
#include <utility>
#include <vector>

// Collects the reports of its scope: the conditions, each with its message.
class TestReports {
public:
    TestReports()
        : mPrevious(qelcore::debug::SetReportHandler([this](const qelcore::debug::Report& inReport) {
              mTexts.push_back((inReport.isContract ? "contract " : "assertion ") + inReport.condition + ": " +
                               inReport.message);
          }))
    {
    }
    TestReports(const TestReports&) = delete;
    ~TestReports() { qelcore::debug::SetReportHandler(mPrevious); }

    // Empties the list, so the next check sees new reports only.
    std::vector<std::string> Take() { return std::exchange(mTexts, {}); }

private:
    std::vector<std::string> mTexts;
    qelcore::debug::ReportHandler mPrevious;
};
