#pragma once
#include <CV/Content/IContent.h>
#include <CV/Media/IMedia.h>
#include <CV/Sequence/ISequence.h>

namespace CV {

/// The media that a content plays. Empty if it plays a sequence or nothing, and for an empty reference.
inline IMediaRef GetPlayedMedia(const IContentRef& inContent)
{
    const IMediaContentRef mediaContent(inContent);
    return mediaContent ? mediaContent->GetMedia() : IMediaRef();
}

/// The sequence that a content plays. Empty if it plays a media or nothing, and for an empty reference.
inline ISequenceRef GetPlayedSequence(const IContentRef& inContent)
{
    const ISequenceContentRef sequenceContent(inContent);
    return sequenceContent ? sequenceContent->GetSequence() : ISequenceRef();
}

}
