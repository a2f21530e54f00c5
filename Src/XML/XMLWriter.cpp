/*
 * Turns a tree of packed values into an XML document and streams it to a sink. WriteDocument
 * checks the element names, packs what is still unpacked, sorts the entries by GUID and passes
 * each run of lines to an ElementWriter, which formats it straight into a UTF8Buffer. The buffer
 * hands whole blocks to the sink and holds the remainder until Flush, so the output is complete
 * only after that last call. Failures travel as exceptions up to XMLWriter::Write, which turns the
 * two kinds it knows into results.
 */
#include <CV/Core/SerializationErrors.h>
#include <Core/FileDataSink.h>
#include <Core/OutputValue.h>
#include <Core/PackedLines.h>
#include <Core/PrefetchMemory.h>
#include <Core/ValueText.h>
#include <UlvoFoundation/ReplacementFile.h>
#include <Utils/DepthLimits.h>
#include <XML/XMLValueIterator.h>
#include <XML/XMLWriter.h>
#include <algorithm>
#include <array>
#include <cstring>
#include <qelcore/Debug.h>
#include <utility>

namespace CV {

static constexpr std::size_t kBlock = 131072;

// inStart is an offset into the buffer. The cast to UInt32 loses nothing, as callers pass one
// block or a remainder smaller than that.
void UTF8Buffer::Send(std::size_t inStart, std::size_t inSize)
{
    if (const Result result = mSink.Write(mData.get() + inStart, static_cast<UInt32>(inSize)); !ResultSucceeded(result))
        throw WriteException{result};
}

// With 300000 bytes held, two blocks (262144 bytes) go out and the remaining 37856 move to the
// front. If the sink fails, the exception leaves mSize as it was.
void UTF8Buffer::SendBlocks()
{
    const std::size_t whole = mSize / kBlock * kBlock;
    for (std::size_t start = 0; start < whole; start += kBlock) Send(start, kBlock);
    mSize -= whole;
    if (whole != 0) std::memmove(mData.get(), mData.get() + whole, mSize);
}

// Bytes move or the array is replaced here, so a pointer taken into the buffer earlier is no
// longer valid.
void UTF8Buffer::MakeRoom(std::size_t inSize)
{
    SendBlocks();
    if (mSize + inSize <= mCapacity) return;
    // Two blocks more than needed, so that the next small texts do not force another copy.
    mCapacity = mSize + inSize + 2 * kBlock;
    std::unique_ptr<char[]> data(new char[mCapacity]);
    std::copy_n(mData.get(), mSize, data.get());
    mData = std::move(data);
}

void UTF8Buffer::Write(std::string_view inText) { SetEnd(PutText(Reserve(inText.size()), inText)); }

void UTF8Buffer::Flush()
{
    SendBlocks();
    // The size is cleared before the sink is called, so a second Flush does not send the same
    // bytes again, even after a failure.
    if (mSize != 0) Send(0, std::exchange(mSize, 0));
}

// Does every reader take an element of this name? Keys with other characters are encoded.
static bool ValidateKey(std::string_view inKey)
{
    // "2nd" and "a b" fail, "_x" passes. The test for an empty key must come first, because
    // front() needs a character.
    constexpr std::string_view kNotFirst = "0123456789-.",
                               kInName = "0123456789-.:_abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ";
    return !inKey.empty() && kNotFirst.find(inKey.front()) == kNotFirst.npos &&
           inKey.find_first_not_of(kInName) == inKey.npos;
}

namespace {

// Checks no bounds: the caller has reserved the room and goes on writing at the returned end.
template <class T>
[[gnu::always_inline]] inline char* PutAttribute(char* outText, std::string_view inName, const T& inValue)
{
    *outText++ = ' ';
    outText = PutText(PutText(outText, inName), "=\"");
    outText = PutText(outText, inValue);
    *outText++ = '"';
    return outText;
}

class ElementWriter { // gives lines their tags
public:
    ElementWriter(UTF8Buffer& ioBuffer, const ElementNames& inNames, const IProgressRef& inProgress)
        : mBuffer(ioBuffer), mNames(inNames), mProgress(inProgress)
    {
    }

    void Write(PackedLines inLines) // of elements that stand in the root
    {
        constexpr std::size_t kAttributes = 192; // more than those of any element
        // The root element has depth 0, so its children start with one tab.
        UInt32 depth = 1;
        for (PackedLine line(inLines); line.ReadNext();) {
            const std::string_view name = mNames[line.mName].mText;
            // Lowered before the end tag is written and raised after a start tag, so both tags of
            // an element get the same indent.
            if (line.mKind == kLine_End) --depth;
            // The name counts twice, for the start and the end tag of a value on one line.
            char* const text = mBuffer.Reserve(kTabs.size() + 2 * name.size() + kAttributes + line.mText.size());
            // Copies all the tabs whatever the depth, then the line overwrites those it does not
            // need. At depth 2 the tag starts at the third byte, and SetEnd drops tabs left behind
            // a short line. Depth must not exceed kDeepestElement.
            std::ranges::copy(kTabs, text);
            mBuffer.SetEnd(PutLine(text + depth, line, name));
            if (line.mKind == kLine_Start) ++depth;
            // Progress counts closed elements, not single values.
            if (line.mKind == kLine_End && mProgress && mProgress->Advance(1)) throw WriteException{kResult_Canceled};
        }
    }

private:
    static char* PutLine(char* outText, const PackedLine& inLine, std::string_view inName)
    {
        if (inLine.mKind == kLine_End) return PutEndTag(outText, inName);
        *outText = '<';
        char* end = PutText(outText + 1, inName);
        switch (inLine.mKind) {
        case kLine_Start: return PutText(PutIndex(PutHeader(end, inLine), inLine), ">\n");
        case kLine_Reference: return PutText(PutAttribute(PutIndex(end, inLine), "ObjectRef", inLine.mText), "/>\n");
        case kLine_UniqueReference:
            return PutText(PutAttribute(PutIndex(end, inLine), "ObjectURef", inLine.mText), "/>\n");
        // Adds its attributes and runs on to the lines below the switch, which write the text and
        // end tag as for a plain value.
        case kLine_Binary:
            end = PutAttribute(PutAttribute(end, "Encoding", std::string_view("base64")), "Checksum",
                               static_cast<UInt32>(inLine.mNumber));
        default: break;
        }
        *end = '>';
        return PutEndTag(PutText(end + 1, inLine.mText), inName);
    }
    static char* PutHeader(char* outText, const PackedLine& inStart)
    {
        if (inStart.HasIDs()) {
            const StoredIDs ids = inStart.GetIDs();
            // An object has either a nonzero ObjectID or is named by its ObjectUID, never both in
            // one tag.
            outText = ids.mObjectID != 0 ? PutAttribute(outText, "ObjectID", ids.mObjectID)
                                         : PutAttribute(outText, "ObjectUID", ids.mObjectUID);
            outText = PutAttribute(outText, "ClassID", ids.mClassID);
        }
        return PutAttribute(outText, "Version", inStart.GetVersion());
    }
    static char* PutIndex(char* outText, const PackedLine& inLine)
    {
        // -1 stands for no index, so index 0 is still written.
        return inLine.mNumber == -1 ? outText : PutAttribute(outText, "Index", inLine.mNumber);
    }
    static char* PutEndTag(char* outText, std::string_view inName)
    {
        return PutText(PutText(PutText(outText, "</"), inName), ">\n");
    }

    static constexpr auto kTabs = [] {
        std::array<char, kDeepestElement> tabs{};
        tabs.fill('\t');
        return tabs;
    }();
    UTF8Buffer& mBuffer;
    const ElementNames& mNames;
    const IProgressRef& mProgress;
};

void WriteDocument(const OutputValueTree& inTree, DataSink& ioSink, const IProgressRef& inProgress)
{
    // All names are checked before the first byte goes out, so ElementWriter can use them
    // unchecked.
    for (UInt32 name = 0; name < inTree.mNames.GetCount(); ++name) {
        const std::string_view inKey = inTree.mNames[name].mText;
        QELCORE_ASSERT(ValidateKey(inKey));
        // Better no document than one that nothing can read.
        if (!ValidateKey(inKey)) throw WriteException{kResult_DocumentUnreadable};
    }
    XMLValueIterator iterator;
    // Declared before the lines packed into it, so it is destroyed after them.
    ValueArena arena; // for what the tree has not packed
    const PackedLines root = iterator.PackRoot(inTree.mRoot, arena);
    Ulvo::AllocatedVector<std::pair<Guid, PackedLines>> entries;
    for (const OutputValueEntry& entry : inTree.mEntries)
        entries.emplace_back(entry.mObjectUID,
                             entry.mValue ? iterator.PackObject(*entry.mValue, *entry.mKey, arena) : entry.mLines);
    // Makes the order independent of how the tree holds its entries. The objects in mPackedObjects
    // stay outside the sort and are written first.
    std::ranges::sort(entries, [](const auto& a, const auto& b) { return a.first < b.first; });

    UTF8Buffer buffer(ioSink);
    ElementWriter writer(buffer, inTree.mNames, inProgress);
    buffer.Write("<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<ArdentisData Version=\"3\">\n");
    writer.Write(root);
    for (const PackedLines object : inTree.mPackedObjects) writer.Write(object);
    for (std::size_t entry = 0; entry < entries.size(); ++entry) {
        // Objects are written in the order of their GUIDs, not as they lie in memory, so each one would wait for the
        // cache. Measure a change with Benchmarks/DocumentBenchmark.cpp.
        constexpr std::size_t kObjectsAhead = 8;
        constexpr std::size_t kBytesAhead = 384;
        // With ten entries, writing entry 0 fetches entry 8 and entry 1 fetches entry 9; the rest
        // have nothing that far ahead.
        if (entry + kObjectsAhead < entries.size()) Prefetch(entries[entry + kObjectsAhead].second, kBytesAhead);
        writer.Write(entries[entry].second);
    }
    buffer.Write("</ArdentisData>\n");
    buffer.Flush();
}

}

// Other exceptions, such as a failed allocation while the buffer grows, pass on to the caller.
Result XMLWriter::Write(const OutputValueTree& inTree)
{
    try {
        WriteDocument(inTree, mSink, mProgress);
        return kResult_DocumentDone;
    } catch (const WriteException& exception) {
        return exception.mResult;
    } catch (const exObjectsTooDeep&) {
        return kResult_DocumentUnreadable;
    }
}

Result WriteXMLFile(const OutputValueTree& inTree, Ulvo::ReplacementFile& ioFile, const IProgressRef& inProgress)
{
    ioFile.RemoveLeftovers(); // first: they may be what fills the disk
    FileDataSink sink(ioFile.GetFile());
    const Result result = XMLWriter(sink, inProgress).Write(inTree);
    // A failed or canceled document returns its own result and never reaches ReplaceTarget.
    return ResultSucceeded(result) ? ioFile.ReplaceTarget() : result;
}
}
