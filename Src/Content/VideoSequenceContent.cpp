/*
 * Passes requests for a sequence's renderable cut lists on to the part behind it. Each of the
 * three getters hands AskSequence a pointer to the provider method of the same name and returns
 * that method's result.
 */
#include "VideoSequenceContent.h"
#include <CV/Core/Results.h>
#include <Core/CreatableClass.h>

namespace CV {

CV_CREATABLE_CLASS(VideoSequenceContent)

void VideoSequenceContent::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(1, "VideoSequenceContent");
    SequenceContent::Serialize(ioPart);
    SerializeOriginalDuration(ioPart);
}

// The call through inGet is virtual, so the part's own implementation runs. A part without the
// provider interface gives kResult_Unspecified.
Result VideoSequenceContent::AskSequence(GetCutlist inGet, ZB::IRenderableCutlistRef& outCutlist, bool inCreate) const
{
    // Cleared first, so that a failed request can't leave the caller with an earlier cut list.
    outCutlist.Clear();
    const ZB::IRenderableCutlistProviderRef picture(GetPart());
    return picture ? (picture.Get()->*inGet)(outCutlist, inCreate) : kResult_Unspecified;
}

Result VideoSequenceContent::GetRenderableCutlist(ZB::IRenderableCutlistRef& outCutlist, bool inCreate)
{
    return AskSequence(&IRenderableCutlistProvider::GetRenderableCutlist, outCutlist, inCreate);
}

Result VideoSequenceContent::GetRenderableCutlistWithPreviewFiles(ZB::IRenderableCutlistRef& outCutlist, bool inCreate)
{
    return AskSequence(&IRenderableCutlistProvider::GetRenderableCutlistWithPreviewFiles, outCutlist, inCreate);
}

Result VideoSequenceContent::GetRenderableCutlistWithAlphaCorrectPreviewFiles(ZB::IRenderableCutlistRef& outCutlist,
                                                                              bool inCreate)
{
    return AskSequence(&IRenderableCutlistProvider::GetRenderableCutlistWithAlphaCorrectPreviewFiles, outCutlist,
                       inCreate);
}

}
