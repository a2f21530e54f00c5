#pragma once
#include <qelcore/Debug.h>
#include <string>
#include <utility>
#include <vector>

// Collects the assertions and contracts that are reported while it exists.
class TestReports {
public:
    TestReports()
        : mBefore(qelcore::debug::SetReportHandler([this](const qelcore::debug::Report& inReport) {
              mConditions.push_back(inReport.condition);
              mLastMessage = inReport.message;
          }))
    {}
    ~TestReports() { qelcore::debug::SetReportHandler(mBefore); }
    TestReports(const TestReports&) = delete;
    TestReports& operator=(const TestReports&) = delete;
    std::vector<std::string> Take() { return std::exchange(mConditions, {}); }   // their conditions since the last call
    const std::string& GetLastMessage() const { return mLastMessage; }

private:
    std::vector<std::string> mConditions;
    std::string mLastMessage;
    qelcore::debug::ReportHandler mBefore;
};
