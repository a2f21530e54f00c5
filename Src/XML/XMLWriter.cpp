#include <CV/Core/SerializationErrors.h>
#include <Core/FileDataSink.h>
#include <Core/OutputValue.h>
#include <Core/ValueText.h>
#include <UlvoFoundation/Hash.h>
#include <UlvoFoundation/ReplacementFile.h>
#include <XML/XMLWriter.h>
#include <algorithm>
#include <array>
#include <cstring>
#include <qelcore/Debug.h>
#include <utility>
#include <vector>

namespace CV {

static constexpr std::size_t kBlock = 131072;

void UTF8Buffer::Send(std::size_t inStart, std::size_t inSize)
{
    if (const Result result = mSink.Write(mData.get() + inStart, static_cast<UInt32>(inSize)); !ResultSucceeded(result)) throw WriteException{result};
}

void UTF8Buffer::SendBlocks()
{
    const std::size_t whole = mSize / kBlock * kBlock;
    for (std::size_t start = 0; start < whole; start += kBlock) Send(start, kBlock);
    mSize -= whole;
    if (whole != 0) std::memmove(mData.get(), mData.get() + whole, mSize);
}

char* UTF8Buffer::Reserve(std::size_t inSize)
{
    if (mSize + inSize <= mCapacity) return mData.get() + mSize;
    SendBlocks();
    if (mSize + inSize > mCapacity) {
        mCapacity = mSize + inSize + 4 * kBlock;
        std::unique_ptr<char[]> data(new char[mCapacity]);
        std::copy_n(mData.get(), mSize, data.get());
        mData = std::move(data);
    }
    return mData.get() + mSize;
}

void UTF8Buffer::SetEnd(const char* inEnd) { mSize = inEnd - mData.get(); }

void UTF8Buffer::Write(std::string_view inText) { SetEnd(PutText(Reserve(inText.size()), inText)); }

void UTF8Buffer::Flush()
{
    SendBlocks();
    if (mSize != 0) Send(0, std::exchange(mSize, 0));
}

// What no document can hold is left out: control characters, and bytes that are no UTF-8. All else comes back as it was.
static constexpr std::size_t kLongestEscape = 5;

static char* PutEscaped(char* outText, std::string_view inText)
{
    for (const char character : inText) {
        switch (character) {
        case '&': outText = PutText(outText, "&amp;"); break;
        case '<': outText = PutText(outText, "&lt;"); break;
        case '>': outText = PutText(outText, "&gt;"); break;
        case '\n': outText = PutText(outText, "&#10;"); break;
        case '\r': outText = PutText(outText, "&#13;"); break;
        default:
            if (static_cast<unsigned char>(character) >= ' ' || character == '\t') *outText++ = character;
        }
    }
    return outText;
}

static bool IsASCII(std::string_view inText)
{
    return std::none_of(inText.begin(), inText.end(), [](char inCharacter) { return static_cast<signed char>(inCharacter) < 0; });
}

static std::string MakeValidUTF8(std::string_view inText)
{
    UTF16String text = qelcore::utility::UTF8to16(inText);
    std::erase_if(text, [](char16_t inUnit) { return inUnit >= 0xFFFE; });
    return qelcore::utility::UTF16to8(text);
}

static bool ValidateKey(std::string_view inKey) // does every reader take an element of this name? Keys with other characters are encoded
{
    constexpr std::string_view kNotFirst = "0123456789-.", kInName = "0123456789-.:_abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ";
    return !inKey.empty() && kNotFirst.find(inKey.front()) == kNotFirst.npos && inKey.find_first_not_of(kInName) == inKey.npos;
}

template <class T> static char* PutAttribute(char* outText, std::string_view inName, const T& inValue)
{
    *outText++ = ' ';
    outText = PutText(PutText(outText, inName), "=\"");
    outText = PutText(outText, inValue);
    *outText++ = '"';
    return outText;
}

class XMLValueIterator { // walks through a tree and writes a line for each value
public:
    XMLValueIterator(DataSink& inSink, const IProgressRef& inProgress) : mBuffer(inSink), mProgress(inProgress) {}

    void WriteDocument(OutputValueTree& ioTree)
    {
        for (const ElementName* const name : ioTree.mNames.Sort()) {
            const std::string_view inKey = name->mText;
            QELCORE_ASSERT(ValidateKey(inKey));
            if (!ValidateKey(inKey)) throw WriteException{kResult_DocumentUnreadable}; // better no document than one that nothing can read
        }
        mBuffer.Write("<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<ArdentisData Version=\"3\">\n");
        WriteParts(ioTree.mRoot);
        std::vector<std::pair<Guid, const OutputValueEntry*>> entries; // in the order of their GUIDs
        for (const auto& [uid, entry] : ioTree.mEntries) entries.emplace_back(uid, &entry);
        std::sort(entries.begin(), entries.end());
        for (const auto& [uid, entry] : entries) Write(*entry->mValue, entry->mKey);
        mBuffer.Write("</ArdentisData>\n");
        mBuffer.Flush();
    }

private:
    static constexpr std::size_t kAttributes = 192; // more than those of any element

    void WriteParts(const CompositeOutputValue& inValue) // the keyed ones by name, then the others by place
    {
        if (inValue.GetFirst() && mDepth == kDeepestElement) throw WriteException{kResult_DocumentUnreadable};
        const std::size_t first = mSorted.size();
        bool hasIndexed = false;
        for (const OutputValueBase* value = inValue.GetFirst(); value; value = value->GetNext()) {
            if (value->GetIndex() != CompositeOutputValue::kKeyed) {
                hasIndexed = true;
                continue;
            }
            const bool success = std::exchange(value->GetName().mLastUser, &inValue) != &inValue;
            QELCORE_ASSERT(success); // the first one under a key counts
            if (success) mSorted.push_back({value->GetName().mOrder, value});
        }
        std::sort(mSorted.begin() + first, mSorted.end(), [](const Keyed& a, const Keyed& b) { return a.mOrder < b.mOrder; });
        for (std::size_t next = first, end = mSorted.size(); next < end; ++next) Write(*mSorted[next].mValue, mSorted[next].mValue->GetKey());
        mSorted.resize(first);
        if (!hasIndexed) return;
        for (const OutputValueBase* value = inValue.GetFirst(); value; value = value->GetNext())
            if (value->GetIndex() != CompositeOutputValue::kKeyed) Write(*value, value->GetKey());
    }

    void Write(const OutputValueBase& inValue, std::string_view inKey)
    {
        switch (inValue.GetType()) {
        case kOutputValueType_Atomic: return WriteText(static_cast<const AtomicOutputValue&>(inValue), inKey);
        case kOutputValueType_Binary: return WriteBinary(static_cast<const BinaryOutputValue&>(inValue).mData, inKey);
        case kOutputValueType_Composite: return WriteComposite(static_cast<const CompositeOutputValue&>(inValue), inKey);
        case kOutputValueType_ObjectRef: return WriteReference(inValue, inKey, "ObjectRef", static_cast<const ObjectRefOutputValue&>(inValue).mObjectID);
        case kOutputValueType_UniqueObjectRef:
            return WriteReference(inValue, inKey, "ObjectURef", static_cast<const UniqueObjectRefOutputValue&>(inValue).mObjectUID);
        }
    }

    void WriteText(const AtomicOutputValue& inValue, std::string_view inKey)
    {
        std::string_view text = inValue.GetText();
        std::string valid;
        if (!inValue.mIsPlain && !IsASCII(text)) text = valid = MakeValidUTF8(text);
        char* const end = BeginLine(inKey, inValue.mIsPlain ? text.size() : text.size() * kLongestEscape);
        *end = '>';
        EndElement(inValue.mIsPlain ? PutText(end + 1, text) : PutEscaped(end + 1, text), inKey);
    }

    void WriteBinary(const ZB::BinaryData& inData, std::string_view inKey)
    {
        std::string text;
        if (const Result result = ZB::Base64::Encode(inData, text); !ResultSucceeded(result)) throw WriteException{result};
        Ulvo::CRCHashValue hash;
        hash.AddData(inData.GetData(), inData.GetSize());
        char* end = BeginLine(inKey, text.size());
        end = PutAttribute(PutAttribute(end, "Encoding", std::string_view("base64")), "Checksum", hash.GetChecksum());
        *end = '>';
        EndElement(PutText(end + 1, text), inKey);
    }

    template <class ID> void WriteReference(const OutputValueBase& inValue, std::string_view inKey, std::string_view inAttribute, const ID& inID)
    {
        mBuffer.SetEnd(PutText(PutAttribute(PutIndex(BeginLine(inKey, 0), inValue), inAttribute, inID), "/>\n"));
    }

    void WriteComposite(const CompositeOutputValue& inValue, std::string_view inKey)
    {
        char* end = BeginLine(inKey, 0);
        const StoredIDs& ids = inValue.GetIDs();
        const bool isUnique = ids.mObjectID == 0 && ids.mObjectUID != Guid();
        if (ids.mObjectID != 0) end = PutAttribute(end, "ObjectID", ids.mObjectID);
        if (isUnique) end = PutAttribute(end, "ObjectUID", ids.mObjectUID);
        if (ids.mObjectID != 0 || isUnique) end = PutAttribute(end, "ClassID", ids.mClassID);
        end = PutAttribute(end, "Version", inValue.GetVersion());
        if (ids.mObjectID == 0) end = PutIndex(end, inValue);
        mBuffer.SetEnd(PutText(end, ">\n"));
        ++mDepth;
        WriteParts(inValue);
        --mDepth;
        EndElement(PutTabs(mBuffer.Reserve(inKey.size() + kTabs.size() + kAttributes)), inKey);
        if (mProgress && mProgress->Advance(1)) throw WriteException{kResult_Canceled};
    }

    char* BeginLine(std::string_view inKey, std::size_t inSize) // room for the line, with inSize characters between its tags
    {
        char* const text = PutTabs(mBuffer.Reserve(kTabs.size() + 2 * inKey.size() + kAttributes + inSize));
        *text = '<';
        return PutText(text + 1, inKey);
    }
    void EndElement(char* outText, std::string_view inKey) { mBuffer.SetEnd(PutText(PutText(PutText(outText, "</"), inKey), ">\n")); }
    char* PutTabs(char* outText)
    {
        std::copy(kTabs.begin(), kTabs.end(), outText);
        return outText + mDepth;
    }
    static char* PutIndex(char* outText, const OutputValueBase& inValue)
    {
        return inValue.GetIndex() == CompositeOutputValue::kKeyed ? outText : PutAttribute(outText, "Index", inValue.GetIndex());
    }

    static constexpr auto kTabs = [] {
        std::array<char, kDeepestElement> tabs{};
        tabs.fill('\t');
        return tabs;
    }();
    struct Keyed {
        UInt32 mOrder;
        const OutputValueBase* mValue;
    };
    UTF8Buffer mBuffer;
    const IProgressRef& mProgress;
    std::vector<Keyed> mSorted; // of the sections that are open
    UInt32 mDepth = 1;          // tabs before the next line
};

Result XMLWriter::Write(OutputValueTree& ioTree)
{
    try {
        XMLValueIterator(mSink, mProgress).WriteDocument(ioTree);
        return kResult_DocumentDone;
    } catch (const WriteException& exception) {
        return exception.mResult;
    }
}

Result WriteXMLFile(OutputValueTree& ioTree, const UTF16String& inPath, const IProgressRef& inProgress)
{
    Ulvo::ReplacementFile file(inPath);
    if (!ResultSucceeded(file.Create())) return kResult_FileNotCreated;
    FileDataSink sink(file.GetFile());
    const Result result = XMLWriter(sink, inProgress).Write(ioTree);
    return ResultSucceeded(result) ? file.ReplaceTarget() : result;
}
}
