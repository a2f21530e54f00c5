/*
 * Collects test factories by name and creates the tests from them on request. The registry is
 * built on first use, so static objects can register in whatever order they are initialised.
 */
#include <UlvoUnitTesting/TestRegistry.h>
#include <algorithm>
#include <mutex>
#include <utility>

namespace Ulvo {

namespace {

struct Registry {
    std::mutex mutex;
    std::vector<std::pair<qelcore::UTF16String, TestFactory>> factories;
};

Registry& GetRegistry()
{
    static Registry* const sRegistry = new Registry;
    return *sRegistry;
}

}

void TestRegistry::RegisterTest(const qelcore::UTF16String& inName, TestFactory inFactory)
{
    Registry& registry = GetRegistry();
    const std::lock_guard lock(registry.mutex);
    const auto known = std::find_if(registry.factories.begin(), registry.factories.end(),
                                    [&](const auto& inEntry) { return inEntry.first == inName; });
    // A known name keeps its place in the order and gets the new factory.
    if (known == registry.factories.end()) registry.factories.emplace_back(inName, inFactory);
    else known->second = inFactory;
}

std::vector<TestPtr> TestRegistry::CreateTests()
{
    Registry& registry = GetRegistry();
    std::unique_lock lock(registry.mutex);
    // Works on a copy, so a factory registered meanwhile is first used by the next call.
    const auto factories = registry.factories;
    lock.unlock(); // factories may register tests

    std::vector<TestPtr> tests;
    for (const auto& [name, factory] : factories)
        if (TestPtr test = factory()) tests.push_back(std::move(test));
    return tests;
}

}
