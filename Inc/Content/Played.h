#pragma once
#include <CV/Content/IContent.h>
#include <CV/Media/IMedia.h>
#include <CV/Sequence/ISequence.h>
#include <Core/Node.h>
#include <algorithm>

namespace CV {

/// The media that a content plays. Empty if it plays a sequence or nothing, and for an empty reference.
inline IMediaRef GetPlayedMedia(const IContentRef& inContent)
{
    const IMediaContentRef mediaContent(inContent);
    return mediaContent ? mediaContent->GetMedia() : IMediaRef();
}

/// Whether a clip plays the media as its own, and not as a proxy. A clip that only an undo knows counts too.
inline bool IsFootage(const IMediaRef& inMedia)
{
    const NodeRef node(inMedia);
    return node && std::ranges::any_of(node->GetParents(), [&](const NodeRef& inParent) {
               return GetPlayedMedia(IContentRef(inParent)) == inMedia;
           });
}

/// The sequence that a content plays. Empty if it plays a media or nothing, and for an empty reference.
inline ISequenceRef GetPlayedSequence(const IContentRef& inContent)
{
    const ISequenceContentRef sequenceContent(inContent);
    return sequenceContent ? sequenceContent->GetSequence() : ISequenceRef();
}

}
