/*
 * Passes plugin dependencies between stored projects and effects of the host, and logs effects
 * that are missing. Calls into an effect go through TryEffect.
 */
#include <CV/Project/IProjectLoadSupport.h>
#include <Utils/HostEffect.h>
#include <Utils/PluginDependencyRegistry.h>

namespace CV {

void SerializeEffectDependencies(StoredPart& ioPart, const UlvoUnknownRef& inEffect,
                                 PluginDependencyMap& ioDependencies)
{
    const Deprecated::IPluginDependencyRef effect(inEffect);
    // The effect fills a map of its own, so a call that fails halfway leaves ioDependencies
    // intact, and that is then written instead. On reading, hasTold is false and the stored
    // entries land in ioDependencies.
    PluginDependencyMap told;
    const bool hasTold = ioPart.IsWriting() && effect && TryEffect([&] { effect->GetPluginDependencies(told); });
    Utils::SerializePluginDependencies(ioPart, hasTold ? told : ioDependencies);
}

void RestoreEffectDependencies(const UlvoUnknownRef& inEffect, const PluginDependencyMap& inDependencies,
                               const IProjectLoadSupportRef& inLoadSupport, const UTF16String& inName)
{
    const Deprecated::IPluginDependencyRef effect(inEffect);
    if (!effect) return;
    TryEffect([&] {
        effect->SetPluginDependencies(inDependencies);
        // An effect that offers no registry is fine: AppendMissingDependencies returns at once on
        // a null one.
        Utils::AppendMissingDependencies(inLoadSupport->GetLoadStatus(), IPluginDependencyRegistryRef(inEffect),
                                         inName);
    });
}

void LogMissingEffect(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext, Result inResult,
                      const ImmutableString& inMatchName)
{
    if (const IProjectLoadStatusRef status = inLoadSupport->GetLoadStatus())
        status->AddLogEntry(ioContext.GetNamedLogTitle(), ProjectLoadLogEntry(inResult, inMatchName));
}

void ReportEffectFailure() { QELCORE_ASSERT(false, "An effect of the host has failed. The work goes on without it."); }

}
