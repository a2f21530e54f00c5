#pragma once
#include "Shot.h"
#include <CV/CV.h>
#include <Zephyrbase/Cutlist.h>

/// Makes the cut lists of sequences, for a renderer that asks FindPictures what to draw.
class PictureFactory : public ZB::IRenderableCutlistFactory {
    ULVO_OBJECT(PictureFactory, ZB::IRenderableCutlistFactory)
public:
    CV::Result CreateCutlist(Unknown inSource, ZB::IRenderableCutlistRef& outCutlist) override;
};

/// The frames to draw at a time, from the lowest track up. Any thread may ask.
Shots FindPictures(const ZB::IRenderableCutlistRef& inCutlist, const CV::TickTime& inTime);
