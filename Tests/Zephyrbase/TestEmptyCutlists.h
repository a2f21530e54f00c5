#pragma once
#include <UlvoFoundation/Object.h>
#include <Zephyrbase/Cutlist.h>

// Makes a new, empty cut list for each source, and fails at everything else.
class TestEmptyCutlists : public ZB::IRenderableCutlistFactory {
    ULVO_OBJECT(TestEmptyCutlists, ZB::IRenderableCutlistFactory)
    using Result = Ulvo::Result;
    using TickTime = qelmediatypes::TickTime;

public:
    Result CreateCutlist(Unknown inSource, ZB::IRenderableCutlistRef& outCutlist) override
    {
        ++mCount;
        mSource = inSource;
        outCutlist = ZB::CreateRenderableCutlist(qelcore::utility::Guid::CreateUnique(), {});
        return Ulvo::kResult_Success;
    }
    Result UpdateCutlist(Unknown, const TickTime&, const TickTime&, ZB::IRenderableCutlistRef,
                         ZB::IRenderableCutlistRef&) override
    {
        return Ulvo::kResult_Unspecified;
    }
    Result CreateCutlistWithPreviews(ZB::IRenderableCutlistRef, const ZB::PreviewMap&,
                                     ZB::IRenderableCutlistRef&) override
    {
        return Ulvo::kResult_Unspecified;
    }
    Result CreateMulticamCutlist(Unknown&, Unknown, Unknown, const std::map<TickTime, Ulvo::SInt32>&, bool, bool,
                                 ZB::IRenderableCutlistRef&) override
    {
        return Ulvo::kResult_Unspecified;
    }

    int mCount = 0;
    Unknown mSource; // the latest
};
