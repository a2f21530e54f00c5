#pragma once
#include <UlvoFoundation/Path.h>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <qelcore/Guid.h>
#include <string>

// A new folder on the disk, removed with all that is in it at the end of the scope. Names are UTF-8 and relative to it.
class TestFolder {
public:
    TestFolder() { std::filesystem::create_directories(mPath); }
    TestFolder(const TestFolder&) = delete;
    ~TestFolder()
    {
        std::error_code error;
        std::filesystem::remove_all(mPath, error);
    }

    const std::filesystem::path& GetNative() const { return mPath; }
    Ulvo::UTF16String GetPath(const std::string& inName = {}) const
    {
        return Ulvo::MakeString((mPath / inName).native());
    }
    Ulvo::UTF16String Write(const std::string& inName, const std::string& inText) const // answers the path
    {
        std::ofstream(mPath / inName, std::ios::binary) << inText;
        return GetPath(inName);
    }
    std::string Read(const std::string& inName) const
    {
        std::ifstream file(mPath / inName, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    std::ptrdiff_t CountFiles() const { return std::distance(std::filesystem::directory_iterator(mPath), {}); }

private:
    std::filesystem::path mPath = std::filesystem::temp_directory_path() /
                                  ("Test " + Ulvo::MakeStdString(qelcore::utility::Guid::CreateUnique().AsString()));
};
