/*
 * Implements the project item that stands for a file and holds little more than its path. The
 * factory makes it, sets the path and derives the name from it; Serialize stores the path and
 * leaves the rest to ProjectItem.
 */
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <Core/CreatableClass.h>
#include <Project/ProjectItemActions.h>
#include <UlvoFoundation/Path.h>
#include <Utils/ExpectVersion.h>

namespace CV {

class FileProjectItem : public IFileProjectItem, public ProjectItemActions, public ISerializeable {
    ULVO_WEAK_OBJECT(FileProjectItem, IFileProjectItem, ProjectItemActions, ISerializeable)
public:
    UTF16String GetFullPath() const override { return mFullPath; }
    void SetFullPath(const UTF16String& inPath) override { mFullPath = inPath; }
    ProjectItemType GetType() const override { return kProjectItemType_File; }
    // The copy is built from the path alone, so its name is derived from the path again.
    IProjectItemRef Clone() const override { return ProjectItemFactory::CreateFileProjectItem(mFullPath); }
    static constexpr StoredClass kStored{"FileProjectItem", kFileProjectItemClassID, 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    UTF16String mFullPath;
};
CV_CREATABLE_CLASS(FileProjectItem)

IProjectItemRef ProjectItemFactory::CreateFileProjectItem(const UTF16String& inFilePath)
{
    const auto item = MakeObject<FileProjectItem>();
    item->SetFullPath(inFilePath);
    item->SetName(Ulvo::PathUtils::GetFullFilePart(inFilePath));
    return item;
}

void FileProjectItem::Serialize(StoredPart& ioPart)
{
    ExpectVersion(ioPart.GetVersion(), GetVersion());
    // The path comes before what ProjectItem stores; reading and writing share this order.
    ioPart.Value("FullPath", mFullPath);
    ProjectItem::Serialize(ioPart);
}

}
