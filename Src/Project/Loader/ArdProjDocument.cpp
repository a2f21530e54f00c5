/*
 * Reads a project document from a file source and answers its project object. The constructor
 * builds one structure for each entry of Structures.inc and then lets them link to each other.
 * Parse scans the file through these structures, which create and register the objects on the way,
 * and FindRegistry tells them where an object belongs. Only when the whole file has been read does
 * PostSerializeObjects run and the project get looked up.
 */
#include "ArdProjDocument.h"
#include "ElementHandler.h"
#include <CV/Core/SerializationErrors.h>
#include <Project/Project.h>
#include <qelcore/Debug.h>

namespace CV::ProjectLoader {

// Makes a class of each entry; the names behind Kind are its items, turned into one string such as
// "A, B" that AddItems takes apart.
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
#define CV_STRUCTURE(Name, ...) RegisterStructure(#Name, std::make_unique<Name>(*this));
#include "Structures.inc"
#undef CV_STRUCTURE
    // All structures must be registered by now, since declaring items looks them up by name in the
    // map.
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
    // Only direct parts of the object being read qualify: its mDepth is one more than the depth it
    // was found at.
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
        // Of the four steps of load, scanning takes three and the objects take the last; blocks
        // counts the file within scan.
        const Task scan(ioProgress, 3, 1), blocks(ioProgress, 1, ioSource.GetBlockCount());
        ioSource.SetTask(blocks.Get());
        Scanner scanner(ioSource, mNames);
        mScanner = &scanner;
        ElementHandler handler(root, document);
        const Result result = scanner.Scan(handler);
        if (result == kEvent_Canceled) return kResult_Canceled;
        if (result == kEvent_Malformed) return kResult_Unspecified;
    }
    const ObjectHandle ardentisData = document.GetObject("ArdentisData");
    QELCORE_ASSERT(ardentisData != NULL);
    if (!ardentisData) return kResult_Unspecified;
    const std::string_view projectID = ardentisData->GetReference("Project");
    QELCORE_ASSERT(!projectID.empty());
    if (projectID.empty()) return kResult_Unspecified;
    const Task objects(ioProgress, 1, 1);
    mRegistry.PostSerializeObjects(ioProgress.GetHostProgress());
    ISerializeableRef outProject;
    mRegistry.FindIDObject(projectID, outProject);
    QELCORE_ASSERT(outProject != NULL);
    if (!outProject) return kResult_Unspecified;
    if (const ProjectRef project{outProject}) project->NoteStoredSequences(mSequences);
    outObject = UlvoUnknownRef(outProject);
    return kResult_Success;
}

}
