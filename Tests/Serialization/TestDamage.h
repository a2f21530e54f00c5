#pragma once
#include <map>
#include <random>
#include <regex>
#include <string>
#include <vector>

// Damages a document by giving some of its numbers the value of another number of the same kind.
class NumberMixer {
public:
    // Each pattern finds one kind of number, as its first group.
    NumberMixer(const std::string& inDocument, const std::vector<std::string>& inPatterns, unsigned inSeed)
        : mDocument(inDocument), mRandom(inSeed)
    {
        for (const std::string& pattern : inPatterns) {
            const std::regex expression(pattern);
            mKinds.emplace_back(std::sregex_iterator(mDocument.begin(), mDocument.end(), expression),
                                std::sregex_iterator());
        }
    }
    NumberMixer(const NumberMixer&) = delete;

    // The document with that many changes.
    std::string Mix(int inCount)
    {
        // The last place comes first, so that no change moves the place of another.
        std::map<std::ptrdiff_t, std::pair<std::ptrdiff_t, std::string>, std::greater<>> changes;
        for (; inCount > 0; --inCount) {
            const Matches& matches = mKinds[mRandom() % mKinds.size()];
            const std::smatch& changed = matches[mRandom() % matches.size()];
            changes[changed.position(1)] = {changed.length(1), matches[mRandom() % matches.size()].str(1)};
        }
        std::string text = mDocument;
        for (const auto& [position, change] : changes) text.replace(position, change.first, change.second);
        return text;
    }

private:
    using Matches = std::vector<std::smatch>;

    const std::string mDocument;
    std::vector<Matches> mKinds;
    std::mt19937 mRandom;
};
