/*
 * Writes values and objects into a tree of output values. A DataWriter fills one composite value.
 * An object goes through WriteReference, which leaves only a reference in place and has the object
 * written once elsewhere: by UID in the entries of the tree if it is unique, otherwise by number
 * in the current scope. WriteFields sets up scope, depth and chain length and calls SerializeOut,
 * which can lead back to WriteReference. For text output, a finished object is packed into lines
 * and its arena space is used again.
 */
#include <CV/Core/DataWriter.h>
#include <CV/Core/INode.h>
#include <CV/Core/IProgress.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/IUniqueSerializeable.h>
#include <CV/Core/SerializationErrors.h>
#include <Core/DataWriterImpl.h>
#include <Core/ObjectIDTable.h>
#include <Core/SerializeableValues.h>
#include <Core/ValueText.h>
#include <Utils/DepthLimits.h>
#include <Utils/ScopedValue.h>
#include <optional>
#include <qelcore/Debug.h>

namespace CV {

static constexpr SInt32 kKeyed = CompositeOutputValue::kKeyed;

template <class T>
static void Write(CompositeOutputValue& outValueMap, std::string_view inKey, SInt32 inIndex, const T& inValue)
{
    if constexpr (std::is_same_v<T, ZB::BinaryData>) outValueMap.CreateValue(inKey, inIndex, inValue);
    else if constexpr (std::is_same_v<T, UTF16String>)
        outValueMap.CreateValue(inKey, inIndex, std::string_view(Ulvo::MakeStdString(inValue)));
    else if constexpr (std::is_same_v<T, ZB::AudioChannelLayout>) {
        // An empty layout leaves no value at all, so a reader gets kResult_KeyNotFound for its
        // key.
        if (!inValue.empty()) outValueMap.CreateValue(inKey, inIndex, std::string_view(GetLayoutText(inValue)));
    } else if constexpr (kIsStoredText<T>) outValueMap.CreateValue(inKey, inIndex, std::string_view(inValue));
    else {
        // PutText returns the end of what it wrote, so the length comes from the difference and no
        // final zero is needed. The buffer must hold the longest text of any type that gets here.
        char text[kLongestValueText];
        outValueMap.CreateValue(inKey, inIndex, std::string_view(text, PutText(text, inValue) - text), true);
    }
}

#define CV_DEFINE(Type)                                                                                                \
    void DataWriter::WriteValue(std::string_view inKey, const Type& inValue)                                           \
    {                                                                                                                  \
        Write(*mValueMap, inKey, kKeyed, inValue);                                                                     \
    }
CV_STORED_TYPES(CV_DEFINE)
#undef CV_DEFINE

void DataWriter::WriteSerializeableValue(std::string_view inKey, const SerializeableValueBase& inValue)
{
    // Gives Write the value as its real type, since Write chooses the form at compile time.
    SwitchOnType(inValue, [&](const auto& inTyped) { Write(*mValueMap, inKey, kKeyed, inTyped); });
}

void DataWriter::WriteNthSerializeableValue(std::string_view inKey, UInt32 inIndex,
                                            const SerializeableValueBase& inValue)
{
    SwitchOnType(inValue,
                 [&](const auto& inTyped) { Write(*mValueMap, inKey, static_cast<SInt32>(inIndex), inTyped); });
}

void DataWriter::WriteOutputValue(std::string_view inKey, const OutputValueBase& inValue)
{
    mValueMap->CreateValue(inKey, kKeyed, inValue);
}

void DataWriter::SetVersion(UInt32 inVersion) { mValueMap->SetVersion(inVersion); }

// The new writer shares the document, so objects written through it are numbered in the same scope
// as those of this one.
DataWriter DataWriter::CreateNestedData(std::string_view inKey)
{
    return {mValueMap->CreateSubGroup(inKey), *mDocument};
}

DataWriter DataWriter::CreateNestedData(std::string_view inKey, UInt32 inIndex)
{
    return {mValueMap->CreateSubGroup(inKey, static_cast<SInt32>(inIndex)), *mDocument};
}

void DataWriter::WriteObject(std::string_view inKey, const ISerializeableRef& inObject)
{
    QELCORE_REQUIRE(!inKey.empty());
    QELCORE_REQUIRE(inObject != NULL);
    // The reader makes the object from its class ID, so one without it could not be read back.
    QELCORE_REQUIRE(inObject->GetClassID() != Ulvo::Guid());
    mDocument->WriteReference(*mValueMap, inKey, kKeyed, inObject);
}

void DataWriter::WriteNthObject(std::string_view inKey, UInt32 inIndex, const ISerializeableRef& inObject)
{
    QELCORE_REQUIRE(inObject->GetClassID() != Ulvo::Guid());
    mDocument->WriteReference(*mValueMap, inKey, static_cast<SInt32>(inIndex), inObject);
}

// Each scope has a table of its own, so an ID means something only within its scope.
// WriteObjectOnce relies on new objects getting 1, 2, 3 and so on without gaps.
static ObjectIDTableRef MakeObjectIDs()
{
    const auto table = MakeObject<ObjectIDTable>();
    table->Init(true);
    return table;
}

// The null arena marks the document scope: WriteObjectOnce packs objects one by one only there.
DataWriterImpl::DataWriterImpl(OutputValueTree& ioTree, const IProgressRef& inProgress, Purpose inPurpose)
    : DataWriter(ioTree.mRoot, *this),
      mTree(ioTree),
      mDocumentScope{ioTree.mRoot, nullptr, MakeObjectIDs(), {}},
      mProgress(inProgress),
      mPurpose(inPurpose)
{
}

DataWriterImpl::~DataWriterImpl() = default;

ObjectPtr<DataWriter> DataWriterImpl::Create(OutputValueTree& ioTree, const IProgressRef& inProgress)
{
    return std::make_shared<DataWriterImpl>(ioTree, inProgress);
}

// What an object refers to is written in the middle of it. It is known before that, so a circle ends with a reference.
void DataWriterImpl::WriteReference(CompositeOutputValue& ioValueMap, std::string_view inKey, SInt32 inIndex,
                                    const ISerializeableRef& inObject)
{
    // For a kept object the UIDs are passed over, and unique objects are numbered like the others.
    if (const IUniqueSerializeableRef unique{mPurpose == kPurpose_KeptObject ? IUniqueSerializeableRef()
                                                                             : IUniqueSerializeableRef(inObject)}) {
        Guid uid = unique->GetUniqueID();
        QELCORE_REQUIRE(uid != Ulvo::Guid());
        if (!WriteUniqueObjectOnce(inObject, uid)) { // a part of another version of this project has come into it
            // The object itself gets the new UID, not just the output. Later references ask it
            // again and so find the same entry.
            uid = Guid::CreateUnique();
            unique->SetUniqueID(uid);
            WriteUniqueObjectOnce(inObject, uid);
        }
        ioValueMap.CreateValue(inKey, inIndex, uid);
    } else ioValueMap.CreateValue(inKey, inIndex, WriteObjectOnce(inObject));
}

// Returns false, with nothing written, when the UID already belongs to another object. An object
// that has its entry is not written again, even if it is still in the middle of its fields.
bool DataWriterImpl::WriteUniqueObjectOnce(const ISerializeableRef& inObject, const Guid& inUID)
{
    const auto [number, isNew] = mTree.mEntries.Add(inUID, inObject);
    if (mTree.mEntries[number].mObject != inObject) return false;
    if (isNew) {
        // One arena for each depth. An object met at depth 0 uses arena 1, and what it refers to
        // uses arena 2, so rewinding 2 leaves the outer object, which is not finished, untouched.
        ValueArena& arena = mTree.GetArena(mDepth + 1);
        const ValueArena::Mark start = arena.GetMark();
        auto& value = arena.Make<CompositeOutputValue>(mTree, arena);
        mTree.mEntries[number].mKey = &mTree.mNames.Get(inObject->GetClassName());
        mTree.mEntries[number].mValue = &value;
        const UInt32 chainLength =
            WriteFields(*inObject.Get(), value, {inObject->GetClassID(), inUID, 0}, mDocumentScope);
        // Looked up again by number, because WriteFields can add entries and a reference taken
        // before that may no longer hold.
        OutputValueEntry& entry = mTree.mEntries[number];
        entry.mChainLength = chainLength;
        if (mPurpose == kPurpose_Text) {
            // mValue is emptied because the value lies in the arena that is rewound next. The
            // lines are made in mTree.mArena, which is not.
            entry.mLines = mPacker.PackObject(*std::exchange(entry.mValue, nullptr), *entry.mKey, mTree.mArena);
            arena.Rewind(start);
        }
    }
    AddToChain(mChainLength, mTree.mEntries[number].mChainLength);
    return true;
}

UInt32 DataWriterImpl::WriteObjectOnce(const ISerializeableRef& inObject)
{
    Scope& scope = *mScope;
    const UInt32 id = scope.mObjectIDs->GetObjectID(UlvoUnknownRef(inObject));
    // With three objects known, ID 4 is new and ID 2 is not. The length is pushed before the
    // fields are written, so a circle that comes back finds the object known.
    if (id > scope.mChainLengths.size()) {
        scope.mChainLengths.push_back(0);
        // Objects of a nested scope share the arena of the object around them and are packed as
        // part of it, so they must not rewind it.
        ValueArena& arena = scope.mArena ? *scope.mArena : mTree.GetArena(mDepth + 1);
        const ValueArena::Mark start = arena.GetMark();
        auto& value = arena.Make<CompositeOutputValue>(mTree, arena);
        const bool isPacked = mPurpose == kPurpose_Text && !scope.mArena;
        // Holds the place. If object 1 refers to object 2, then 2 is finished first, but still
        // goes to index 1 and 1 to index 0.
        if (isPacked) mTree.mPackedObjects.push_back(nullptr);
        else scope.mRoot.InsertIndexed(id, inObject->GetClassName(), value);

        std::optional<Scope> inside;
        // What is written inside this object is numbered from a new table and put into its own
        // value.
        if (InterfaceRef<INestedSerializeable>(inObject)) inside.emplace(Scope{value, &arena, MakeObjectIDs(), {}});
        const UInt32 chainLength =
            WriteFields(*inObject.Get(), value, {inObject->GetClassID(), Guid(), id}, inside ? *inside : scope);
        scope.mChainLengths[id - 1] = chainLength;
        if (isPacked) {
            mTree.mPackedObjects[id - 1] =
                mPacker.PackObject(value, mTree.mNames.Get(inObject->GetClassName()), mTree.mArena);
            arena.Rewind(start);
        }
    }
    AddToChain(mChainLength, scope.mChainLengths[id - 1]);
    return id;
}

UInt32 DataWriterImpl::WriteFields(ISerializeable& inObject, CompositeOutputValue& outValue, const StoredIDs& inIDs,
                                   Scope& inScope)
{
    const StackLimit stack(mStack);
    const ScopedValue<UInt32> depth(mDepth, mDepth + 1), chainLength(mChainLength, 0);
    const ScopedValue<Scope*> scope(mScope, &inScope);
    outValue.SetVersion(inObject.GetVersion());
    outValue.SetIDs(inIDs);
    DataWriter writer(outValue, *this);
    inObject.SerializeOut(writer);
    // Only nodes can be counted before a save.
    if (mProgress && INodeRef(&inObject) && mProgress->Advance(1)) throw exOperationCanceled();
    // The result is taken before the ScopedValues put back the numbers of the object around this
    // one.
    return mChainLength;
}
}
