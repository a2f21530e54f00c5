#pragma once
#include <CV/Core/Types.h>

namespace CV {
enum FilterPresetType : UInt32 { // how its keyframes go to another clip
    kFilterPresetType_Scale = 0,
    kFilterPresetType_AnchorToInPoint = 1,
    kFilterPresetType_AnchorToOutPoint = 2,
};

class IFilterPreset : public UlvoUnknown { // a copy of a component, to be used again. Hosts apply it
public:
    static constexpr Guid kInterfaceID{"8B9E8051-9AFE-43E3-821F-7CB5B382D6F3"};
    virtual UInt32 GetType() const = 0;
    virtual Guid GetMediaType() const = 0;
    virtual UTF16String GetDescription() const = 0;
    virtual UTF16String GetFilterMatchName() const = 0;
    virtual IComponentRef GetComponent() const = 0;
    virtual TickTime GetFirstKeyframeTime() const = 0; // -kTime_Max without keyframes; the last one: kTime_Max
    virtual TickTime GetLastKeyframeTime() const = 0;
    virtual TickTime GetAnchorInPoint() const = 0; // content time of the clip it was made from
    virtual TickTime GetAnchorOutPoint() const = 0;
    virtual double GetSpeed() const = 0;
    virtual IFilterPresetRef Clone() const = 0;
    virtual void
    PostProcessLoad(const IProjectLoadSupportRef& inLoadSupport) = 0; // after reading it from a file: finds its effect
};
class IFilterPresetEditor : public UlvoUnknown { // the preset answers it; sends nothing
public:
    static constexpr Guid kInterfaceID{"E362FFB2-E545-4F48-BFB3-A6B9128BBE28"};
    virtual IActionRef CreateSetTypeAction(UInt32 inType) = 0;
    virtual IActionRef CreateSetDescriptionAction(const UTF16String& inDescription) = 0;
};
namespace FilterPresetFactory {
IFilterPresetRef CreatePreset(const IClipRef& inClip, const IComponentRef& inComponent, UInt32 inType,
                              const UTF16String& inDescription);
}
}
