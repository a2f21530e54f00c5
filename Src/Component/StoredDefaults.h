#pragma once
#include <CV/Core/Types.h>
#include <Component/ComponentChain.h>
#include <Zephyrbase/AudioChannels.h>
#include <functional>
#include <vector>

namespace CV {
class OutputValueTree;

/// What a document would hold of each component.
using StoredComponents = std::vector<ObjectPtr<const OutputValueTree>>;

/// All that decides which components the host's factory makes for a flag of a chain.
struct DefaultKind {
    bool mIsVideo = false;
    UInt32 mFlag = 0;
    ZB::AudioChannelType mChannelType = ZB::kAudioChannelType_None;
    ZB::AudioChannelLayout mChannelLayout{};
    FrameRate mFrameRate{};
    bool operator==(const DefaultKind&) const = default;
};

/// Calls inMake once, and keeps what it makes for as long as the host's factory is registered. Without a factory the
/// list is empty.
ObjectPtr<const StoredComponents> GetStoredDefaults(const DefaultKind& inKind,
                                                    const std::function<std::vector<PlacedComponent>()>& inMake);
void ForgetStoredDefaults();
bool HasDefaultFactory(bool inIsVideo);

/// Whether a document would hold the same of the component, but for what only tells one object from another.
bool IsStoredAs(const IComponentRef& inComponent, const OutputValueTree& inStored);
}
