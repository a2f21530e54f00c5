#pragma once
#include <CV/Core/Types.h>

namespace CV {
/// How the keyframes of a preset are to be laid over another clip.
enum FilterPresetType : UInt32 {
    kFilterPresetType_Scale = 0,
    kFilterPresetType_AnchorToInPoint = 1,
    kFilterPresetType_AnchorToOutPoint = 2,
};

/// A copy of an effect with its values and keyframes, and what a host needs to fit them to another clip. The host
/// applies it, for instance with IComponentChainEditor::CreatePasteFiltersAction. A preset can be stored by itself.
class IFilterPreset : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"8B9E8051-9AFE-43E3-821F-7CB5B382D6F3"};

    /// Answers a FilterPresetType.
    virtual UInt32 GetType() const = 0;
    virtual Guid GetMediaType() const = 0;
    virtual UTF16String GetDescription() const = 0;
    virtual UTF16String GetFilterMatchName() const = 0;
    /// Answers an empty reference if the preset's file held none.
    virtual IComponentRef GetComponent() const = 0;
    /// Answers -kTime_Max if there are no keyframes.
    virtual TickTime GetFirstKeyframeTime() const = 0;
    /// Answers kTime_Max if there are no keyframes.
    virtual TickTime GetLastKeyframeTime() const = 0;
    /// The in point of the clip that the preset was made from, in content time.
    virtual TickTime GetAnchorInPoint() const = 0;
    /// The out point of that clip, in content time.
    virtual TickTime GetAnchorOutPoint() const = 0;
    /// The playback speed of that clip.
    virtual double GetSpeed() const = 0;
    virtual IFilterPresetRef Clone() const = 0;
    /// Call it after reading a preset from a file: it finds the effect's filter, or logs that it is missing.
    virtual void PostProcessLoad(const IProjectLoadSupportRef& inLoadSupport) = 0;
};

/// Every preset answers it. Its actions send no messages.
class IFilterPresetEditor : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"E362FFB2-E545-4F48-BFB3-A6B9128BBE28"};

    virtual IActionRef CreateSetTypeAction(UInt32 inType) = 0;
    virtual IActionRef CreateSetDescriptionAction(const UTF16String& inDescription) = 0;
};

namespace FilterPresetFactory {
/// Copies a video or audio effect as it is now. inClip is the clip that it works on; inType is a FilterPresetType.
IFilterPresetRef CreatePreset(const IClipRef& inClip, const IComponentRef& inComponent, UInt32 inType,
                              const UTF16String& inDescription);
}
}
