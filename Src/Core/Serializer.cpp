/*
 * Saves objects to XML, loads them back and clones them, with a tree of values as the middle step.
 * Saving fills an OutputValueTree from the object and then writes it to a file or a string;
 * loading parses into an InputValueTree and rebuilds the object under its key. Cloning turns the
 * one tree into the other and needs no text. Exceptions of the kinds listed in MakeSaveResult
 * become result codes for a save, while loading and cloning go through MakeLoadResult.
 */
#include <CV/Core/ClassIDs.h>
#include <CV/Core/IProgress.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/SerializationErrors.h>
#include <Core/DataReaderImpl.h>
#include <Core/DataWriterImpl.h>
#include <Core/FileDataSink.h>
#include <Core/InputValue.h>
#include <Core/LoadResult.h>
#include <Core/OutputValue.h>
#include <Core/ScopedTimingTrace.h>
#include <Core/Serializer.h>
#include <Utils/DepthLimits.h>
#include <XML/XMLParser.h>
#include <XML/XMLWriter.h>
#include <new>
#include <optional>
#include <qelcore/Debug.h>
#include <sstream>

namespace CV {
namespace {

class ProjectTrace { // a phase of a save; only projects are measured
public:
    ProjectTrace(const ImmutableString& inKey, const char* inName)
    {
        // For another key mTrace stays empty and nothing is logged. Otherwise the trace lasts as
        // long as this object, so the scope that holds it is what gets measured.
        if (std::string_view(inKey) == "Project") mTrace.emplace("CV.Serializer.SaveObject", 6, inName);
    }

private:
    std::optional<ScopedTimingTrace> mTrace;
};

void WriteToTree(const ISerializeableRef& inObject, const ImmutableString& inKey, const IProgressRef& inProgress,
                 SInt64 inStepCount, DataWriterImpl::Purpose inPurpose, OutputValueTree& outTree)
{
    // Declared before the writer so that the range is open for as long as the writer reports
    // progress.
    const ProgressRange range(inProgress, inStepCount);
    const ProjectTrace trace(inKey, "Writing project to value map");
    DataWriterImpl(outTree, inProgress, inPurpose).WriteObject(inKey, inObject);
}

// Other exceptions come from a class's own code and reach the caller.
template <class Save> Result MakeSaveResult(Save inSave)
{
    // Runs one phase of a save. An object graph that is nested too deeply comes back as
    // kResult_DocumentUnreadable, and a WriteException brings its own code.
    try {
        return inSave();
    } catch (const std::bad_alloc&) {
        return Ulvo::kResult_OutOfMemory;
    } catch (const exOperationCanceled&) {
        return kResult_Canceled;
    } catch (const exObjectsTooDeep&) {
        return kResult_DocumentUnreadable;
    } catch (const WriteException& exception) {
        return exception.mResult;
    }
}

// Looks only at the direct children of the root; a project nested deeper is not counted.
UInt32 CountProjects(const CompositeInputValue& inRoot)
{
    UInt32 count = 0;
    // A null value marks the end of the list, so the index needs no separate count.
    for (UInt32 index = 0; const InputValueBase* const value = inRoot.GetNthIndexedValue(index); ++index) {
        if (value->GetType() != kInputValueType_Composite) continue;
        // A composite may lack IDs, hence the null test before the class is compared.
        const StoredIDs* const ids = static_cast<const CompositeInputValue*>(value)->GetIDs();
        if (ids && ids->mClassID == kProjectClassID) ++count;
    }
    return count;
}

Result ReadFromTree(InputValueTree& ioTree, const ImmutableString& inKey, const IProgressRef& inProgress,
                    UlvoUnknownRef& outObject)
{
    // A document with two projects at the top is refused before an object is built from it.
    if (CountProjects(ioTree.mRoot) > 1) return kResult_DocumentUnreadable;
    ProgressRange range(inProgress, ioTree.mRoot.GetValueCount());
    UlvoUnknownRef object(DataReaderImpl(ioTree, inProgress).ReconstructObject(inKey));
    if (!object) return kResult_DocumentUnreadable;
    // The last chance to cancel. The result is handed over only after it, so outObject keeps its
    // old value on every failure above.
    if (range.Advance()) return kResult_Canceled;
    outObject.Swap(object);
    return kResult_Success;
}

template <class Parse>
Result Load(const ImmutableString& inKey, const IProgressRef& inProgress, UlvoUnknownRef& outObject, Parse inParse)
{
    const ProgressRange range(inProgress, 2);
    return MakeLoadResult([&] {
        InputValueTree tree;
        // Parser codes are translated for the caller: a missing checksum counts as a document that
        // is too old, a wrong one as unreadable. Other failures pass unchanged, and only a success
        // goes on to build the object.
        switch (const Result result = inParse(tree)) {
        case kResult_ChecksumMissing: return kResult_ObjectVersionTooOld;
        case kResult_EncodingUnknown:
        case kResult_ChecksumMismatch:
        case ZB::kResult_InvalidBase64: return kResult_DocumentUnreadable;
        default: return ResultSucceeded(result) ? ReadFromTree(tree, inKey, inProgress, outObject) : result;
        }
    });
}

}

Result Serializer::MakeTree(const UlvoUnknownRef& inObject, const ImmutableString& inKey,
                            const IProgressRef& inProgress, SInt64 inStepCount, OutputValueTree& outTree)
{
    QELCORE_REQUIRE(inObject != NULL);
    // Asks the object for the interface up front, since WriteToTree uses it without a test.
    QELCORE_REQUIRE(ISerializeableRef(inObject) != NULL);
    QELCORE_REQUIRE(!inKey.empty());
    return MakeSaveResult([&] {
        WriteToTree(ISerializeableRef(inObject), inKey, inProgress, inStepCount, DataWriterImpl::kPurpose_Text,
                    outTree);
        return kResult_Success;
    });
}

Result Serializer::WriteTree(const OutputValueTree& inTree, const ImmutableString& inKey, const UTF16String& inFilePath,
                             const IProgressRef& inProgress)
{
    return MakeSaveResult([&] {
        // A tree with 5 composites makes a range of 4 steps.
        const ProgressRange range(inProgress, inTree.mCompositeCount - 1); // the writer steps at the end of each
        const ProjectTrace trace(inKey, "Writing project value map to XML file");
        Ulvo::ReplacementFile file(inFilePath);
        // Whatever the reason Create fails for, the caller gets kResult_FileNotCreated.
        return ResultSucceeded(file.Create()) ? WriteXMLFile(inTree, file, inProgress) : kResult_FileNotCreated;
    });
}

Result Serializer::WriteTree(const OutputValueTree& inTree, const IProgressRef& inProgress, std::string& outText)
{
    return MakeSaveResult([&] {
        const ProgressRange range(inProgress, inTree.mCompositeCount - 1);
        std::ostringstream stream;
        StreamDataSink sink(stream);
        const Result result = XMLWriter(sink, inProgress).Write(inTree);
        // outText changes only on success; a failed or canceled write leaves the caller's text
        // alone. Moving the stream lets str() give up its buffer instead of copying it.
        if (ResultSucceeded(result)) outText = std::move(stream).str();
        return result;
    });
}

Result Serializer::SaveObject(const UlvoUnknownRef& inObject, const ImmutableString& inKey,
                              const UTF16String& inFilePath, const IProgressRef& inProgress, SInt64 inStepCount)
{
    QELCORE_REQUIRE(!inFilePath.empty());
    // The tree is finished before the file is created, so an object that fails to serialize, or a
    // cancel during that phase, leaves the file at this path untouched.
    OutputValueTree tree;
    const Result result = MakeTree(inObject, inKey, inProgress, inStepCount, tree);
    return ResultSucceeded(result) ? WriteTree(tree, inKey, inFilePath, inProgress) : result;
}

Result Serializer::SaveObject(const UlvoUnknownRef& inObject, const ImmutableString& inKey,
                              const IProgressRef& inProgress, SInt64 inStepCount, std::string& outText)
{
    OutputValueTree tree;
    const Result result = MakeTree(inObject, inKey, inProgress, inStepCount, tree);
    return ResultSucceeded(result) ? WriteTree(tree, inProgress, outText) : result;
}

Result Serializer::LoadObject(const UTF16String& inFilePath, const ImmutableString& inKey,
                              const IProgressRef& inProgress, UlvoUnknownRef& outObject)
{
    QELCORE_REQUIRE(!inFilePath.empty());
    QELCORE_REQUIRE(!inKey.empty());
    // The lambda is the only difference between the two overloads; checks, result codes and
    // reading are shared in Load.
    return Load(inKey, inProgress, outObject,
                [&](InputValueTree& outTree) { return XMLParser::ParseFile(inFilePath, inProgress, outTree); });
}

Result Serializer::LoadObject(const std::string& inText, const ImmutableString& inKey, const IProgressRef& inProgress,
                              UlvoUnknownRef& outObject)
{
    QELCORE_REQUIRE(!inKey.empty());
    return Load(inKey, inProgress, outObject,
                [&](InputValueTree& outTree) { return XMLParser::ParseString(inText, inProgress, outTree); });
}

Result Serializer::CloneObject(const UlvoUnknownRef& inObject, const IProgressRef& inProgress,
                               UlvoUnknownRef& outObject)
{
    QELCORE_REQUIRE(inObject != NULL);
    QELCORE_REQUIRE(ISerializeableRef(inObject) != NULL);
    return MakeLoadResult([&] {
        const ImmutableString key = ImmutableString::CreateStatic("Clone");
        const NodeRef node(inObject);
        // Nodes are counted only if someone watches the progress. An object that is not a node
        // gives 0 steps.
        const auto stepCount =
            static_cast<SInt64>(inProgress && node ? node->GetSubtreeNodeCount(/*inDocumentOnly=*/true) : 0);
        OutputValueTree output; // complete before the host hears of it, and may edit
        WriteToTree(ISerializeableRef(inObject), key, {}, /*inStepCount=*/0, DataWriterImpl::kPurpose_Any, output);
        // Writing ran without progress, so all its steps are reported here at once: for 40 nodes,
        // a range of 40 moves by 40. The temporary range ends with this statement, before
        // ReadFromTree opens its own.
        if (ProgressRange(inProgress, stepCount).Advance(stepCount)) return kResult_Canceled;
        InputValueTree input;
        ToInputValue(output, input);
        return ReadFromTree(input, key, inProgress, outObject);
    });
}
}
