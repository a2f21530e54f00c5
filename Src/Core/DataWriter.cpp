#include <CV/Core/DataWriter.h>
#include <CV/Core/INode.h>
#include <CV/Core/IProgress.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/IUniqueSerializeable.h>
#include <CV/Core/SerializationErrors.h>
#include <Core/DataWriterImpl.h>
#include <Core/ObjectIDTable.h>
#include <Core/ScopedValue.h>
#include <Core/SerializeableValues.h>
#include <Core/ValueText.h>
#include <qelcore/Debug.h>

namespace CV {

static constexpr SInt32 kKeyed = CompositeOutputValue::kKeyed;

template <class T> static void Write(CompositeOutputValue& outValueMap, std::string_view inKey, SInt32 inIndex, const T& inValue)
{
    if constexpr (std::is_same_v<T, ZB::BinaryData>) outValueMap.CreateValue(inKey, inIndex, inValue);
    else if constexpr (std::is_same_v<T, UTF16String>) outValueMap.CreateValue(inKey, inIndex, std::string_view(Ulvo::MakeStdString(inValue)));
    else if constexpr (std::is_same_v<T, ZB::AudioChannelLayout>) {
        if (!inValue.empty()) outValueMap.CreateValue(inKey, inIndex, std::string_view(GetLayoutText(inValue)));
    } else if constexpr (kIsStoredText<T>) outValueMap.CreateValue(inKey, inIndex, std::string_view(inValue));
    else {
        char text[kLongestValueText];
        outValueMap.CreateValue(inKey, inIndex, std::string_view(text, PutText(text, inValue) - text), true);
    }
}

#define CV_DEFINE(Type)                                                                                                                                        \
    void DataWriter::WriteValue(std::string_view inKey, const Type& inValue) { Write(*mValueMap, inKey, kKeyed, inValue); }
CV_STORED_TYPES(CV_DEFINE)
#undef CV_DEFINE

void DataWriter::WriteSerializeableValue(std::string_view inKey, const SerializeableValueBase& inValue)
{
    SwitchOnType(inValue, [&](const auto& inTyped) { Write(*mValueMap, inKey, kKeyed, inTyped); });
}

void DataWriter::WriteNthSerializeableValue(std::string_view inKey, UInt32 inIndex, const SerializeableValueBase& inValue)
{
    SwitchOnType(inValue, [&](const auto& inTyped) { Write(*mValueMap, inKey, static_cast<SInt32>(inIndex), inTyped); });
}

void DataWriter::WriteOutputValue(std::string_view inKey, const OutputValueBase& inValue) { mValueMap->CreateValue(inKey, kKeyed, inValue); }

void DataWriter::SetVersion(UInt32 inVersion) { mValueMap->SetVersion(inVersion); }

DataWriter DataWriter::CreateNestedData(std::string_view inKey) { return {mValueMap->CreateSubGroup(inKey), *mDocument}; }

DataWriter DataWriter::CreateNestedData(std::string_view inKey, UInt32 inIndex)
{
    return {mValueMap->CreateSubGroup(inKey, static_cast<SInt32>(inIndex)), *mDocument};
}

void DataWriter::WriteObject(std::string_view inKey, const ISerializeableRef& inObject)
{
    QELCORE_REQUIRE(!inKey.empty());
    QELCORE_REQUIRE(inObject != NULL);
    QELCORE_REQUIRE(inObject->GetClassID() != Ulvo::Guid());
    mDocument->WriteReference(*mValueMap, inKey, kKeyed, inObject);
}

void DataWriter::WriteNthObject(std::string_view inKey, UInt32 inIndex, const ISerializeableRef& inObject)
{
    QELCORE_REQUIRE(inObject->GetClassID() != Ulvo::Guid());
    mDocument->WriteReference(*mValueMap, inKey, static_cast<SInt32>(inIndex), inObject);
}

static ObjectIDTableRef MakeObjectIDs()
{
    const auto table = MakeObject<ObjectIDTable>();
    table->Init(true);
    return table;
}

DataWriterImpl::DataWriterImpl(OutputValueTree& ioTree, const IProgressRef& inProgress, bool inNumbersAll)
    : DataWriter(ioTree.mRoot, *this), mTree(ioTree), mDocumentScope{ioTree.mRoot, MakeObjectIDs(), {}}, mProgress(inProgress), mNumbersAll(inNumbersAll)
{
}

DataWriterImpl::~DataWriterImpl() = default;

ObjectPtr<DataWriter> DataWriterImpl::Create(OutputValueTree& ioTree, const IProgressRef& inProgress)
{
    return std::make_shared<DataWriterImpl>(ioTree, inProgress);
}

void DataWriterImpl::WriteReference(CompositeOutputValue& ioValueMap, std::string_view inKey, SInt32 inIndex, const ISerializeableRef& inObject)
{
    const UlvoUnknownRef identity(inObject);
    UInt32 id = 0;
    if (!mScope->mObjectIDs->FindObject(identity, id)) {
        // What an object refers to is written in the middle of it. It is known before that, so a circle ends with a reference.
        ValueArena& arena = mTree.GetArena(mDepth + 1);
        if (const IUniqueSerializeableRef unique{mNumbersAll ? IUniqueSerializeableRef() : IUniqueSerializeableRef(inObject)}) {
            const Guid uid = unique->GetUniqueID();
            QELCORE_REQUIRE(uid != Ulvo::Guid());
            const auto [found, isNew] = mTree.mEntries.try_emplace(uid);
            OutputValueEntry& entry = found->second;
            if (isNew) {
                entry = {&arena.Make<CompositeOutputValue>(mTree, arena), inObject->GetClassName(), identity};
                entry.mChainLength = WriteFields(*inObject.Get(), *entry.mValue, {inObject->GetClassID(), uid, 0}, mDocumentScope);
            }
            AddToChain(mChainLength, entry.mChainLength);
            return ioValueMap.CreateValue(inKey, inIndex, uid);
        }
        Scope& scope = *mScope;
        id = scope.mObjectIDs->GetObjectID(identity);
        scope.mChainLengths.push_back(0);
        auto& value = arena.Make<CompositeOutputValue>(mTree, arena);
        scope.mRoot.InsertIndexed(id, inObject->GetClassName(), value);
        const StoredIDs ids{inObject->GetClassID(), Guid(), id};
        if (InterfaceRef<INestedSerializeable>(inObject)) {
            Scope inside{value, MakeObjectIDs(), {}};
            scope.mChainLengths[id - 1] = WriteFields(*inObject.Get(), value, ids, inside);
        } else scope.mChainLengths[id - 1] = WriteFields(*inObject.Get(), value, ids, scope);
    }
    AddToChain(mChainLength, mScope->mChainLengths[id - 1]);
    ioValueMap.CreateValue(inKey, inIndex, id);
}

UInt32 DataWriterImpl::WriteFields(ISerializeable& inObject, CompositeOutputValue& outValue, const StoredIDs& inIDs, Scope& inScope)
{
    const StackLimit stack(mStack);
    const ScopedValue<UInt32> depth(mDepth, mDepth + 1), chainLength(mChainLength, 0);
    const ScopedValue<Scope*> scope(mScope, &inScope);
    outValue.SetVersion(inObject.GetVersion());
    outValue.SetIDs(inIDs);
    DataWriter writer(outValue, *this);
    inObject.SerializeOut(writer);
    if (mProgress && mProgress->Advance(1)) throw exOperationCanceled();
    return mChainLength;
}
}
