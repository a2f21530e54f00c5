#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Project/IPluginDependencyRegistry.h>
#include <Core/PostProcessContext.h>

namespace Ulvo {
class UlvoUnknown;
using UlvoUnknownRef = InterfaceRef<UlvoUnknown>;
}
namespace CV {
// An effect that a host supplies (a video or audio filter, a transition) is stored as its match name and found again after a load.
// Its plug-in dependencies: written as it tells them, or as they were read; and, once it is found, given back, with a report of those that are missing.
void SerializeEffectDependencies(StoredPart& ioPart, const UlvoUnknownRef& inEffect,
                                 PluginDependencyMap& ioDependencies);
void RestoreEffectDependencies(const UlvoUnknownRef& inEffect, const PluginDependencyMap& inDependencies,
                               const IProjectLoadSupportRef& inLoadSupport, const UTF16String& inName);
void LogMissingEffect(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext, Result inResult,
                      const ImmutableString& inMatchName);
}
