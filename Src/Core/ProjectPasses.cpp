/*
 * Carries the save and load passes through the parts of a project. A pass marks the object in its
 * context before going down, so an object reached by several ways is handled once and a cycle
 * ends. PrepareSave and CompleteLoad then send the pass on to the parts that VisitParts names.
 */
#include <CV/Corvel/Corvel.h>
#include <CV/FileCache/IFileCache.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <Core/ProjectPasses.h>

namespace CV {

void ProjectPasses::PreProcessSave(PreProcessContext& ioContext)
{
    if (!ioContext.MarkObjectAsVisited(*this)) PrepareSave(ioContext);
}

void ProjectPasses::CountPostProcessLoadObjects(PostProcessObjectSet& ioObjects)
{
    // No number is added up here: the set of marked objects is the result.
    if (ioObjects.MarkObjectAsVisited(*this)) return;
    VisitParts(PartVisitor([&ioObjects](IProjectPasses& inPart) { inPart.CountPostProcessLoadObjects(ioObjects); }));
}

void ProjectPasses::PostProcessLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    QELCORE_REQUIRE(inLoadSupport != NULL);
    if (!ioContext.MarkObjectAsVisited(*this)) CompleteLoad(inLoadSupport, ioContext);
}

void ProjectPasses::PrepareSave(PreProcessContext& ioContext)
{
    VisitParts(PartVisitor([&ioContext](IProjectPasses& inPart) { inPart.PreProcessSave(ioContext); }));
}

void ProjectPasses::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    VisitParts(PartVisitor([&](IProjectPasses& inPart) { inPart.PostProcessLoad(inLoadSupport, ioContext); }));
}

void KeepFile(const PreProcessContext& inContext, const UTF16String& inFilePath)
{
    const IFileCacheRef fileCache = GetCorvel()->GetFileCache();
    // Tag 0 shares the file as deletable; other tags mark it as not to be deleted under that tag.
    if (inContext.mDeletionTag == 0) fileCache->ShareDeletableFile(inContext.mKey, inFilePath);
    else fileCache->TagForNonDelete(inContext.mKey, inFilePath, static_cast<UInt32>(inContext.mDeletionTag));
}

}
