/*
 * Carries a rendered preview range through a stored project: its media, its ID and the time that
 * it covers. Set fills in the fields, Serialize passes them to the stored part, and CompleteLoad
 * hands them to the preview cache once a project is loaded.
 */
#include <CV/Core/ClassIDs.h>
#include <CV/Core/StoredPart.h>
#include <CV/Video/IVideoPreviewCache.h>
#include <Core/CreatableClass.h>
#include <Media/IMediaPrivate.h>
#include <Sequence/PreviewMediaSerializer.h>
#include <UlvoFoundation/ClassFactory.h>

namespace CV {

CV_CREATABLE_CLASS(PreviewMediaSerializer)

void PreviewMediaSerializer::Set(const IMediaRef& inMedia, const Guid& inID, const TickTime& inStart,
                                 const TickTime& inEnd)
{
    mMedia = inMedia;
    mID = inID;
    mStart = inStart;
    mEnd = inEnd;
}

const StoredClass& PreviewMediaSerializer::GetStoredClass() const
{
    static constexpr StoredClass kStored{"PreviewMediaSerializer", kPreviewMediaSerializerClassID, 1};
    return kStored;
}

void PreviewMediaSerializer::Serialize(StoredPart& ioPart)
{
    // The names are the keys of the stored form, so changing one would cut the link to projects
    // that already use it.
    ioPart.Object("Media", mMedia);
    ioPart.Value("Start", mStart);
    ioPart.Value("End", mEnd);
    ioPart.Value("ID", mID);
}

void PreviewMediaSerializer::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    if (!mMedia) return;
    // The media is marked before the range is checked, so it counts as preview media even if its
    // range turns out to be damaged.
    IMediaPrivateRef(mMedia)->SetIsPreviewMedia(true);
    ProjectPasses::CompleteLoad(inLoadSupport, ioContext);
    if (mStart >= mEnd) return; // damaged: the range has to be rendered again, and the project opens all the same
    const IVideoPreviewCacheRef previewCache(Ulvo::CreateClassInstanceRef(kVideoPreviewCacheClassID));
    previewCache->AddPreviewMedia(mID, mStart, mEnd, mMedia, ioContext.GetProjectKey());
}

}
