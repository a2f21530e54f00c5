/*
 * Holds the values of a section in two lists, one by key and one by position, chained through the
 * values themselves. Insert and InsertIndexed only append; Complete then drops repeated keys and
 * builds the arrays for look-up and for access by position, so it has to run once, after the last
 * insertion and before the values are read. Convert and ToOutputValue carry whole trees between
 * this form and the output form, calling themselves for nested sections. Converted values and the
 * arrays lie in the tree's arena and their names in its mNames, so they must not be used after the
 * tree is gone.
 */
#include <CV/Core/ISerializeable.h>
#include <Core/InputValue.h>
#include <algorithm>
#include <qelcore/Debug.h>

namespace CV {

static constexpr UInt32 kManyKeys = 32; // from here on a search by halves beats a walk along the list

void CompositeInputValue::List::Append(const ElementName& inKey, InputValueBase& inValue)
{
    // Only the address is kept, so the name has to outlive the value.
    inValue.mName = &inKey;
    (mLast ? mLast->mNext : mFirst) = &inValue;
    // The link is part of the value, so a value can stand in one list only.
    mLast = &inValue;
}

void CompositeInputValue::Insert(const ElementName& inKey, InputValueBase& inValue)
{
    QELCORE_REQUIRE(!inKey.mText.empty());
    mKeyedValues.Append(inKey, inValue);
}

void CompositeInputValue::InsertIndexed(const ElementName& inKey, InputValueBase& inValue)
{
    mIndexedValues.Append(inKey, inValue);
    // Counted at once, whereas keyed values are counted in Complete, when the repeated ones are
    // gone.
    ++mIndexedCount;
}

void CompositeInputValue::Complete(ValueArena& ioArena)
{
    // next is the address of the link that led here, so a value can be taken out without knowing
    // the one before it, even at the head. mLast is not adjusted, which is why nothing may be
    // appended afterwards.
    for (InputValueBase** next = &mKeyedValues.mFirst; InputValueBase* const value = *next;) {
        // Marks the name with this section; finding the mark already there means a repeated key.
        // Of A, B, A the first two stay and the second A is unlinked. This relies on equal keys
        // sharing one ElementName, and on no second call, which could meet its own marks.
        const bool success = std::exchange(value->mName->mLastUser, this) != this;
        QELCORE_ASSERT(success);
        if (success) {
            next = &value->mNext;
            ++mKeyedCount;
        } else *next = value->mNext;
    }
    const auto makeArray = [&ioArena](const InputValueBase* inFirst, UInt32 inCount) {
        auto** const values = static_cast<const InputValueBase**>(ioArena.Allocate(inCount * sizeof(inFirst)));
        for (UInt32 index = 0; index < inCount; ++index, inFirst = inFirst->mNext) values[index] = inFirst;
        return values;
    };
    if (mIndexedCount != 0) mIndexed = makeArray(mIndexedValues.mFirst, mIndexedCount);
    // With 32 keys mKeyed stays unset and look-ups walk the list; with 33 the sorted array is
    // made. The list keeps its order either way.
    if (mKeyedCount > kManyKeys) {
        mKeyed = makeArray(mKeyedValues.mFirst, mKeyedCount);
        std::sort(mKeyed, mKeyed + mKeyedCount,
                  [](const InputValueBase* a, const InputValueBase* b) { return a->GetKey() < b->GetKey(); });
    }
}

const InputValueBase* CompositeInputValue::FindValue(std::string_view inKey) const
{
    if (mKeyed) {
        const auto end = mKeyed + mKeyedCount;
        const auto found =
            std::lower_bound(mKeyed, end, inKey, [](const InputValueBase* inValue, std::string_view inText) {
                return inValue->GetKey() < inText;
            });
        // lower_bound stops at the first key that is not less, which may be another one: among "a"
        // and "c", a search for "b" ends at "c".
        return found != end && (*found)->GetKey() == inKey ? *found : nullptr;
    }
    const InputValueBase* value = mKeyedValues.mFirst;
    while (value && value->GetKey() != inKey) value = value->mNext;
    return value;
}

const InputValueBase* CompositeInputValue::GetNthKeyedValue(UInt32 inIndex) const
{
    // The order depends on the number of keys: sorted when there is an array, otherwise as
    // inserted. An index is thus good for going through all values, not for naming one.
    if (mKeyed) return inIndex < mKeyedCount ? mKeyed[inIndex] : nullptr;
    const InputValueBase* value = mKeyedValues.mFirst;
    while (value && inIndex-- != 0) value = value->mNext;
    return value;
}

void CompositeInputValue::ForEachValue(const InputValueVisitor& inVisit) const
{
    // Walks the list and not mKeyed, so that the order of insertion survives. The -1 marks a keyed
    // value, and ToOutputValue passes it on as the index.
    for (const InputValueBase* value = mKeyedValues.mFirst; value; value = value->mNext) inVisit(*value, -1);
    for (UInt32 index = 0; index < mIndexedCount; ++index) inVisit(*mIndexed[index], static_cast<SInt32>(index));
}

static void Convert(const CompositeOutputValue& inSource, InputValueTree& ioTree, CompositeInputValue& outTarget)
{
    ValueArena& arena = ioTree.mArena;
    const auto convert = [&](const OutputValueBase& inValue) -> InputValueBase& {
        const bool isIndexed = inValue.GetIndex() != CompositeOutputValue::kKeyed;
        switch (inValue.GetType()) {
        case kOutputValueType_Atomic:
            return arena.Make<AtomicInputValue>(static_cast<const AtomicOutputValue&>(inValue).GetText());
        case kOutputValueType_Binary:
            return arena.Make<BinaryInputValue>(static_cast<const BinaryOutputValue&>(inValue).mData, 0u);
        case kOutputValueType_ObjectRef:
            return arena.Make<ObjectRefInputValue>(static_cast<const ObjectRefOutputValue&>(inValue).mObjectID,
                                                   isIndexed);
        case kOutputValueType_UniqueObjectRef:
            return arena.Make<UniqueObjectRefInputValue>(
                static_cast<const UniqueObjectRefOutputValue&>(inValue).mObjectUID, isIndexed);
        default: break;
        }
        // Whatever has no case above is taken for a section, and the cast below depends on that: a
        // new output type needs its own case.
        auto& section = arena.Make<CompositeInputValue>();
        Convert(static_cast<const CompositeOutputValue&>(inValue), ioTree, section);
        return section;
    };
    outTarget.SetVersion(inSource.GetVersion());
    // A null class ID leaves the IDs unset, which is what ToOutputValue tests for on the way back.
    if (inSource.GetIDs().mClassID != Guid()) outTarget.SetIDs(&inSource.GetIDs());
    for (const OutputValueBase* value = inSource.GetFirst(); value; value = value->GetNext()) {
        const ElementName& key = ioTree.mNames.Get(value->GetKey());
        if (value->GetIndex() == CompositeOutputValue::kKeyed) outTarget.Insert(key, convert(*value));
        else outTarget.InsertIndexed(key, convert(*value));
    }
    // Nested sections have completed themselves by now, each at the end of its own Convert.
    outTarget.Complete(arena);
}

void ToInputValue(const OutputValueTree& inTree, InputValueTree& outTree)
{
    for (const OutputValueEntry& entry : inTree.mEntries) {
        auto& value = outTree.mArena.Make<CompositeInputValue>();
        Convert(*entry.mValue, outTree, value);
        outTree.mRoot.InsertIndexed(outTree.mNames.Get(entry.mKey->mText), value);
        outTree.mEntries.emplace(entry.mObjectUID, InputValueEntry{&value, {}});
    }
    // Has to come last, since Convert completes the root and the entries must be in its list by
    // then. With two entries, they take positions 0 and 1, and the root's own indexed values start
    // at 2.
    Convert(inTree.mRoot, outTree, outTree.mRoot);
}

void ToOutputValue(const CompositeInputValue& inValue, CompositeOutputValue& outValue)
{
    outValue.SetVersion(inValue.GetVersion());
    if (inValue.GetIDs()) outValue.SetIDs(*inValue.GetIDs());
    inValue.ForEachValue([&outValue](const InputValueBase& inChild, SInt32 inIndex) {
        const std::string_view key = inChild.GetKey();
        // There is no default, so a type without a case would be left out of the output.
        switch (inChild.GetType()) {
        case kInputValueType_Atomic:
            return outValue.CreateValue(key, inIndex, static_cast<const AtomicInputValue&>(inChild).GetText());
        case kInputValueType_Binary:
            return outValue.CreateValue(key, inIndex, static_cast<const BinaryInputValue&>(inChild).mData);
        case kInputValueType_Composite:
            return ToOutputValue(static_cast<const CompositeInputValue&>(inChild),
                                 outValue.CreateSubGroup(key, inIndex));
        case kInputValueType_ObjectRef:
        case kInputValueType_IndexedObjectRef:
            return outValue.CreateValue(key, inIndex, static_cast<const ObjectRefInputValue&>(inChild).mObjectID);
        case kInputValueType_UniqueObjectRef:
        case kInputValueType_IndexedUniqueObjectRef:
            return outValue.CreateValue(key, inIndex,
                                        static_cast<const UniqueObjectRefInputValue&>(inChild).mObjectUID);
        }
    });
}
}
