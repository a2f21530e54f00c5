/*
 * Walks bin trees down to their clip items and finds the media and sequences behind them.
 * VisitClipItems does the recursion, and the other walks build on it, while GetPlayedParts looks
 * into a single master clip. CommitWithSound uses both to wrap an edit in two steps that bring the
 * sound up to date after the edit and after its undo. GetSequencesBehind goes further and follows
 * sequences nested in sequences.
 */
#include "ClipItems.h"
#include <CV/Clip/IClip.h>
#include <CV/Clip/IMasterClip.h>
#include <CV/Content/IContent.h>
#include <CV/Media/IMedia.h>
#include <CV/Sequence/ISequence.h>
#include <Content/Played.h>
#include <Core/Action.h>
#include <Core/DoUnlessShort.h>
#include <Media/IMediaPrivate.h>
#include <Sequence/Sequence.h>
#include <Sequence/Track/ClipTrack.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <algorithm>
#include <set>
#include <utility>

namespace CV {

void VisitClipItems(const ProjectItemList& inItems, const std::function<void(const IClipProjectItemRef&)>& inVisit)
{
    for (const IProjectItemRef& item : inItems) {
        if (item->GetType() == kProjectItemType_Clip) {
            const IClipProjectItemRef clipProjectItem(item);
            QELCORE_ASSERT(clipProjectItem != NULL);
            // Items without a master clip are passed over here, so visitors never get a null one.
            if (clipProjectItem->GetMasterClip()) inVisit(clipProjectItem);
        } else if (const IProjectItemContainerRef bin(item); bin) {
            ProjectItemList items;
            bin->GetItems(items);
            VisitClipItems(items, inVisit);
        }
    }
}

void VisitMasterClips(const ProjectItemList& inItems, const std::function<void(const IMasterClipRef&)>& inVisit)
{
    VisitClipItems(inItems, [&](const IClipProjectItemRef& inItem) { inVisit(inItem->GetMasterClip()); });
}

template <class T> static void AddOnce(std::vector<InterfaceRef<T>>& ioParts, const InterfaceRef<T>& inPart)
{
    // Drops null parts and repeats. The linear search keeps the order of first appearance, which a
    // set would lose.
    if (inPart && std::find(ioParts.begin(), ioParts.end(), inPart) == ioParts.end()) ioParts.push_back(inPart);
}

PlayedParts GetPlayedParts(const IMasterClipRef& inMasterClip)
{
    PlayedParts parts;
    const UInt32 count = inMasterClip->GetClipCount(kMediaType_Any);
    for (UInt32 index = 0; index < count; ++index) {
        const IClipRef clip = inMasterClip->GetClip(kMediaType_Any, index);
        // A missing clip gives empty content. Both casts below then yield null, and nothing is
        // added.
        const IContentRef content = clip ? clip->GetContent() : IContentRef();
        if (const IMediaContentRef mediaContent(content); mediaContent) AddOnce(parts.mMedia, mediaContent->GetMedia());
        if (const ISequenceContentRef sequenceContent(content); sequenceContent)
            AddOnce(parts.mSequences, sequenceContent->GetSequence());
    }
    return parts;
}

namespace {
using MediaSet = std::set<IMediaPrivateRef>;

void ConformSound(const MediaSet& inMedia)
{
    for (const IMediaPrivateRef& media : inMedia) {
        // Asked when the step runs, not when it is made, so one function serves both directions.
        // After a deletion the media may have no root and is told that it was removed; after the
        // undo it has one again, and conforming starts.
        const bool isInProject = INodePrivateRef(media)->GetRootNode() != nullptr; // maybe by other items or clips
        // A renderer converts what it needs.
        DoUnlessShort([&] { isInProject ? media->StartAudioConform() : media->OnRemoveFromProject(); });
    }
}
struct ConformAfterUndo {
    MediaSet mMedia;
    void Do() {}
    void Undo() { ConformSound(mMedia); }
};
struct ConformAfterEdit {
    MediaSet mMedia;
    void Do() { ConformSound(mMedia); }
    void Undo() {}
};
}

void CommitWithSound(const ProjectItemList& inItems, const std::function<void()>& inEdit,
                     const ITransactionRef& inTransaction)
{
    MediaSet allMedia;
    VisitMasterClips(inItems, [&](const IMasterClipRef& inMasterClip) {
        for (const IMediaRef& media : GetPlayedParts(inMasterClip).mMedia) allMedia.emplace(media);
    });
    // Undo runs backwards, so the step added first is undone last, when the edit itself is already
    // undone. Doing gives: nothing, edit, conform. Undoing gives: nothing, edit taken back,
    // conform.
    AddStep(inTransaction, ConformAfterUndo{allMedia});
    inEdit();
    AddStep(inTransaction, ConformAfterEdit{std::move(allMedia)});
}

static void AddSequencesInside(const SequenceRef& inSequence, std::set<ISequenceRef>& ioMet,
                               std::vector<ISequenceRef>& ioSequences)
{
    // The insertion into ioMet succeeds once for a sequence. This keeps the list free of repeats,
    // and also ends the search if sequences were to contain each other.
    for (const auto& [mediaType, trackGroup] : inSequence->GetTrackGroups())
        for (const ClipTrackRef& track : trackGroup->GetClipTrackList())
            for (const ClipTrackItemRef& item : track->GetClipItems())
                if (const ISequenceRef inside = GetPlayedSequence(item->GetClip()->GetContent());
                    inside && ioMet.insert(inside).second)
                    ioSequences.push_back(inside);
}

SequencesBehindItems GetSequencesBehind(const ProjectItemList& inItems)
{
    SequencesBehindItems found;
    std::set<ISequenceRef> met;
    VisitMasterClips(inItems, [&](const IMasterClipRef& inMasterClip) {
        for (const ISequenceRef& sequence : GetPlayedParts(inMasterClip).mSequences)
            if (met.insert(sequence).second) found.mSequences.push_back(sequence);
    });
    // Has to be read before the loop below appends nested sequences, as it marks where those
    // played by the items end.
    found.mPlayedCount = found.mSequences.size();
    // The list grows while it is walked, so it is indexed; iterators would not survive the
    // appending. If items play A and B, A holds B and C, and C holds D, it starts as [A, B] with a
    // count of 2. A adds C, B adds nothing, C adds D, and the result is [A, B, C, D].
    for (std::size_t next = 0; next < found.mSequences.size(); ++next)
        if (const SequenceRef sequence(found.mSequences[next]); sequence)
            AddSequencesInside(sequence, met, found.mSequences);
    return found;
}

}
