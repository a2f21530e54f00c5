/*
 * Holds the name, version name and type of the running application for the whole process. Setting
 * checks both names and stores everything under a mutex; the name getters return copies made under
 * the same mutex, while the type is atomic and read without waiting.
 */
#include <Plinth/ApplicationInfo.h>
#include <algorithm>
#include <atomic>
#include <mutex>
#include <qelcore/Debug.h>
#include <qelcore/String.h>

namespace Plinth {

namespace {

struct Current {
    std::mutex mutex;
    ApplicationInfo info;
    std::atomic<ApplicationType> type{kApplicationType_Default}; // render threads ask for it
};

Current& GetCurrent()
{
    // Never deleted, so threads and static destructors still running at exit can use it.
    static Current* const sCurrent = new Current;
    return *sCurrent;
}

// Names become parts of folder names and settings keys.
bool IsUsableInPaths(const std::string& inName)
{
    // Tested as UTF-16 because the bytes 0x80 to 0x9F also occur inside ordinary UTF-8 letters,
    // while here they are control characters only.
    const qelcore::UTF16String name = qelcore::utility::UTF8to16(inName);
    return !name.empty() && std::none_of(name.begin(), name.end(), [](char16_t c) {
        return c == u'/' || c == u'\\' || c < 0x20 || (c >= 0x7F && c < 0xA0);
    });
}

}

ApplicationType GetApplicationType() { return GetCurrent().type; }

std::string GetApplicationName()
{
    Current& current = GetCurrent();
    const std::lock_guard lock(current.mutex);
    return current.info.name;
}

std::string GetVelquorVersionName()
{
    Current& current = GetCurrent();
    const std::lock_guard lock(current.mutex);
    return current.info.versionName;
}

void SetApplicationInfo(ApplicationInfo inInfo)
{
    QELCORE_REQUIRE(IsUsableInPaths(inInfo.name));
    QELCORE_REQUIRE(IsUsableInPaths(inInfo.versionName));
    Current& current = GetCurrent();
    const std::lock_guard lock(current.mutex);
    current.type = inInfo.type;
    current.info = std::move(inInfo);
}

}
