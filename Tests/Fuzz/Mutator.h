/*
 * Splits a document into lines and makes a few random edits to whole elements or to values inside
 * a line, so that opening and closing tags still pair up. Mutate draws lines until enough edits
 * have taken hold, and MutateLine chooses the kind of edit. The helpers tell from the tabs where
 * an element ends, and from the characters around a value where that value lies. An edit that
 * changes nothing returns false and does not count. Lines are edited in place, so a second call of
 * Mutate goes on from the result of the first.
 */
#pragma once
#include <cstdint>
#include <random>
#include <string>
#include <string_view>
#include <vector>

/// Changes a document so that it stays well-formed, which changes of single bytes seldom do. It relies on the writer's
/// habit of putting each tag on a line of its own, indented by tabs.
class DocumentMutator {
public:
    DocumentMutator(std::string_view inText, unsigned inSeed) : mRandom(inSeed)
    {
        // A line break at the very end adds no empty line, because start then equals the size; a
        // last line without one ends at the size.
        for (std::size_t start = 0, end; start < inText.size(); start = end + 1) {
            end = std::min(inText.find('\n', start), inText.size());
            mLines.emplace_back(inText.substr(start, end - start));
        }
    }

    std::string Mutate()
    {
        constexpr int kMostTries = 100;
        constexpr std::size_t kMostChanges = 6; // most changes alone are harmless, and using a project takes long
        std::size_t changesLeft = 1 + Pick(kMostChanges);
        // The limit on tries ends the loop when hardly any line can be changed, for instance when
        // none is indented. Pick must not be asked for one of zero lines, hence the check for
        // emptiness.
        for (int tries = 0; tries < kMostTries && changesLeft != 0 && !mLines.empty(); ++tries)
            changesLeft -= MutateLine(Pick(mLines.size()));
        std::string text;
        for (const std::string& line : mLines) text += line + '\n';
        return text;
    }

private:
    enum Kind {
        kRemove,
        kRepeat,
        kOddValue,
        kOddField,
        kOtherValue,
        kOtherTarget,
        kRareField,
        kOtherVersion,
        kKindCount
    };

    // A start of 0 means that nothing was found, since a real span follows at least one character.
    // A size of 0 with another start is an empty value, which can still be replaced.
    struct Span {
        std::size_t mStart = 0, mSize = 0;
    };

    bool MutateLine(std::size_t inIndex)
    {
        std::string& line = mLines[inIndex];
        const auto first = mLines.begin() + static_cast<std::ptrdiff_t>(inIndex);
        // Lines without a tab, such as the root element, stay as they are. A closing tag is only
        // removed or repeated together with its element.
        if (GetDepth(line) == 0 || GetName(line).starts_with('/')) return false;
        switch (Pick(kKindCount)) {
        // Erasing and inserting both invalidate `line` and `first`, so these cases must return
        // without using them again.
        case kRemove: mLines.erase(first, first + CountLines(inIndex)); return true;
        case kRepeat: {
            // Copied first, because a vector cannot insert a range of its own elements.
            const std::vector<std::string> element(first, first + CountLines(inIndex));
            mLines.insert(first, element.begin(), element.end());
            return true;
        }
        case kOddValue: return Replace(line, FindValue(line), PickOddValue());
        case kOddField: return Replace(line, PickField(line), PickOddValue());
        case kOtherValue: return Borrow(line, FindValue);
        case kOtherTarget: return Borrow(line, FindTarget);
        case kRareField: return AddRareField(inIndex);
        default: return Replace(line, FindBetween(line, "Version=\"", '"'), std::to_string(Pick(12)));
        }
    }

    /// Takes the value from another element, mostly from one with the same name.
    bool Borrow(std::string& ioLine, Span (*inFind)(const std::string&))
    {
        // One time in four, values of elements with other names are taken too, so a value of quite
        // another type may arrive.
        const bool takesAnyName = Pick(4) == 0;
        std::vector<std::string> values;
        for (const std::string& line : mLines) {
            if (!takesAnyName && GetName(line) != GetName(ioLine)) continue;
            if (const Span span = inFind(line); span.mSize != 0) values.push_back(line.substr(span.mStart, span.mSize));
        }
        // The line's own value is among the candidates, so Replace may find nothing to change and
        // return false.
        return !values.empty() && Replace(ioLine, inFind(ioLine), values[Pick(values.size())]);
    }

    /// Gives the next element that can have it a field that few documents have, or only old ones.
    bool AddRareField(std::size_t inFrom)
    {
        static const std::pair<std::string_view, std::string> kFields[] = {
            {"AudioClip", "MonoAsStereo"},
            {"Clip", "PlaybackSpeed"},
            {"Clip", "PlayBackwards"},
            {"Clip", "InPoint"},
            {"Clip", "OutPoint"},
            {"Content", "StartBoundary"},
            {"Content", "EndBoundary"},
            {"MasterClip", "KnownAudioStreamCount"},
            {"Media", "Synthetic"},
            {"VideoComponentChain", "DefaultMotion"},
            {"VideoComponentChain", "SeqID"},
            {"VideoComponentParam", "IsArbitraryDataType"},
            {"AudioComponentChain", "DefaultVol"},
            {"VideoStream", "IsStill"},
            {"VideoStream", "IsContinuousTime"},
            {"VideoStream", "IsFrameRateOverridden"},
            {"VideoStream", "RemovePulldown"}};
        const auto& [element, key] = kFields[Pick(std::size(kFields))];
        for (std::size_t index = inFrom; index < mLines.size(); ++index) {
            // An element of a single line is a plain value or a reference and has no body to put a
            // field into.
            if (GetName(mLines[index]) != element || CountLines(index) == 1) continue;
            const std::string value = Pick(2) == 0 ? "true" : PickOddValue();
            const std::string indent(GetDepth(mLines[index]) + 1, '\t');
            // The field becomes the first child, one tab deeper than its element, so that
            // CountLines counts it as part of that element from then on.
            mLines.insert(mLines.begin() + static_cast<std::ptrdiff_t>(index + 1),
                          indent + '<' + key + '>' + value + "</" + key + '>');
            return true;
        }
        return false;
    }

    std::string PickOddValue()
    {
        // None of these holds a character that XML would need to escape, so any of them can stand
        // in a line as it is.
        static const char* const kValues[] = {"",
                                              "0",
                                              "1",
                                              "2",
                                              "3",
                                              "5",
                                              "16",
                                              "-1",
                                              "2147483647",
                                              "-2147483648",
                                              "65536",
                                              "0.5",
                                              "4294967295",
                                              "1e300",
                                              "1e-300",
                                              "nan",
                                              "inf",
                                              "true",
                                              "false",
                                              "254016000000",
                                              "-254016000000",
                                              "9223372036854775807",
                                              "-9223372036854775808",
                                              "4000000000000000000"};
        return kValues[Pick(std::size(kValues))];
    }

    /// One of the values that a line lists between commas and semicolons.
    Span PickField(const std::string& inLine)
    {
        const Span value = FindValue(inLine);
        if (value.mSize == 0) return {};
        // Steps back from a random character to the separator before it. In "<A>1,22,3</A>" the
        // value starts at 3; a pick of 3 searches back from 5, finds the comma at 4 and gives the
        // span of "22", from 5 to 7. A pick of 0 searches from the '>' itself, so a separator is
        // always found.
        const std::size_t start = inLine.find_last_of(">,;", value.mStart + Pick(value.mSize) - 1) + 1;
        return {start, inLine.find_first_of("<,;", start) - start};
    }

    static Span FindValue(const std::string& inLine) { return FindBetween(inLine, ">", '<'); }
    static Span FindTarget(const std::string& inLine) { return FindBetween(inLine, "Ref=\"", '"'); }
    static Span FindBetween(const std::string& inLine, std::string_view inBefore, char inAfter)
    {
        const std::size_t before = inLine.find(inBefore);
        if (before == inLine.npos) return {};
        // The opening line of an element with children has no '<' after its '>', so it gives no
        // span and no text gets in among the children.
        const std::size_t start = before + inBefore.size(), end = inLine.find(inAfter, start);
        return end == inLine.npos ? Span() : Span{start, end - start};
    }

    static bool Replace(std::string& ioLine, const Span& inSpan, const std::string& inNew)
    {
        if (inSpan.mStart == 0 || ioLine.compare(inSpan.mStart, inSpan.mSize, inNew) == 0) return false;
        ioLine.replace(inSpan.mStart, inSpan.mSize, inNew);
        return true;
    }

    static std::size_t GetDepth(const std::string& inLine)
    {
        return std::min(inLine.find_first_not_of('\t'), inLine.size());
    }
    static std::string_view GetName(const std::string& inLine)
    {
        // Skips the tabs and the '<'. A closing tag keeps its slash, as in "/Clip", which is how
        // callers recognise it.
        const std::string_view tag = std::string_view(inLine).substr(std::min(GetDepth(inLine) + 1, inLine.size()));
        return tag.substr(0, tag.find_first_of(" >"));
    }

    /// Of the element that starts in this line.
    std::ptrdiff_t CountLines(std::size_t inIndex) const
    {
        const std::size_t depth = GetDepth(mLines[inIndex]);
        std::size_t end = inIndex + 1;
        while (end < mLines.size() && GetDepth(mLines[end]) > depth) ++end;
        // Deeper lines belong to the element, and so does a closing tag at its own depth. An
        // element "<A>" with two fields and "</A>" counts 4 lines; "<A>1</A>" counts 1.
        if (end < mLines.size() && GetDepth(mLines[end]) == depth && GetName(mLines[end]).starts_with('/')) ++end;
        return static_cast<std::ptrdiff_t>(end - inIndex);
    }

    // Gives 0 to inCount - 1; inCount must not be 0.
    std::size_t Pick(std::size_t inCount) { return mRandom() % inCount; }

    std::minstd_rand mRandom;
    std::vector<std::string> mLines;
};
