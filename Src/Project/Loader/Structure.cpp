/*
 * Turns the elements of the file into model objects or into stored Object trees. OnStart sorts
 * each child of an element into a part, a reference or a value. A part goes through ParsePart,
 * Parse and ReadElement, which scans the children and so comes back to OnStart for them. Where the
 * document has a registry for an object, Parse creates it, reads it in from its element and
 * registers it; otherwise the stored form is attached to the parent.
 */
#include "Structure.h"
#include "ArdProjDocument.h"
#include "ElementHandler.h"
#include <CV/Core/ClassIDs.h>
#include <CV/Core/IUniqueSerializeable.h>
#include <CV/Core/SerializationErrors.h>
#include <UlvoFoundation/ClassFactory.h>
#include <Utils/ScopedValue.h>
#include <algorithm>
#include <qelcore/Debug.h>
#include <utility>

namespace CV::ProjectLoader {

// The name comes from the document's mNames, because mItems finds a structure by the address of
// its name, not by the text.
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
    // With "Clip, Track", end is 4: "Clip" is added, 6 characters are dropped and "Track" is left
    // for the next round.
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
        // Still null for an object that went into a registry, which is therefore not attached to
        // its parent.
        if (object) AttachChild(ioObject, *object);
        return result;
    }
    const bool isUnique = !inTag.mObjectRef.data();
    const std::string_view id = isUnique ? inTag.mObjectURef : inTag.mObjectRef;
    if (id.data()) {
        // A reference by UID must have the length of a GUID, and 0 is no valid object number.
        if (isUnique ? id.size() != kGuidLength : ParseNumber<UInt32>(id) == 0) return kEvent_Malformed;
        ioObject.AddReference(name, inTag.mIndex.data() ? ParseNumber<SInt32>(inTag.mIndex) : -1, id, isUnique);
    }
    const bool isBinary = inTag.mEncoding.data();
    std::string_view text = "";
    if (!inTag.mIsEmpty) {
        const Result result = mDocument.mScanner->ScanText(text);
        // Continue means that the input ended inside the value.
        if (result != kEvent_Complete) return result == kEvent_Continue ? kEvent_Malformed : result;
    }
    if (!id.data()) ioObject.AddValue(name, text, isBinary);
    return kEvent_Continue;
}

Result Structure::ParsePart(const Tag& inTag, const ElementName& inName, Object*& outObject)
{
    if (Structure* const* const item = mItems.Find(&inName)) return (*item)->Parse(inTag, outObject);
    // Its class has no structure.
    if (mDocument.FindRegistry(inTag)) return Structure(mDocument, inName, 0).Parse(inTag, outObject);
    return PropertiesObjectStructure(mDocument, inName).Parse(inTag, outObject);
}

Result Structure::Parse(const Tag& inTag, Object*& outObject)
{
    if (!inTag.mClassID.data()) return ReadElement(inTag, nullptr, outObject);
    // The text is converted only when it differs from the one this structure met last.
    if (!IsSameText(inTag.mClassID, mClassIDText)) mClassID = Guid(mClassIDText = inTag.mClassID);
    // Taken now because inTag is the scanner's own tag, which scanning the children overwrites.
    const StoredIDs ids{mClassID, Guid(inTag.mObjectUID), ParseNumber<UInt32>(inTag.mObjectID)};
    const bool isObject = ids.mObjectID != 0 || ids.mObjectUID != Guid();
    ObjectRegistry* const registry = isObject && mKind != kKind_Properties ? mDocument.FindRegistry(inTag) : nullptr;
    // The IDs are copied into the arena because the local ones end with this call, while the
    // stored object goes on.
    if (!registry) return ReadElement(inTag, isObject ? &mDocument.mArena.Make<StoredIDs>(ids) : nullptr, outObject);

    if (ids.mClassID == kProjectClassID && std::exchange(mDocument.mHasProject, true))
        throw exIllegalData(u"The document holds more than one project.");
    ISerializeableRef serializeable(Ulvo::CreateClassInstanceRef(ids.mClassID));
    QELCORE_ASSERT(serializeable != NULL);
    if (ids.mClassID == kSequenceClassID) mDocument.mSequences.emplace_back(serializeable);
    if (serializeable && ids.mObjectID == 0) {
        registry->Expect(ids.mObjectUID);
        if (const IUniqueSerializeableRef unique{serializeable}) unique->SetUniqueID(ids.mObjectUID);
    }
    const ValueArena::Mark start = mDocument.mArena.GetMark();
    // ReadElement raises mDepth by one for the children, so FindRegistry finds their depth equal
    // to this one: an object met at depth 1 has its parts at 2.
    ObjectOwner owner{serializeable, *registry, ParseNumber<UInt32>(inTag.mVersion), mDocument.mDepth + 1, {}};
    Object* object = nullptr;
    {
        const ScopedValue scope(mDocument.mOwner, &owner);
        const Result result = ReadElement(inTag, nullptr, object);
        // When the class can't be created, the element has still been read over, so scanning goes
        // on behind it.
        if (result != kEvent_Continue || !serializeable) return result;
    }
    serializeable->SerializeSelfInFromObject(*object);
    registry->Register(ids.mObjectID, ids.mObjectUID, std::move(serializeable),
                       object->HasReferences() ? object : nullptr, std::move(owner.mParts));
    // What the arena handed out since start ends here, which is why outObject stays unset for a
    // registered object.
    mDocument.mArena.Rewind(start);
    return kEvent_Continue;
}

Result Structure::ReadElement(const Tag& inTag, const StoredIDs* inIDs, Object*& outObject)
{
    // Each level of elements is a level of recursion through Scan and OnStart, so the depth has to
    // be bounded.
    if (mDocument.mDepth == kDeepestElement) throw exIllegalData(u"The elements of this document nest too deeply.");
    Object& object = mDocument.mArena.Make<Object>(mDocument.mArena, mElementName);
    object.SetHeader(ParseNumber<UInt32>(inTag.mVersion), inTag.mIndex.data() ? ParseNumber<SInt32>(inTag.mIndex) : -1,
                     inIDs);
    if (!inTag.mIsEmpty) {
        ElementHandler handler(*this, object);
        const ScopedValue depth(mDocument.mDepth, mDocument.mDepth + 1);
        const Result result = mDocument.mScanner->Scan(handler);
        // An element that the file ends in is malformed.
        if (result != kEvent_Complete) return result == kEvent_Continue ? kEvent_Malformed : result;
    }
    outObject = &object;
    return kEvent_Continue;
}

}
