#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Project/IPluginDependencyRegistry.h>
#include <Core/PostProcessContext.h>
#include <new>

// What video filters, audio filters and transitions share. A host supplies them; a document holds their match names,
// by which they are found again after a load.
namespace CV {
/// Writes the plug-in dependencies that the effect tells, or ioDependencies if it is missing or tells none; reads them
/// into ioDependencies.
void SerializeEffectDependencies(StoredPart& ioPart, const UlvoUnknownRef& inEffect,
                                 PluginDependencyMap& ioDependencies);
/// Gives an effect that was found its dependencies back, and reports those whose files are missing under inName.
void RestoreEffectDependencies(const UlvoUnknownRef& inEffect, const PluginDependencyMap& inDependencies,
                               const IProjectLoadSupportRef& inLoadSupport, const UTF16String& inName);
/// Adds an entry to the log of the load, if the host keeps one.
void LogMissingEffect(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext, Result inResult,
                      const ImmutableString& inMatchName);

void ReportEffectFailure();

/// Calls into an effect where its failure must not break off a load, a save, an edit or a render. If the call throws,
/// that is reported and the answer is false. Running out of memory is not the effect's fault, and is thrown on.
template <class Call> bool TryEffect(const Call& inCall)
{
    try {
        inCall();
        return true;
    } catch (const std::bad_alloc&) {
        throw;
    } catch (...) {
        ReportEffectFailure();
        return false;
    }
}

/// TryEffect for a destructor, or for a step that has made its change already.
template <class Call> void TryEffectNoThrow(const Call& inCall) noexcept
{
    try {
        TryEffect(inCall);
    } catch (const std::bad_alloc&) {
    }
}
}
