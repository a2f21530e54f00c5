/*
 * Answers cutlist requests by handing this object to the cutlist factory as provider, under the
 * Corvel lock. Both variants for preview files forward to the plain request and so give the same
 * list.
 */
#include <CV/Corvel/Corvel.h>
#include <UlvoFoundation/CriticalSection.h>
#include <UlvoFoundation/Object.h>
#include <Video/SourceCutlistProvider.h>

namespace CV {

Result SourceCutlistProvider::GetRenderableCutlist(ZB::IRenderableCutlistRef& outCutlist, bool inCreate)
{
    // Emptied first, so that a caller's earlier list does not survive when there is no factory.
    outCutlist.Clear();
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    const ZB::IRenderableCutlistFactoryRef factory = ZB::GetCutlistFactory();
    return factory ? factory->CreateCutlist(UlvoUnknownRef(this), outCutlist) : ZB::kResult_NoCutlistFactory;
}

Result SourceCutlistProvider::GetRenderableCutlistWithPreviewFiles(ZB::IRenderableCutlistRef& outCutlist, bool inCreate)
{
    return GetRenderableCutlist(outCutlist, inCreate);
}

Result SourceCutlistProvider::GetRenderableCutlistWithAlphaCorrectPreviewFiles(ZB::IRenderableCutlistRef& outCutlist,
                                                                               bool inCreate)
{
    return GetRenderableCutlist(outCutlist, inCreate);
}

}
