#pragma once
#include <CV/Core/Types.h>
#include <Core/OutputValue.h>
#include <Core/PackedLines.h>
#include <string>
#include <vector>

namespace CV {

/// Walks through values in the order of a document and makes their lines. Throws exObjectsTooDeep for elements that no
/// reader would take.
class XMLValueIterator {
public:
    PackedLines PackRoot(const CompositeOutputValue& inRoot, ValueArena& ioArena); // what is in it

    /// Packs an object that stands in the root.
    PackedLines PackObject(const CompositeOutputValue& inObject, const ElementName& inName, ValueArena& ioArena);

private:
    void Add(const OutputValueBase& inValue, UInt32 inDepth);
    void AddComposite(const CompositeOutputValue& inValue, const ElementName& inName, UInt32 inDepth);
    void AddParts(const CompositeOutputValue& inValue, UInt32 inDepth);
    void AddBinary(const BinaryOutputValue& inValue);
    template <class ID> void AddReference(LineKind inKind, const OutputValueBase& inValue, const ID& inID);
    std::string_view Escape(std::string_view inText);
    LinePacker mLines;
    std::vector<const OutputValueBase*> mSorted; // the keyed values of the sections that are open
    std::string mText;
};
}
