/*
 * Collects what happened to plug-ins while a project was loaded. AddEntry sorts entries into two
 * lists by whether they carry optional data, and GetEntries copies out one list.
 */
#include <CV/Project/ProjectLog.h>

namespace CV {

ProjectLoadLogEntry::ProjectLoadLogEntry(Result inResult, const ImmutableString& inPluginMatchName)
    : mResult(inResult), mPluginMatchName(inPluginMatchName)
{
}

ProjectLoadLogEntry::ProjectLoadLogEntry(Result inResult, const ImmutableString& inPluginMatchName,
                                         const OptionalLoadLogData& inData)
    : mResult(inResult), mPluginMatchName(inPluginMatchName), mData(inData)
{
}

Result ProjectLoadLogEntry::GetResult() const { return mResult; }
ImmutableString ProjectLoadLogEntry::GetPluginMatchName() const { return mPluginMatchName; }
bool ProjectLoadLogEntry::HasOptionalData() const { return mData.has_value(); }
void ProjectLoadLogEntry::GetOptionalData(OptionalLoadLogData& outData) const
{
    // An entry without data yields a default one, so HasOptionalData must be asked to tell the two
    // apart.
    outData = mData.value_or(OptionalLoadLogData());
}

ProjectLog::ProjectLog(const UTF16String& inName) : mName(inName) {}
UTF16String ProjectLog::GetName() const { return mName; }
void ProjectLog::AddEntry(const ProjectLoadLogEntry& inEntry)
{
    mEntries[inEntry.HasOptionalData() ? kList_WithOptionalData : kList_WithoutOptionalData].push_back(inEntry);
}

bool ProjectLog::GetEntries(UInt32 inList, std::vector<ProjectLoadLogEntry>& outEntries) const
{
    // On false, for an unknown or empty list, outEntries keeps its old content; on true it is
    // replaced, not extended.
    if (inList > kList_WithoutOptionalData || mEntries[inList].empty()) return false;
    outEntries = mEntries[inList];
    return true;
}

}
