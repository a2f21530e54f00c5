#pragma once
#include <CV/Core/Types.h>
#include <algorithm>
#include <vector>

namespace CV {

/// The projects that use a rendered file: mostly one, seldom more than two.
class ProjectKeys {
public:
    explicit ProjectKeys(const ConstString& inKey) { Add(inKey); }

    /// Answers whether the key is new. An empty one, of a node without a project, is left out.
    bool Add(const ConstString& inKey)
    {
        if (inKey.empty() || std::ranges::count(mKeys, inKey) != 0) return false;
        mKeys.push_back(inKey);
        return true;
    }
    void Add(const ProjectKeys& inOthers)
    {
        for (const ConstString& key : inOthers.mKeys) Add(key);
    }

    /// Takes the key out, and answers whether it was there and the last one.
    bool RemoveLast(const ConstString& inKey) { return std::erase(mKeys, inKey) != 0 && mKeys.empty(); }
    const std::vector<ConstString>& GetAll() const { return mKeys; }
    bool IsOnly(const ConstString& inKey) const { return mKeys.size() == 1 && mKeys.front() == inKey; }

private:
    std::vector<ConstString> mKeys;
};

}
