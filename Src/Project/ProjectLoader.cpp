#include <CV/Core/IProgress.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/IUniqueSerializeable.h>
#include <CV/Core/SerializationErrors.h>
#include <CVObject.h>
#include <CVObjectRegistry.h>
#include <Core/Documents/LoadResult.h>
#include <Core/Documents/ValueText.h>
#include <Core/Documents/WaitingElements.h>
#include <Core/FlatMap.h>
#include <Core/ValueTree.h>
#include <Project/ProjectLoader.h>
#include <UlvoFoundation/ClassFactory.h>
#include <UlvoFoundation/File.h>
#include <UlvoFoundation/RegistryKey.h>
#include <Utils/ScopedValue.h>
#include <algorithm>
#include <array>
#include <cstdint>
#include <cstring>
#include <map>
#include <memory>
#include <qelcore/Debug.h>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace CV {

bool IsDisableNewSerializationSet()
{
    Ulvo::RegistryKey settings;
    UInt32 value = 0;
    if (ResultSucceeded(settings.Open(Ulvo::GetRegistryBaseKey())))
        settings.GetUInt32Value(u"DisableNewSerialization", value);
    return value != 0;
}

// One pass over the file. The scanner cuts it into tags and texts, a structure for each kind of element makes an Object of them, and an object that stands in
// the document element is made, reads itself from its Object, and joins the registry. Those that refer to others wait there until the whole file has been read.
namespace ProjectLoader {

enum Event : Result {
    kEvent_Continue = 1,
    kEvent_Complete = 2,
    kEvent_Malformed = 3,
    kEvent_Canceled = 4
}; // 1 is the end of the input too

class Progress { // what the reader reports to
public:
    virtual ~Progress() = default;
    virtual bool IsCanceled() = 0;
    virtual SInt32 BeginTask(SInt32 inWeight, SInt32 inSteps) = 0;
    virtual SInt32 BeginTask(SInt32 inSteps) = 0;
    virtual void Step(SInt32 inTask, SInt32 inSteps) = 0;
    virtual void EndTask(SInt32 inTask) = 0;
};

class ProgressAdapter : public Progress { // the host's
public:
    explicit ProgressAdapter(const IProgressRef& inProgress) : mProgress(inProgress) {}
    bool IsCanceled() override { return mIsCanceled; }
    SInt32 BeginTask(SInt32 inWeight, SInt32 inSteps) override
    {
        if (mProgress) mProgress->StartRange(inWeight, inSteps);
        return 0;
    }
    SInt32 BeginTask(SInt32 inSteps) override { return BeginTask(1, inSteps); }
    void Step(SInt32, SInt32 inSteps) override
    {
        if (mProgress) mIsCanceled = mProgress->Advance(inSteps);
    }
    void EndTask(SInt32) override
    {
        if (mProgress) mProgress->EndRange();
    }
    const IProgressRef& GetHostProgress() const { return mProgress; }

private:
    IProgressRef mProgress;
    bool mIsCanceled = false;
};

class Task { // ends with its scope
public:
    Task(Progress& ioProgress, SInt32 inWeight, SInt32 inSteps)
        : mProgress(ioProgress), mTask(ioProgress.BeginTask(inWeight, inSteps))
    {
    }
    ~Task() { mProgress.EndTask(mTask); }
    Task(const Task&) = delete;
    SInt32 Get() const { return mTask; }

private:
    Progress& mProgress;
    const SInt32 mTask;
};

class FileDataSource { // the file and the one buffer that all scanning of a load shares
public:
    FileDataSource(const UTF16String& inPath, Progress& ioProgress) : mProgress(ioProgress), mBuffer(kBlockSize)
    {
        mPosition = mEnd = mBuffer.data();
        if (ResultSucceeded(mFile.Create(inPath, Ulvo::File::kAccess_Read)))
            mBlockCount = static_cast<SInt32>(Ulvo::File::SizeOnDisk(inPath) / kProgressStep) + 1;
    }
    bool IsOpen() const { return mFile.IsOpen(); }
    SInt32 GetBlockCount() const { return mBlockCount; } // the steps of the task that ReadBlock reports to
    void SetTask(SInt32 inTask) { mTask = inTask; }
    bool ReadBlock(); // keeps what stands from mPosition on, and reads behind it; false: the end, or canceled
    std::string_view GetRest() const { return {mPosition, mEnd}; } // of what has been read
    Event GetEndEvent() const { return mIsCanceled ? kEvent_Canceled : kEvent_Continue; }
    const char *mPosition = nullptr, *mEnd = nullptr; // the byte at mEnd is 0
private:
    static constexpr std::size_t kBlockSize = 256 << 10, kProgressStep = 1024;
    Ulvo::File mFile;
    Progress& mProgress;
    std::vector<char> mBuffer; // larger only for a longer tag or text
    UInt64 mSize = 0;          // read so far
    SInt32 mBlockCount = 1, mTask = 0;
    bool mIsCanceled = false;
};

bool FileDataSource::ReadBlock()
{
    if (mIsCanceled) return false;
    const std::size_t kept = mEnd - mPosition;
    if (2 * kept > mBuffer.size()) {
        std::vector<char> buffer(2 * mBuffer.size());
        std::memcpy(buffer.data(), mPosition, kept);
        mBuffer.swap(buffer);
    } else std::memmove(mBuffer.data(), mPosition, kept);
    std::size_t size = 0;
    if (!ResultSucceeded(mFile.Read(mBuffer.data() + kept, mBuffer.size() - 1 - kept, size))) size = 0;
    mBuffer[kept + size] = 0;
    mPosition = mBuffer.data();
    mEnd = mPosition + kept + size;
    if (size == 0) return false;
    const UInt64 steps =
        (mSize + size + kProgressStep - 1) / kProgressStep - (mSize + kProgressStep - 1) / kProgressStep;
    mSize += size;
    mProgress.Step(mTask, static_cast<SInt32>(steps));
    mIsCanceled = mProgress.IsCanceled();
    return !mIsCanceled;
}

struct Attributes { // views into the buffer, valid until more is read. One that isn't there has no address
    std::string_view mVersion, mClassID, mObjectID, mObjectUID, mObjectRef, mObjectURef, mIndex, mEncoding;
};

struct Tag : Attributes { // a start tag
    const ElementName* mName = nullptr;
    bool mIsEmpty = false;
    const char*
    Read(const ElementName& inName,
         const char* inText); // from behind its name to its ">"; or to the 0 where it is cut off; null: it is no tag
private:
    const char* ReadAttributes(const char* inText);
    void SetAttribute(std::string_view inName, std::string_view inValue);
    bool mHasAttributes = false;
};

enum Characters : UInt8 { kSpace = 1, kName = 2, kPlainText = 4 };

static bool Is(Characters inKind, char inCharacter)
{
    static constexpr auto kKinds = [] {
        std::array<UInt8, 256> kinds{};
        for (int character = 1; character < 256; ++character) {
            const bool isLetter = (character | 0x20) >= 'a' && (character | 0x20) <= 'z',
                       isDigit = character >= '0' && character <= '9';
            if (character == ' ' || (character >= '\t' && character <= '\r')) kinds[character] |= kSpace;
            if (isLetter || isDigit || character == '_' || character == '.' || character == '-' || character == ':')
                kinds[character] |= kName; // others are encoded
            if (character != '<' && character != '\r') kinds[character] |= kPlainText;
        }
        return kinds;
    }();
    return kKinds[static_cast<unsigned char>(inCharacter)] & inKind;
}

static const char* Skip(Characters inKind, const char* inText)
{
    while (Is(inKind, *inText)) ++inText;
    return inText;
}

inline const char* Tag::Read(const ElementName& inName, const char* inText)
{
    if (mHasAttributes) {
        static constexpr Attributes kNone;
        std::memcpy(static_cast<Attributes*>(this), &kNone, sizeof kNone);
        mIsEmpty = mHasAttributes = false;
    }
    mName = &inName;
    return *inText == '>' ? inText : ReadAttributes(inText);
}

const char* Tag::ReadAttributes(const char* inText)
{
    mHasAttributes = true;
    const char* next = inText;
    const auto answer = [&next](bool inIsGood) { return inIsGood || *next == 0 ? next : nullptr; };
    for (;;) {
        next = Skip(kSpace, next);
        if (*next == '/') ++next, mIsEmpty = true;
        if (*next == '>' || mIsEmpty) return answer(*next == '>');
        const char* const name = next;
        const char* const nameEnd = Skip(kName, next);
        next = Skip(kSpace, nameEnd);
        if (*next != '=' || nameEnd == name) return answer(false);
        next = Skip(kSpace, next + 1);
        const char quote = *next;
        if (quote != '"' && quote != '\'') return answer(false);
        const char* const value = ++next;
        next = ::strchrnul(value, quote);
        if (*next == 0) return next;
        SetAttribute({name, nameEnd}, {value, next});
        ++next;
    }
}

[[gnu::always_inline]] inline void Tag::SetAttribute(std::string_view inName, std::string_view inValue)
{
    if (IsSameText(inName, "Version")) mVersion = inValue;
    else if (IsSameText(inName, "ClassID")) mClassID = inValue;
    else if (IsSameText(inName, "ObjectID")) mObjectID = inValue;
    else if (IsSameText(inName, "ObjectUID")) mObjectUID = inValue;
    else if (IsSameText(inName, "ObjectRef")) mObjectRef = inValue;
    else if (IsSameText(inName, "ObjectURef")) mObjectURef = inValue;
    else if (IsSameText(inName, "Index")) mIndex = inValue;
    else if (IsSameText(inName, "Encoding")) mEncoding = inValue;
}

class Handler { // what scanning one element calls
public:
    virtual ~Handler() = default;
    virtual Result OnStart(const Tag& inTag) = 0;
    virtual Result OnText(std::string_view inText) = 0; // a long one comes in pieces
    virtual Result OnCData(std::string_view inText) = 0;
    virtual Result OnClose(std::string_view inName) = 0;
};

class Scanner { // cuts the file into tags and texts
public:
    Scanner(FileDataSource& ioSource, ElementNames& ioNames) : mSource(ioSource), mNames(ioNames) {}
    Result Scan(Handler& ioHandler); // until ioHandler answers something else than 1, or to the end of the input
    Result ScanText(std::string_view& outText); // behind the next end tag; the text before it keeps its entities
private:
    const char* ReadStartTag(const char* inText); // from behind its "<"; answers as Tag::Read
    Result
    ScanAnyText(std::string_view& outText); // also one that does not stand as a writer leaves it, or not in one block
    bool IsAt(const char* inText, std::string_view inName) const;
    bool ReadOn(const char* inText, Result& outEvent); // at a 0: is it the end of the block, and is there another one?
    bool SkipWord(std::string_view inWord);
    bool SkipTo(std::string_view inWord, std::string* ioText = nullptr);
    bool SkipSection(
        std::string& ioText); // what begins with "<!" or "<?"; adds what a character section holds, with entities
    FileDataSource& mSource;
    ElementNames& mNames;
    std::array<const ElementName*, 4096> mNextNames{}; // what came last time, by a hash of the names before
    UInt32 mLastNames = 0;                             // that hash
    Tag mTag;
    std::string mText; // for one that doesn't stand in one piece
};

static const char* SkipEndTag(const char* inText) // to its ">", or to the 0 where it is cut off
{
    while (*inText != '>' && *inText != 0) ++inText;
    return inText;
}

[[gnu::always_inline]] inline bool Scanner::IsAt(const char* inText, std::string_view inName) const
{
    return inName.size() <= std::size_t(mSource.mEnd - inText) && IsSameText({inText, inName.size()}, inName);
}

// The objects of a class have the same elements in the same order, so the last three names tell what comes next.
[[gnu::always_inline]] inline const char* Scanner::ReadStartTag(const char* inText)
{
    const ElementName*& name = mNextNames[mLastNames * 0x9E3779B1u >> 20];
    if (!name || !IsAt(inText, name->mText) || Is(kName, inText[name->mText.size()])) {
        const char* const end = Skip(kName, inText);
        if (*end == 0) return end;
        if (end == inText || (*inText >= '-' && *inText <= '9'))
            return nullptr; // none begins with a digit, point or hyphen
        name = &mNames.Find({inText, end});
    }
    mLastNames = mLastNames << 11 ^ name->mNumber;
    return mTag.Read(*name, inText + name->mText.size());
}

Result Scanner::Scan(Handler& ioHandler)
{
    for (;;) {
        Result event = kEvent_Continue;
        const char* next = mSource.mPosition = Skip(kSpace, mSource.mPosition);
        if (*next != '<') {
            next = ::strchrnul(next, '<');
            if (next == mSource.mPosition) {
                if (!ReadOn(next, event)) return event;
                continue;
            }
            event = ioHandler.OnText({std::exchange(mSource.mPosition, next), next});
        } else if (next[1] == '!' || next[1] == '?') {
            mText.clear();
            if (!SkipSection(mText)) return mSource.GetEndEvent();
            if (!mText.empty()) event = ioHandler.OnCData(mText);
        } else {
            const char* const nameEnd = next[1] == '/' ? Skip(kName, next + 2) : nullptr; // of an end tag
            const char* const end = nameEnd ? SkipEndTag(nameEnd) : ReadStartTag(next + 1);
            if (!end) return kEvent_Malformed;
            if (*end == 0) {
                if (!ReadOn(end, event)) return event;
                continue;
            }
            mSource.mPosition = end + 1;
            event = nameEnd ? ioHandler.OnClose({next + 2, nameEnd}) : ioHandler.OnStart(mTag);
        }
        if (event != kEvent_Continue) return event;
    }
}

[[gnu::always_inline]] inline Result Scanner::ScanText(std::string_view& outText)
{
    const std::string_view name = mTag.mName->mText;
    const char *const text = mSource.mPosition, *const end = Skip(kPlainText, text);
    if (*end != '<' || end[1] != '/' || !IsAt(end + 2, name) || end[2 + name.size()] != '>')
        return ScanAnyText(outText);
    outText = {text, end};
    mSource.mPosition = end + 3 + name.size();
    return kEvent_Complete;
}

Result Scanner::ScanAnyText(std::string_view& outText)
{
    mText.clear();
    for (;;) {
        const char *const text = mSource.mPosition, *const next = Skip(kPlainText, text);
        const char* const end = *next == '<' && next[1] == '/' ? SkipEndTag(next) : next;
        if (*end == '>') {
            outText = mText.empty() ? std::string_view(text, next) : std::string_view(mText.append(text, next));
            mSource.mPosition = end + 1;
            return kEvent_Complete;
        }
        Result event = kEvent_Continue;
        if (*end == 0 || next[1] == 0) {
            if (!ReadOn(*end == 0 ? end : next + 1, event)) return event;
            continue;
        }
        mText.append(text, next);
        mSource.mPosition = next;
        if (*next == '\r') { // every line end is a line feed
            mText += '\n';
            mSource.mPosition += next[1] == '\n' ? 2 : 1;
        } else if (next[1] != '!' && next[1] != '?') return kEvent_Malformed; // an element inside a value
        else if (!SkipSection(mText)) return mSource.GetEndEvent();
    }
}

bool Scanner::ReadOn(const char* inText, Result& outEvent)
{
    outEvent = kEvent_Malformed; // no text holds a 0
    if (inText != mSource.mEnd) return false;
    if (mSource.ReadBlock()) return true;
    outEvent = mSource.GetEndEvent();
    return false;
}

bool Scanner::SkipWord(std::string_view inWord)
{
    while (mSource.GetRest().size() < inWord.size() && mSource.ReadBlock()) {
    }
    if (!mSource.GetRest().starts_with(inWord)) return false;
    mSource.mPosition += inWord.size();
    return true;
}

bool Scanner::SkipTo(std::string_view inWord, std::string* ioText)
{
    for (;;) {
        const std::string_view rest = mSource.GetRest();
        const std::size_t found = rest.find(inWord);
        const std::size_t size = found == rest.npos ? rest.size() - std::min(rest.size(), inWord.size() - 1) : found;
        if (ioText) ioText->append(rest.substr(0, size));
        mSource.mPosition += size;
        if (found != rest.npos) {
            mSource.mPosition += inWord.size();
            return true;
        }
        if (!mSource.ReadBlock()) return false;
    }
}

bool Scanner::SkipSection(std::string& ioText)
{
    if (SkipWord("<!--")) return SkipTo("-->");
    if (SkipWord("<?")) return SkipTo("?>");
    if (!SkipWord("<![CDATA[")) return SkipTo(">");
    std::string text;
    if (!SkipTo("]]>", &text)) return false;
    for (std::size_t index = 0; index < text.size(); ++index) {
        if (text[index] == '&') ioText += "&amp;";
        else if (text[index] == '<') ioText += "&lt;";
        else if (text[index] != '\r') ioText += text[index];
        else if (text.compare(index, 2, "\r\n") != 0) ioText += '\n';
    }
    return true;
}

class ArdProjDocument;

class Structure { // how one kind of element is read
public:
    static constexpr SInt32 kKind_Properties = 3; // makes no model object
    Structure(ArdProjDocument& ioDocument, const ElementName& inElementName, SInt32 inKind)
        : mDocument(ioDocument), mElementName(inElementName), mKind(inKind)
    {
    }
    Structure(ArdProjDocument& ioDocument, std::string_view inElementName, SInt32 inKind);
    virtual ~Structure() = default;
    virtual void DeclareItems() {}
    virtual void AttachChild(Object& ioParent, Object& ioChild) { ioParent.AddObject(ioChild); }
    virtual Result Parse(const Tag& inTag,
                         Object*& outObject); // 1: the whole element has been read. A model object gives none
    virtual Result OnStart(const Tag& inTag, Object& ioObject);
    virtual Result OnText(std::string_view, Object&) { return kEvent_Continue; }
    virtual Result OnCData(std::string_view, Object&) { return kEvent_Continue; }
    virtual Result OnEnd(std::string_view inName, Object&)
    {
        return IsSameText(inName, mElementName.mText) ? kEvent_Complete : kEvent_Continue;
    }
    const ElementName& GetElementName() const { return mElementName; }
    void AddItem(std::string_view inRegisteredName);

protected:
    void AddItems(std::string_view inRegisteredNames); // as in a list of arguments
private:
    Result ParsePart(const Tag& inTag, const ElementName& inName, Object*& outObject);
    Result ReadElement(const Tag& inTag, const StoredIDs* inIDs, Object*& outObject);
    ArdProjDocument& mDocument;
    const ElementName& mElementName;
    SInt32 mKind;
    FlatMap<const ElementName*, Structure*> mItems; // the item map
    std::string mClassIDText;                       // of the last such element; nearly always that of the next one too
    Guid mClassID;
};

class PropertiesObjectStructure : public Structure { // an element whose parts nobody lists
public:
    PropertiesObjectStructure(ArdProjDocument& ioDocument, const ElementName& inElementName)
        : Structure(ioDocument, inElementName, kKind_Properties)
    {
    }
};

class RootStructure : public Structure { // of the level around the document element
public:
    explicit RootStructure(ArdProjDocument& ioDocument) : Structure(ioDocument, "root", 0)
    {
        AddItem("ArdentisDataStructure");
    }
};

struct ObjectOwner { // the model object whose element is being read
    const ISerializeableRef& mObject;
    ObjectRegistry& mRegistry;
    const UInt32 mVersion, mDepth;          // of its parts
    std::unique_ptr<ObjectRegistry> mParts; // the objects in its element, when it numbers them itself
};

class ArdProjDocument { // one load
public:
    ArdProjDocument(); // registers all structures
    Result Parse(FileDataSource& ioSource, ProgressAdapter& ioProgress, UlvoUnknownRef& outObject);

private:
    friend class Structure;
    void RegisterStructure(std::string_view inName, Structure* inStructure)
    {
        mStructures.emplace(inName, inStructure);
    }
    void BuildStructure(); // lets each one declare its items
    ObjectRegistry* FindRegistry(
        const Tag& inTag); // where the object of this element belongs; null: it is no object, or kept in stored form
    ValueArena mArena;
    ElementNames mNames;
    WaitingElements mWaitingElements{mNames};
    ObjectRegistry mRegistry{mWaitingElements};
    Scanner* mScanner = nullptr;                                        // one for the whole load
    std::map<std::string_view, std::unique_ptr<Structure>> mStructures; // the structure map
    ObjectOwner* mOwner = nullptr;
    UInt32 mDepth = 0; // of elements with parts
};

class ElementHandler : public Handler { // hands what is in an element to its structure
public:
    ElementHandler(Structure& ioStructure, Object& ioObject) : mStructure(ioStructure), mObject(ioObject) {}
    Result OnStart(const Tag& inTag) override { return mStructure.OnStart(inTag, mObject); }
    Result OnText(std::string_view inText) override { return mStructure.OnText(inText, mObject); }
    Result OnCData(std::string_view inText) override { return mStructure.OnCData(inText, mObject); }
    Result OnClose(std::string_view inName) override { return mStructure.OnEnd(inName, mObject); }

private:
    Structure& mStructure;
    Object& mObject;
};

Structure::Structure(ArdProjDocument& ioDocument, std::string_view inElementName, SInt32 inKind)
    : Structure(ioDocument, ioDocument.mNames.Get(inElementName), inKind)
{
}

void Structure::AddItem(std::string_view inRegisteredName)
{
    const auto& inStructureMap = mDocument.mStructures;
    const auto it = inStructureMap.find(inRegisteredName);
    QELCORE_ASSERT(it != inStructureMap.end());
    if (it != inStructureMap.end()) mItems.Add(&it->second->mElementName, it->second.get());
}

void Structure::AddItems(std::string_view inRegisteredNames)
{
    while (!inRegisteredNames.empty()) {
        const std::size_t end = std::min(inRegisteredNames.find(','), inRegisteredNames.size());
        AddItem(inRegisteredNames.substr(0, end));
        inRegisteredNames.remove_prefix(
            std::min(inRegisteredNames.find_first_not_of(", ", end), inRegisteredNames.size()));
    }
}

Result Structure::OnStart(const Tag& inTag, Object& ioObject)
{
    const ElementName& name = *inTag.mName;
    if (inTag.mVersion.data()) {
        Object* object = nullptr;
        const Result result = ParsePart(inTag, name, object);
        if (object) AttachChild(ioObject, *object);
        return result;
    }
    const bool isUnique = !inTag.mObjectRef.data();
    const std::string_view id = isUnique ? inTag.mObjectURef : inTag.mObjectRef;
    if (id.data()) {
        if (isUnique ? id.size() != kGuidLength : ParseNumber<UInt32>(id) == 0) return kEvent_Malformed;
        ioObject.AddReference(name, inTag.mIndex.data() ? ParseNumber<SInt32>(inTag.mIndex) : -1, id, isUnique);
    }
    const bool isBinary = inTag.mEncoding.data();
    std::string_view text = "";
    if (!inTag.mIsEmpty) {
        const Result result = mDocument.mScanner->ScanText(text);
        if (result != kEvent_Complete) return result == kEvent_Continue ? kEvent_Malformed : result;
    }
    if (!id.data()) ioObject.AddValue(name, text, isBinary);
    return kEvent_Continue;
}

Result Structure::ParsePart(const Tag& inTag, const ElementName& inName, Object*& outObject)
{
    if (Structure* const* const item = mItems.Find(&inName)) return (*item)->Parse(inTag, outObject);
    if (mDocument.FindRegistry(inTag))
        return Structure(mDocument, inName, 0).Parse(inTag, outObject); // its class has no structure
    return PropertiesObjectStructure(mDocument, inName).Parse(inTag, outObject);
}

Result Structure::Parse(const Tag& inTag, Object*& outObject)
{
    if (!inTag.mClassID.data()) return ReadElement(inTag, nullptr, outObject);
    if (!IsSameText(inTag.mClassID, mClassIDText)) mClassID = Guid(mClassIDText = inTag.mClassID);
    const StoredIDs ids{mClassID, Guid(inTag.mObjectUID), ParseNumber<UInt32>(inTag.mObjectID)};
    const bool isObject = ids.mObjectID != 0 || ids.mObjectUID != Guid();
    ObjectRegistry* const registry = isObject && mKind != kKind_Properties ? mDocument.FindRegistry(inTag) : nullptr;
    if (!registry) return ReadElement(inTag, isObject ? &mDocument.mArena.Make<StoredIDs>(ids) : nullptr, outObject);

    ISerializeableRef serializeable(Ulvo::CreateClassInstanceRef(ids.mClassID));
    QELCORE_ASSERT(serializeable != NULL);
    if (serializeable && ids.mObjectID == 0) {
        registry->Expect(ids.mObjectUID);
        if (const IUniqueSerializeableRef unique{serializeable}) unique->SetUniqueID(ids.mObjectUID);
    }
    const ValueArena::Mark start = mDocument.mArena.GetMark();
    ObjectOwner owner{serializeable, *registry, ParseNumber<UInt32>(inTag.mVersion), mDocument.mDepth + 1, {}};
    Object* object = nullptr;
    {
        const ScopedValue scope(mDocument.mOwner, &owner);
        const Result result = ReadElement(inTag, nullptr, object);
        if (result != kEvent_Continue || !serializeable) return result;
    }
    serializeable->SerializeSelfInFromObject(*object);
    registry->Register(ids.mObjectID, ids.mObjectUID, std::move(serializeable),
                       object->HasReferences() ? object : nullptr, std::move(owner.mParts));
    mDocument.mArena.Rewind(start);
    return kEvent_Continue;
}

Result Structure::ReadElement(const Tag& inTag, const StoredIDs* inIDs, Object*& outObject)
{
    if (mDocument.mDepth == kDeepestElement) throw exIllegalData(u"The elements of this document nest too deeply.");
    Object& object = mDocument.mArena.Make<Object>(mDocument.mArena, mElementName);
    object.SetHeader(ParseNumber<UInt32>(inTag.mVersion), inTag.mIndex.data() ? ParseNumber<SInt32>(inTag.mIndex) : -1,
                     inIDs);
    if (!inTag.mIsEmpty) {
        ElementHandler handler(*this, object);
        const ScopedValue depth(mDocument.mDepth, mDocument.mDepth + 1);
        const Result result = mDocument.mScanner->Scan(handler);
        if (result != kEvent_Complete)
            return result == kEvent_Continue ? kEvent_Malformed : result; // its end must be there
    }
    outObject = &object;
    return kEvent_Continue;
}

#define CV_STRUCTURE(Name, Element, Kind, ...)                                                                         \
    class Name : public Structure {                                                                                    \
    public:                                                                                                            \
        explicit Name(ArdProjDocument& ioDocument) : Structure(ioDocument, Element, Kind) {}                           \
        void DeclareItems() override { AddItems(#__VA_ARGS__); }                                                       \
    };
#include "Structures.inc"
#undef CV_STRUCTURE

ArdProjDocument::ArdProjDocument()
{
#define CV_STRUCTURE(Name, ...) RegisterStructure(#Name, new Name(*this));
#include "Structures.inc"
#undef CV_STRUCTURE
    BuildStructure();
}

void ArdProjDocument::BuildStructure()
{
    for (const auto& [name, structure] : mStructures) structure->DeclareItems();
}

ObjectRegistry* ArdProjDocument::FindRegistry(const Tag& inTag)
{
    if (!inTag.mClassID.data()) return nullptr;
    if (mDepth == 1) return &mRegistry;
    if (!mOwner || mDepth != mOwner->mDepth) return nullptr;
    if (!mOwner->mParts) {
        const INestedSerializeableRef nested(mOwner->mObject);
        if (nested && nested->HasOwnObjectIDs(mOwner->mVersion))
            mOwner->mParts = std::make_unique<ObjectRegistry>(mWaitingElements, &mOwner->mRegistry);
    }
    return mOwner->mParts.get();
}

Result ArdProjDocument::Parse(FileDataSource& ioSource, ProgressAdapter& ioProgress, UlvoUnknownRef& outObject)
{
    const Task load(ioProgress, 1, 4);
    RootStructure root(*this);
    Object document(mArena, root.GetElementName());
    {
        const Task scan(ioProgress, 3, 1), blocks(ioProgress, 1, ioSource.GetBlockCount());
        ioSource.SetTask(blocks.Get());
        Scanner scanner(ioSource, mNames);
        mScanner = &scanner;
        ElementHandler handler(root, document);
        const Result result = scanner.Scan(handler);
        if (result == kEvent_Canceled) return kResult_Canceled;
        if (result == kEvent_Malformed) return -1;
    }
    const ObjectHandle ardentisData = document.GetObject("ArdentisData");
    QELCORE_ASSERT(ardentisData != NULL);
    if (!ardentisData) return -1;
    const std::string_view projectID = ardentisData->GetReference("Project");
    QELCORE_ASSERT(!projectID.empty());
    if (projectID.empty()) return -1;
    const Task objects(ioProgress, 1, 1);
    mRegistry.PostSerializeObjects(ioProgress.GetHostProgress());
    ISerializeableRef outProject;
    mRegistry.FindIDObject(projectID, outProject);
    QELCORE_ASSERT(outProject != NULL);
    if (!outProject) return -1;
    outObject = UlvoUnknownRef(outProject);
    return 0;
}

bool ShouldUseFastReader(const UTF16String& inPath, SInt32& outVersion)
{
    if (IsDisableNewSerializationSet()) return false;
    char block[1024];
    std::size_t size = 0;
    Ulvo::File file;
    if (!ResultSucceeded(file.Create(inPath, Ulvo::File::kAccess_Read)) ||
        !ResultSucceeded(file.Read(block, sizeof block, size)) || size < sizeof block)
        return false;
    const std::string_view text(block, ::strnlen(block, sizeof block));
    const std::size_t project = text.find("Project ObjectID"), version = text.find("Version=", project),
                      end = text.find('>', project);
    const std::size_t quote = text.find('"', version), lastQuote = text.find('"', quote + 1);
    if (project == text.npos || version == text.npos || end == text.npos || quote == text.npos ||
        lastQuote == text.npos || lastQuote > end)
        return false;
    outVersion = ParseNumber<SInt32>(text.substr(quote + 1, lastQuote - quote - 1));
    return outVersion >= 22;
}

Result LoadProject(const UTF16String& inPath, const IProgressRef& inProgress, UlvoUnknownRef& outObject)
{
    return MakeLoadResult([&]() -> Result {
        ProgressAdapter progress(inProgress);
        FileDataSource source(inPath, progress);
        if (!source.IsOpen()) return -1;
        ArdProjDocument document;
        return document.Parse(source, progress, outObject);
    });
}

}
}
