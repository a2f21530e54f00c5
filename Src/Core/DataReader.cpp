/*
 * Turns a tree of parsed input values back into plain values and objects. A DataReader looks at
 * one composite value, by key or by index, and makes further readers for the sections inside it.
 * References go to DataReaderImpl, which finds the stored value, makes the object, records it and
 * then lets it read its own fields through a new reader. That call can meet more references and
 * come back, so mScope and mChainLength belong to the object being read, and ReadFields swaps them
 * around each one.
 */
#include <CV/Core/DataReader.h>
#include <CV/Core/IProgress.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/IUniqueSerializeable.h>
#include <CV/Core/SerializationErrors.h>
#include <Core/DataReaderImpl.h>
#include <Core/ObjectIDTable.h>
#include <Core/ValueText.h>
#include <UlvoFoundation/ClassFactory.h>
#include <Utils/DepthLimits.h>
#include <Utils/ScopedValue.h>
#include <qelcore/Debug.h>

namespace CV {

// A value of another kind throws instead of counting as absent. The cast relies on this check, so
// inType has to be the type that goes with V.
template <class V> static const V* As(const InputValueBase* inValue, InputValueType inType) // null: nothing is there
{
    if (inValue && inValue->GetType() != inType) throw exInputValueTypeMismatch();
    return static_cast<const V*>(inValue);
}

// Binary data has a value class of its own, the other types are parsed from text. Text that
// ReadText rejects gives the same result as a missing key, while a value of the wrong kind throws
// from As.
template <class T> static Result Read(const CompositeInputValue& inValueMap, std::string_view inKey, T& ioValue)
{
    const InputValueBase* const found = inValueMap.FindValue(inKey);
    if constexpr (std::is_same_v<T, ZB::BinaryData>) {
        const auto* const value = As<BinaryInputValue>(found, kInputValueType_Binary);
        if (!value) return kResult_KeyNotFound;
        ioValue = value->mData;
        return 0;
    } else {
        const auto* const value = As<AtomicInputValue>(found, kInputValueType_Atomic);
        return value && ReadText(inKey, value->GetText(), ioValue) ? 0 : kResult_KeyNotFound;
    }
}

// One ReadValue for each type in CV_STORED_TYPES. A type added there needs a ReadText that can
// parse it, or a branch in Read.
#define CV_DEFINE(Type)                                                                                                \
    Result DataReader::ReadValue(std::string_view inKey, Type& ioValue) const                                          \
    {                                                                                                                  \
        return Read(*mValueMap, inKey, ioValue);                                                                       \
    }
CV_STORED_TYPES(CV_DEFINE)
#undef CV_DEFINE

Result DataReader::ReadPixelAspectRatio(std::string_view inKey, PixelAspectRatio& ioValue) const
{
    const Result result = ReadValue(inKey, ioValue);
    // Only the low 16 bits of the denominator count: a stored 65537 (0x10001) comes back as 1.
    if (result == 0) ioValue.SetValue(ioValue.GetNumerator(), ioValue.GetDenominator() & 0xFFFF);
    return result;
}

Result DataReader::ReadSerializeableValue(std::string_view inKey, SerializeableValueBase& ioValue) const
{
    const auto* const value = As<AtomicInputValue>(mValueMap->FindValue(inKey), kInputValueType_Atomic);
    if (!value) return kResult_KeyNotFound;
    ioValue.FromText(std::string(value->GetText()).c_str());
    return kResult_Success;
}

// Here a value that is not atomic throws with its index, and success is kResult_DocumentDone,
// where ReadSerializeableValue returns kResult_Success.
Result DataReader::ReconstructNthSerializeableValue(UInt32 inIndex, SerializeableValueBase& ioValue) const
{
    const InputValueBase* const value = mValueMap->GetNthIndexedValue(inIndex);
    if (!value) return kResult_KeyNotFound;
    if (value->GetType() != kInputValueType_Atomic) throw exObjectNotFound(static_cast<SInt32>(inIndex));
    ioValue.FromText(std::string(static_cast<const AtomicInputValue*>(value)->GetText()).c_str());
    return kResult_DocumentDone;
}

// outKey stays as it was when there is no such value, so look at the result first.
const InputValueBase* DataReader::ReadNthValue(UInt32 inIndex, std::string_view& outKey) const
{
    const InputValueBase* const value = mValueMap->GetNthKeyedValue(inIndex);
    if (value) outKey = value->GetKey();
    return value;
}

UInt32 DataReader::GetVersion() const { return mValueMap->GetVersion(); }

// A missing section gives an empty reader, which tests as false. Callers have to test it before
// they read from it.
DataReader DataReader::GetNestedData(std::string_view inKey) const
{
    const auto* const section = As<CompositeInputValue>(mValueMap->FindValue(inKey), kInputValueType_Composite);
    return section ? DataReader(*section, *mDocument) : DataReader();
}

DataReader DataReader::GetNestedData(UInt32 inIndex) const
{
    const auto* const section =
        As<CompositeInputValue>(mValueMap->GetNthIndexedValue(inIndex), kInputValueType_Composite);
    return section ? DataReader(*section, *mDocument) : DataReader();
}

// inSection gets the version of the section itself, not of the data around it. It is not called
// when an optional section is missing, but it is for one that is there and empty.
bool DataReader::ReadNestedData(std::string_view inKey, bool inRequired, const InSerializerBase& inSection) const
{
    DataReader reader = GetNestedData(inKey);
    if (!reader && inRequired) throw exNestedDataNotFound(inKey);
    if (reader) inSection(reader.GetVersion(), reader);
    return bool(reader);
}

// A missing list counts as an empty one. The first index without a value ends the loop, and an
// item that is no object reference throws.
void DataReader::ReadNestedItems(std::string_view inKey, const InserterBase& inInserter) const
{
    const DataReader list = GetNestedData(inKey);
    if (!list) return;
    for (UInt32 index = 0; list.mValueMap->GetNthIndexedValue(index); ++index)
        inInserter(list.ReconstructNthObject(index));
}

ISerializeableRef DataReader::ReconstructObject(std::string_view inKey) const
{
    const InputValueBase* const value = mValueMap->FindValue(inKey);
    return value ? mDocument->Reconstruct(*value) : ISerializeableRef();
}

ISerializeableRef DataReader::ReconstructNthObject(UInt32 inIndex) const
{
    const InputValueBase* const value = mValueMap->GetNthIndexedValue(inIndex);
    if (!value) return {};
    if (value->GetType() != kInputValueType_IndexedObjectRef &&
        value->GetType() != kInputValueType_IndexedUniqueObjectRef)
        throw exObjectNotFound(static_cast<SInt32>(inIndex));
    return mDocument->Reconstruct(*value);
}

DataReaderImpl::Scope::Scope(const CompositeInputValue& inRoot) : mObjectIDs(Ulvo::MakeObject<ObjectIDTable>())
{
    mObjectIDs->Init(false);
    for (UInt32 index = 0; const InputValueBase* const value = inRoot.GetNthIndexedValue(index); ++index) {
        if (value->GetType() != kInputValueType_Composite) continue;
        const auto* const object = static_cast<const CompositeInputValue*>(value);
        const UInt32 id = object->GetIDs() ? object->GetIDs()->mObjectID : 0;
        // IDs that count up from 1 go into the vector, where Find needs no search. With 1, 2, 5, 3
        // the vector gets 1, 2 and 3, and only 5 goes to mOthers. A second 2 after 1, 2 also lands
        // in mOthers, where Find does not get to it, as it looks in the vector first.
        if (id == mInOrder.size() + 1) mInOrder.push_back(object);
        else if (id != 0) mOthers.emplace(id, object);
    }
}

const CompositeInputValue* DataReaderImpl::Scope::Find(UInt32 inObjectID) const
{
    // For ID 0 the unsigned subtraction wraps to 4294967295, so it fails this test. The
    // constructor never puts 0 into mOthers, so the result is null.
    if (inObjectID - 1 < mInOrder.size()) return mInOrder[inObjectID - 1];
    const auto found = mOthers.find(inObjectID);
    return found != mOthers.end() ? found->second : nullptr;
}

// The tree has to be filled by now: mDocumentScope lists the objects of the root here, and one
// added later would not be found.
DataReaderImpl::DataReaderImpl(InputValueTree& ioTree, const IProgressRef& inProgress)
    : DataReader(ioTree.mRoot, *this), mTree(ioTree), mDocumentScope(ioTree.mRoot), mProgress(inProgress)
{
}

DataReaderImpl::~DataReaderImpl() = default;

ObjectPtr<DataReader> DataReaderImpl::Create(InputValueTree& ioTree, const IProgressRef& inProgress)
{
    return std::make_shared<DataReaderImpl>(ioTree, inProgress);
}

ISerializeableRef DataReaderImpl::Reconstruct(const InputValueBase& inReference)
{
    switch (inReference.GetType()) {
    case kInputValueType_ObjectRef:
    case kInputValueType_IndexedObjectRef: return Reconstruct(static_cast<const ObjectRefInputValue&>(inReference));
    case kInputValueType_UniqueObjectRef:
    case kInputValueType_IndexedUniqueObjectRef:
        return Reconstruct(static_cast<const UniqueObjectRefInputValue&>(inReference));
    default: throw exInputValueTypeMismatch();
    }
}

ISerializeableRef DataReaderImpl::Reconstruct(const ObjectRefInputValue& inReference)
{
    const UInt32 id = inReference.mObjectID;
    const CompositeInputValue* const nestedValue = mScope->Find(id);
    QELCORE_ASSERT(nestedValue != NULL);
    if (!nestedValue) return {};
    // A second reference gets the same object, which in a circle may still be reading its fields.
    ISerializeableRef object(mScope->mObjectIDs->FindObjectByID(id));
    if (!object) {
        object = MakeObject(*nestedValue);
        mScope->mObjectIDs->SetObjectID(object, id); // before it reads itself: a circle of references comes back to it
        const InterfaceRef<INestedSerializeable> nested(object);
        // Such an object numbers what it contains from a list of its own, so ID 1 inside it is not
        // ID 1 outside. Whether it did so when it was stored depends on the stored version.
        if (nested && nested->HasOwnObjectIDs(nestedValue->GetVersion())) {
            Scope inside(*nestedValue);
            ReadFields(*object.Get(), *nestedValue, inside);
        } else ReadFields(*object.Get(), *nestedValue, *mScope);
    }
    // Also needed when the object was there already: its length was kept with its value, so it
    // counts for each object that refers to it.
    AddToChain(mChainLength, nestedValue->mChainLength);
    return object;
}

ISerializeableRef DataReaderImpl::Reconstruct(const UniqueObjectRefInputValue& inReference)
{
    const auto entry = mTree.mEntries.find(inReference.mObjectUID);
    QELCORE_ASSERT(entry != mTree.mEntries.end());
    if (entry == mTree.mEntries.end()) return {};
    // These are references into the entry. Assigning object below records it before its fields are
    // read, which ends a circle here too.
    auto& [nestedValue, object] = entry->second;
    if (!object) {
        object = MakeObject(*nestedValue);
        IUniqueSerializeableRef(object)->SetUniqueID(inReference.mObjectUID);
        // Plain IDs in a unique object are those of the document, even if the reference to it was
        // met inside a nested scope.
        ReadFields(*object.Get(), *nestedValue, mDocumentScope);
    }
    AddToChain(mChainLength, nestedValue->mChainLength);
    return object;
}

// Returns an object that has not read its fields yet. inValue must have IDs; Scope lists only
// values that do.
ISerializeableRef DataReaderImpl::MakeObject(const CompositeInputValue& inValue)
{
    const StoredIDs& ids = *inValue.GetIDs();
    const SInt32 number = static_cast<SInt32>(ids.mObjectID);
    if (!Ulvo::ClassFactory::GetClassTokenFromClassID(ids.mClassID)) throw exClassIDNotFound(number);
    const ISerializeableRef object(Ulvo::CreateClassInstanceRef(ids.mClassID));
    if (!object) throw exObjectNotFound(number);
    return object;
}

void DataReaderImpl::ReadFields(ISerializeable& ioObject, const CompositeInputValue& inValue, Scope& inScope)
{
    const StackLimit stack(mStack);
    const ScopedValue<Scope*> scope(mScope, &inScope);
    // Starts at 0 for this object and grows with the references it reads. The sum is stored in
    // inValue before the old value comes back at the end of the scope.
    const ScopedValue<UInt32> chainLength(mChainLength, 0);
    DataReader reader(inValue, *this);
    ioObject.SerializeIn(inValue.GetVersion(), reader);
    inValue.mChainLength = mChainLength;
    if (mProgress && mProgress->Advance(1)) throw exOperationCanceled();
}
}
