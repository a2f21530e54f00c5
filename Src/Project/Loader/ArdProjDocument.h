#pragma once
#include "Scanner.h"
#include "Structure.h"
#include <CV/Core/ISerializeable.h>
#include <CV/Sequence/ISequence.h>
#include <CVObjectRegistry.h>
#include <Core/WaitingElements.h>
#include <map>
#include <memory>
#include <vector>

namespace CV::ProjectLoader {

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
    void RegisterStructure(std::string_view inName, std::unique_ptr<Structure> inStructure)
    {
        mStructures.emplace(inName, std::move(inStructure));
    }
    void BuildStructure(); // lets each one declare its items
    // Where the object of this element belongs; null: it is no object, or kept in stored form.
    ObjectRegistry* FindRegistry(const Tag& inTag);
    ValueArena mArena;
    ElementNames mNames;
    WaitingElements mWaitingElements{mNames};
    ObjectRegistry mRegistry{mWaitingElements};
    Scanner* mScanner = nullptr;                                        // one for the whole load
    std::map<std::string_view, std::unique_ptr<Structure>> mStructures; // the structure map
    ObjectOwner* mOwner = nullptr;
    std::vector<ISequenceRef> mSequences; // all that were read
    bool mHasProject = false;
    UInt32 mDepth = 0; // of elements with parts
};

}
