#pragma once
#include "Event.h"
#include "Tag.h"
#include <CVObject.h>
#include <Core/FlatMap.h>
#include <Core/ValueText.h>
#include <string>

namespace CV::ProjectLoader {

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
    // 1: the whole element has been read. A model object gives none.
    virtual Result Parse(const Tag& inTag, Object*& outObject);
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

}
