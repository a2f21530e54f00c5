/*
 * Answers questions about the picture format by passing them to the video part, or with a plain
 * default if there is none.
 */
#include <CV/Video/IVideoSegments.h>

namespace CV {

// The part needs its own answer; handing back this same object would recurse without end.
ParamRect IVideoSegments::GetFrameRect() const
{
    const IVideoSegmentsRef part = GetVideoPart();
    return part ? part->GetFrameRect() : ParamRect();
}

PixelAspectRatio IVideoSegments::GetPixelAspectRatio() const
{
    const IVideoSegmentsRef part = GetVideoPart();
    return part ? part->GetPixelAspectRatio() : PixelAspectRatio();
}

FieldType IVideoSegments::GetFieldType() const
{
    const IVideoSegmentsRef part = GetVideoPart();
    return part ? part->GetFieldType() : qelmediatypes::kFieldType_Progressive;
}

FrameRate IVideoSegments::GetFrameRate() const
{
    const IVideoSegmentsRef part = GetVideoPart();
    return part ? part->GetFrameRate() : FrameRate();
}

}
