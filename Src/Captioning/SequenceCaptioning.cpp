/*
 * Stores, fetches and removes captions in the properties of a sequence. The stored form decides
 * whether there are captions at all; the instance only saves reading it again, and is put there by
 * setting or by the first fetch. Setting and clearing therefore have to deal with both keys, and
 * they mark the project as dirty, while fetching does not.
 */
#include <CV/Captioning/ICaptioning.h>
#include <CV/Core/IProperties.h>
#include <CV/Project/IProject.h>
#include <CV/Sequence/ISequence.h>
#include <Core/Node.h>
#include <Utils/WholeStep.h>

// A sequence has its captions under two keys: in their stored form, and as the object that hosts are given.
namespace CV {

static const ImmutableString kStoredKey = ImmutableString::CreateStatic("CV.Sequence.CaptionData");
static const ImmutableString kInstanceKey = ImmutableString::CreateStatic("CV.Sequence.CaptionDataInstance");

static IPropertiesRef GetProperties(const ISequenceRef& inSequence)
{
    QELCORE_ASSERT(inSequence, "Captions belong to a sequence.");
    return IPropertiesRef(inSequence);
}

static void MarkProjectAsDirty(const ISequenceRef& inSequence)
{
    // A sequence whose root is no project marks nothing.
    const IProjectRef project(NodeRef(inSequence)->HoldRoot());
    if (project) project->MarkProjectAsDirty();
}

bool SetCaptioningForSequence(const ISequenceRef& inSequence, const ICaptioningRef& inCaptioning)
{
    const IPropertiesRef properties = GetProperties(inSequence);
    if (!properties) return true;
    properties->SetOpaqueUnknown(kStoredKey, inCaptioning, /*inPersistent=*/true);
    // The stored form is new from here on. If a later step fails, the old instance has to go, or
    // GetCaptioningFromSequence would still return the former captions.
    const OnFailure dropFormerInstance([&] { properties->ClearValue(kInstanceKey); });
    MarkProjectAsDirty(inSequence);
    properties->SetOpaqueUnknown(kInstanceKey, inCaptioning, /*inPersistent=*/false);
    return true;
}

ICaptioningRef GetCaptioningFromSequence(const ISequenceRef& inSequence)
{
    const IPropertiesRef properties = GetProperties(inSequence);
    if (!properties || !properties->PropertyExists(kStoredKey)) return {};
    ICaptioningRef captioning = CreateCaptioning();
    if (properties->GetOpaque(kInstanceKey, captioning)) return captioning;

    const bool isRead = properties->GetOpaque(kStoredKey, captioning);
    QELCORE_ASSERT(isRead, "The stored captions of a sequence are damaged.");
    if (!isRead) return {};
    // Later calls get this same object without reading the stored form again. It is not
    // persistent, since the stored key already holds the captions.
    properties->SetOpaqueUnknown(kInstanceKey, captioning, /*inPersistent=*/false);
    return captioning;
}

bool ClearCaptioningFromSequence(const ISequenceRef& inSequence)
{
    const IPropertiesRef properties = GetProperties(inSequence);
    if (!properties) return true;
    // Asked before the values are cleared, since afterwards the key is gone and the project would
    // not be marked.
    const bool hadCaptions = properties->PropertyExists(kStoredKey);
    properties->ClearValue(kStoredKey);
    properties->ClearValue(kInstanceKey);
    if (hadCaptions) MarkProjectAsDirty(inSequence);
    return true;
}

bool SequenceContainsCaptionData(const ISequenceRef& inSequence)
{
    const IPropertiesRef properties = GetProperties(inSequence);
    return properties && properties->PropertyExists(kStoredKey);
}

}
