#pragma once
#include <CV/Core/Types.h>
#include <FileCache/OwnFiles.h>
#include <algorithm>
#include <vector>

namespace CV {

/// The projects that use a rendered file: mostly one, seldom more than two. They keep the file. Call it under the lock
/// under which others find the file here, or the last of them may close, and delete it, while a further one is added.
class ProjectKeys {
public:
    ProjectKeys(const UTF16String& inFilePath, const ConstString& inKey) : mFilePath(inFilePath) { Add(inKey); }

    /// An empty key, of a node without a project, is left out.
    void Add(const ConstString& inKey)
    {
        if (inKey.empty() || std::ranges::count(mKeys, inKey) != 0) return;
        OwnFiles::ShareWithProject(inKey, mFilePath);
        mKeys.push_back(inKey);
    }
    void Add(const ProjectKeys& inOthers)
    {
        for (const ConstString& key : inOthers.mKeys) Add(key);
    }

    /// Takes the key out, and answers whether it was there and the last one.
    bool RemoveLast(const ConstString& inKey) { return std::erase(mKeys, inKey) != 0 && mKeys.empty(); }
    bool IsOnly(const ConstString& inKey) const { return mKeys.size() == 1 && mKeys.front() == inKey; }
    bool HasAny(const std::vector<ConstString>& inKeys) const
    {
        return std::ranges::find_first_of(mKeys, inKeys) != mKeys.end();
    }
    /// Whether these alone use the file.
    bool AreAmong(const std::vector<ConstString>& inKeys) const
    {
        const auto isAmong = [&](const ConstString& inKey) { return std::ranges::count(inKeys, inKey) != 0; };
        return !mKeys.empty() && std::ranges::all_of(mKeys, isAmong);
    }
    const UTF16String& GetFilePath() const { return mFilePath; }

private:
    UTF16String mFilePath;
    std::vector<ConstString> mKeys;
};

}
