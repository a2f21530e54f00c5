#pragma once
#include <gtest/gtest.h>
#include <string>
#include <utility>
#include <vector>

// Changes to the text of a document. The test fails if what is to be replaced is not there.

inline std::string ReplaceFirst(std::string inText, const std::string& inOld, const std::string& inNew)
{
    const std::size_t place = inText.find(inOld);
    EXPECT_NE(place, inText.npos) << inOld << " in\n" << inText;
    return place == inText.npos ? inText : inText.replace(place, inOld.size(), inNew);
}

// Each pair is an old and a new text.
inline std::string ReplaceFirst(std::string inText, const std::vector<std::pair<std::string, std::string>>& inChanges)
{
    for (const auto& [from, to] : inChanges) inText = ReplaceFirst(std::move(inText), from, to);
    return inText;
}

inline std::string ReplaceAll(std::string inText, const std::string& inOld, const std::string& inNew)
{
    std::size_t place = inText.find(inOld);
    EXPECT_NE(place, inText.npos) << inOld;
    for (; place != inText.npos; place = inText.find(inOld, place + inNew.size()))
        inText.replace(place, inOld.size(), inNew);
    return inText;
}
