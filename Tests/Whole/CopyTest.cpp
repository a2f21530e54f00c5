/*
 * Checks that cloning a project item keeps what the item stores. A whole project is saved to text,
 * opened once as it is and then once for each numbered change of values, and the items under its
 * root are compared with their clones. Both sides go through the serializer into trees, which are
 * walked side by side from the entry "Object". Fields that differ gather over all the rounds, and
 * those that a copy may have otherwise are left out of the report at the end.
 */
#include "TestWholeProject.h"
#include <Core/DataWriterImpl.h>
#include <Core/InputValue.h>
#include <qelcore/TestReports.h>
#include <sstream>

namespace CV {
namespace {

/// By their section or class: "Track/IsMuted".
using Fields = std::map<std::string, std::string>;

/// What a document says of an object, and of all that it refers to.
class StoredObject {
public:
    // Writes the object together with what it refers to, turns the output into an input tree, and
    // files the composites at the root under their object IDs. FindPart needs this index to follow
    // a reference, so it has to be complete before a comparison starts.
    explicit StoredObject(const UlvoUnknownRef& inObject)
    {
        DataWriterImpl(mWritten).WriteObject("Object", ISerializeableRef(inObject));
        ToInputValue(mWritten, mTree);
        mTree.mRoot.ForEachValue([&](const InputValueBase& inValue, SInt32) {
            if (const CompositeInputValue* const object = FindPart(inValue); object && object->GetIDs())
                mObjects.emplace(object->GetIDs()->mObjectID, object);
        });
    }

    /// Adds each field that says something else in the copy.
    void FindLost(const StoredObject& inCopy, Fields& ioLost) const
    {
        std::set<const CompositeInputValue*> seen;
        // The lambda gets itself as its first argument, since it can't call itself by name. The
        // return type is spelled out because a recursive call comes before one could be deduced.
        const auto compare = [&](const auto& inCompare, const CompositeInputValue& inPart,
                                 const CompositeInputValue& inCopied) -> void {
            // Objects may refer to each other in a circle or be reached by several ways. Each part
            // of the source is compared at its first visit, which also ends the recursion.
            if (!seen.insert(&inPart).second) return;
            inPart.ForEachValue([&](const InputValueBase& inValue, SInt32 inIndex) {
                // A negative index marks a value that is found by its key; the others are list
                // entries, which are matched by position.
                const InputValueBase* const copied =
                    inIndex < 0 ? inCopied.FindValue(inValue.GetKey()) : inCopied.GetNthIndexedValue(inIndex);
                const CompositeInputValue* const part = FindPart(inValue);
                const CompositeInputValue* const copiedPart = copied ? inCopy.FindPart(*copied) : nullptr;
                // The walk goes down only if both sides have an object here. If the copy lacks it,
                // the texts below differ instead, as in "an object became nothing".
                if (part && copiedPart) return inCompare(inCompare, *part, *copiedPart);
                const std::string text = GetText(inValue), copiedText = copied ? GetText(*copied) : "nothing";
                if (text != copiedText)
                    ioLost.emplace(std::string(inPart.GetKey()) + '/' + std::string(inValue.GetKey()),
                                   text + " became " + copiedText);
            });
        };
        compare(compare, *FindPart(*mTree.mRoot.FindValue("Object")),
                *inCopy.FindPart(*inCopy.mTree.mRoot.FindValue("Object")));
    }

private:
    /// Null for a value.
    const CompositeInputValue* FindPart(const InputValueBase& inValue) const
    {
        switch (inValue.GetType()) {
        case kInputValueType_Atomic:
        case kInputValueType_Binary: return nullptr;
        case kInputValueType_Composite: return static_cast<const CompositeInputValue*>(&inValue);
        case kInputValueType_ObjectRef:
        case kInputValueType_IndexedObjectRef:
            return mObjects.at(static_cast<const ObjectRefInputValue&>(inValue).mObjectID);
        default: return mTree.mEntries.at(static_cast<const UniqueObjectRefInputValue&>(inValue).mObjectUID).mValue;
        }
    }
    static std::string GetText(const InputValueBase& inValue)
    {
        if (inValue.GetType() == kInputValueType_Binary) {
            const ZB::BinaryData& data = static_cast<const BinaryInputValue&>(inValue).mData;
            return {data.GetData(), data.GetData() + data.GetSize()};
        }
        if (inValue.GetType() != kInputValueType_Atomic) return "an object";
        const std::string text(static_cast<const AtomicInputValue&>(inValue).GetText());
        // A clone has IDs of its own, so a text that makes a GUID other than the empty one counts
        // as "an ID" on both sides. Other text is compared as it is.
        return Guid(text) == Guid() ? text : "an ID";
    }

    OutputValueTree mWritten;
    InputValueTree mTree;
    std::map<UInt32, const CompositeInputValue*> mObjects;
};

/// Changes one value of each object: the one with this number.
std::string ChangeValues(const std::string& inText, int inNumber)
{
    std::istringstream lines(inText);
    std::string text;
    int number = 0;
    for (std::string line; std::getline(lines, line); text += line + '\n') {
        const auto has = [&](const char* inPart) { return line.find(inPart) != line.npos; };
        if (has(" ClassID=")) number = 0;
        // What must agree with other values, or with a checksum, stays.
        if (has("ChannelType>") || has("ChannelLayout>") || has("Checksum=")) continue;
        const std::size_t start = line.find('>') + 1, end = line.rfind("</");
        // The counter comes last in the condition, so lines without a value on them don't use up a
        // number. An empty element such as <A></A> does count, with start and end both 3.
        if (end == line.npos || end < start || ++number != inNumber) continue;
        const std::string value = line.substr(start, end - start);
        const std::size_t digit = value.find_last_of("0123456789");
        // The new value keeps its kind, so that the document can still be read: 25 becomes 24, 10
        // becomes 11, and "beach" becomes "beachx". In a list of numbers the last digit is the one
        // that changes.
        if (value == "true") line.replace(start, value.size(), "false");
        else if (value == "false") line.replace(start, value.size(), "true");
        else if (digit == value.npos) line.insert(end, "x");
        else line[start + digit] = value[digit] == '0' ? '1' : static_cast<char>(value[digit] - 1);
    }
    return text;
}

/// What a copy has otherwise than its source.
const std::set<std::string> kOwnOfEach = {
    // Numbers
    "AudioTrack/NextPannerID", "Component/ID", "Sequence/ID", "VideoComponentChain/SeqID",
    "VideoFilterComponent/SequenceID", "VideoTransitionTrackItem/SequenceID",
    // What belongs to the place or the use of the source
    "AudioClipTrack/PreviewItems", "AudioClipTrack/RecordChannel", "AudioFilterComponent/FilterPreset",
    "AudioSequenceSource/AudioPreview", "AudioStream/ConformedAudioPath", "MasterClip/ChildClipIDs",
    "MasterClip/WaitingClips", "Sequence/DVDLayoutTree",
    // What follows from other values, which a changed document contradicts
    "AudioComponent/FrameRate", "AudioTrack/MutedBySolo", "DVDMarker/First", "Markers/LastMetadataState",
    "ProjectItem/Name"};

class CopyTest : public testing::Test {
protected:
    IProjectRef Open(const std::string& inText) const
    {
        IProjectRef project;
        GetCorvel()->LoadProject(mHost.GetFolder().Write("Film.vqproj", inText), {}, project);
        if (!project) return {};
        project->PostProcessLoad(mHost.MakeLoadSupport(project), {});
        Settle(project);
        return project;
    }

    TestReports mReports; // of documents that contradict themselves
    const StartedLibrary mLibrary;
    const WholeHost mHost;
};

// Every stored field needs a line in its class's CopyInit. One that documents leave out while it has its default is only
// found here if WholeProject gives it another value.
TEST_F(CopyTest, HasAllThatItsSourceStores)
{
    std::string text;
    WholeProject::Build(mHost)->Save({}, text);
    Fields lost;
    // Number 0 matches no value, as counting starts at 1, so the first round takes the document
    // unchanged. The loop ends at the first number that no object reaches, where the text comes
    // back as it was.
    for (int number = 0; number == 0 || ChangeValues(text, number) != text; ++number) {
        const IProjectRef project = Open(ChangeValues(text, number));
        ASSERT_TRUE(project) << number;
        for (const IProjectItemRef& item : GetItems(project->GetRootProjectItem()))
            StoredObject(UlvoUnknownRef(item)).FindLost(StoredObject(UlvoUnknownRef(item->Clone())), lost);
    }
    for (const auto& [field, change] : lost)
        if (!kOwnOfEach.contains(field)) ADD_FAILURE() << field << ": " << change;
}

}
}
