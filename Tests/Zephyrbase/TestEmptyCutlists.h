#pragma once
#include <UlvoFoundation/Object.h>
#include <Zephyrbase/Cutlist.h>

// Makes a new, empty cut list for each source.
class TestEmptyCutlists : public ZB::IRenderableCutlistFactory {
    ULVO_OBJECT(TestEmptyCutlists, ZB::IRenderableCutlistFactory)
public:
    Ulvo::Result CreateCutlist(Unknown inSource, ZB::IRenderableCutlistRef& outCutlist) override
    {
        ++mCount;
        mSource = inSource;
        outCutlist = ZB::CreateRenderableCutlist(qelcore::utility::Guid::CreateUnique(), {});
        return Ulvo::kResult_Success;
    }

    int mCount = 0;
    Unknown mSource; // the latest
};
