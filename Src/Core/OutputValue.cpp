/*
 * Builds a tree of values in memory that an object can be written into and read back from.
 * Composites chain their children in a singly linked list. The CreateValue overloads make a node
 * in the composite's arena and hand it to Add, which links it by key or by running index. Copying
 * a value goes through the same overloads, and a composite recurses through CreateSubGroup and
 * Assign. Restoring converts the tree to an input tree first and lets the object read from that.
 */
#include <CV/Core/IProgress.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/SerializationErrors.h>
#include <Core/DataReaderImpl.h>
#include <Core/DataWriterImpl.h>
#include <Core/InputValue.h>
#include <Core/OutputValue.h>
#include <qelcore/Debug.h>

namespace CV {

void CompositeOutputValue::Append(std::string_view inKey, OutputValueBase& inValue)
{
    // The value points at what mNames hands out, not at inKey, whose text may be gone after the
    // call. It is linked in place through its one mNext, so it can lie in one list only.
    inValue.mName = &mTree.mNames.Get(inKey);
    (mLast ? mLast->mNext : mFirst) = &inValue;
    mLast = &inValue;
}

void CompositeOutputValue::Insert(std::string_view inKey, OutputValueBase& inValue)
{
    QELCORE_REQUIRE(!inKey.empty());
    Append(inKey, inValue);
}

void CompositeOutputValue::InsertIndexed(UInt32 inIndex, std::string_view inKey, OutputValueBase& inValue)
{
    QELCORE_REQUIRE(inIndex != ~UInt32(0));
    // The index passed in decides only whether counting starts at 0 or 1; after that values are
    // numbered in order of arrival. Indexes 1, 5, 9 are stored as 1, 2, 3, and 4, 7 as 0, 1.
    if (mNextIndex == 0 && inIndex == 1) mNextIndex = 1;
    inValue.mIndex = mNextIndex++;
    Append(inKey, inValue);
}

void CompositeOutputValue::Add(std::string_view inKey, SInt32 inIndex, OutputValueBase& inValue)
{
    if (inIndex == kKeyed) Insert(inKey, inValue);
    else InsertIndexed(static_cast<UInt32>(inIndex), inKey, inValue);
}

void CompositeOutputValue::CreateValue(std::string_view inKey, SInt32 inIndex, std::string_view inText, bool inIsPlain)
{
    // Node and text share one block, the characters starting at value + 1. A text of 5 characters
    // takes sizeof(AtomicOutputValue) + 5 bytes.
    void* const memory = mArena.Allocate(sizeof(AtomicOutputValue) + inText.size());
    auto* const value = new (memory) AtomicOutputValue(static_cast<UInt32>(inText.size()), inIsPlain);
    PutText(reinterpret_cast<char*>(value + 1), inText);
    Add(inKey, inIndex, *value);
}

void CompositeOutputValue::CreateValue(std::string_view inKey, SInt32 inIndex, const ZB::BinaryData& inData)
{
    // Empty data leaves no value behind, so a lookup of its key finds nothing.
    if (inData.IsEmpty()) return;
    mTree.mBlocks.push_back(inData);
    Add(inKey, inIndex, mArena.Make<BinaryOutputValue>(mTree.mBlocks.back()));
}

void CompositeOutputValue::CreateValue(std::string_view inKey, SInt32 inIndex, UInt32 inObjectID)
{
    Add(inKey, inIndex, mArena.Make<ObjectRefOutputValue>(inObjectID));
}

void CompositeOutputValue::CreateValue(std::string_view inKey, SInt32 inIndex, const Guid& inObjectUID)
{
    Add(inKey, inIndex, mArena.Make<UniqueObjectRefOutputValue>(inObjectUID));
}

CompositeOutputValue& CompositeOutputValue::CreateSubGroup(std::string_view inKey, SInt32 inIndex)
{
    auto& value = mArena.Make<CompositeOutputValue>(mTree, mArena);
    Add(inKey, inIndex, value);
    return value;
}

// Copies a value of another tree by the overload for its type, so that the new node lies in this
// arena.
void CompositeOutputValue::CreateValue(std::string_view inKey, SInt32 inIndex, const OutputValueBase& inOther)
{
    switch (inOther.GetType()) {
    case kOutputValueType_Atomic: {
        const auto& value = static_cast<const AtomicOutputValue&>(inOther);
        return CreateValue(inKey, inIndex, value.GetText(), value.mIsPlain);
    }
    case kOutputValueType_Binary:
        return CreateValue(inKey, inIndex, static_cast<const BinaryOutputValue&>(inOther).mData);
    case kOutputValueType_ObjectRef:
        return CreateValue(inKey, inIndex, static_cast<const ObjectRefOutputValue&>(inOther).mObjectID);
    case kOutputValueType_UniqueObjectRef:
        return CreateValue(inKey, inIndex, static_cast<const UniqueObjectRefOutputValue&>(inOther).mObjectUID);
    case kOutputValueType_Composite: return CreateSubGroup(inKey, inIndex).Assign(inOther);
    }
}

void CompositeOutputValue::Assign(const OutputValueBase& inOther)
{
    // Thrown before anything here has changed.
    if (inOther.GetType() != kOutputValueType_Composite) throw exOutputValueTypeMismatch();
    const auto& other = static_cast<const CompositeOutputValue&>(inOther);
    mVersion = other.mVersion;
    if (other.mIDs) SetIDs(*other.mIDs);
    // The children are added behind those already present, which stay.
    for (const OutputValueBase* value = other.mFirst; value; value = value->mNext)
        CreateValue(value->GetKey(), value->mIndex, *value);
}

void CompositeOutputValue::SetIDs(const StoredIDs& inIDs) { mIDs = &mArena.Make<StoredIDs>(inIDs); }

// Returns the first match in order of insertion, or null. Indexed values are passed over even if
// their key is the same.
const OutputValueBase* CompositeOutputValue::FindValue(std::string_view inKey) const
{
    const OutputValueBase* value = mFirst;
    while (value && (value->mIndex != kKeyed || value->GetKey() != inKey)) value = value->mNext;
    return value;
}

const OutputValueBase* CompositeOutputValue::FindValue(UInt32 inIndex) const
{
    const OutputValueBase* value = mFirst;
    while (value && (value->mIndex == kKeyed || static_cast<UInt32>(value->mIndex) != inIndex)) value = value->mNext;
    return value;
}

// Visits in two passes, keyed values first: a, [0], b, [1] is visited as a, b, [0], [1].
void CompositeOutputValue::ForAll(const ForAllFunc& inVisit) const
{
    for (const bool isKeyed : {true, false})
        for (const OutputValueBase* value = mFirst; value; value = value->mNext)
            if ((value->mIndex == kKeyed) == isKeyed) inVisit(*value);
}

std::pair<UInt32, bool> OutputValueEntryMap::Add(const Guid& inObjectUID, const ISerializeableRef& inObject)
{
    // The number offered is the position the entry is about to get, so mNumbers and mEntries must
    // grow together. With two entries a new ID gets 2 and lands in mEntries[2]; a known ID returns
    // its earlier number and inObject is ignored.
    const auto [number, isNew] = mNumbers.Add(inObjectUID, static_cast<UInt32>(mEntries.size()));
    if (isNew) mEntries.push_back({inObjectUID, inObject});
    return {number, isNew};
}

OutputValueTree::OutputValueTree(ISerializeable& inObject)
{
    DataWriterImpl writer(*this, {}, DataWriterImpl::kPurpose_KeptObject);
    // Restore hands this version to SerializeIn.
    writer.SetVersion(inObject.GetVersion());
    inObject.SerializeOut(writer);
}

void OutputValueTree::Restore(ISerializeable& ioObject) const
{
    InputValueTree tree;
    ToInputValue(*this, tree);
    DataReaderImpl reader(tree);
    ioObject.SerializeIn(reader.GetVersion(), reader);
}

ValueArena& OutputValueTree::GetArena(UInt32 inDepth)
{
    // Depth 0 is the tree's own arena and depth n is mObjectArenas[n - 1]. Asking for depth 3
    // first creates three. They are held by pointer, so references given out stay valid when the
    // vector grows.
    if (inDepth == 0) return mArena;
    while (mObjectArenas.size() < inDepth) mObjectArenas.push_back(std::make_unique<ValueArena>());
    return *mObjectArenas[inDepth - 1];
}
}
