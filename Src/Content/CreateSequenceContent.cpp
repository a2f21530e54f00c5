/*
 * Makes a content that plays the picture or sound of a sequence, as long as the whole sequence.
 */
#include "AudioSequenceContent.h"
#include "VideoSequenceContent.h"
#include <CV/Sequence/ITrackGroup.h>

namespace CV {

IContentRef CreateSequenceContent(const Guid& inMediaType, const ISourceFactoryRef& inSourceFactory,
                                  const ISequenceRef& inSequence)
{
    QELCORE_ASSERT(inSequence != NULL, "There is no sequence to make a content of.");
    // Without a track group of this type the caller gets an empty reference, before SetTarget
    // could refuse the sequence by its contract.
    if (!inSequence || !inSequence->GetTrackGroup(inMediaType)) return {};
    const SequenceContentRef content = inMediaType == kMediaType_Video
                                           ? SequenceContentRef(MakeObject<VideoSequenceContent>())
                                           : SequenceContentRef(MakeObject<AudioSequenceContent>(inSourceFactory));
    content->SetTarget(inSequence);
    content->SetOriginalDuration(inSequence->GetEnd());
    return content;
}

}
