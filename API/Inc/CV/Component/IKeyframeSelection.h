#pragma once
#include <CV/Core/Types.h>
#include <vector>

namespace CV {
struct KeyframeSelectionItem {
    TickTime mTime;
    TickTime mReserved;
};
class IKeyframeSelection : public UlvoUnknown { // selected keyframes of one parameter, by their times; main thread
public:
    static constexpr Guid kInterfaceID{"6B69EF5F-7C8A-4DE3-BF8D-DCBFF189FD70"};
    virtual void AddItem(const TickTime& inTime) = 0; // the keyframe within 0.0001 s
    virtual void AddAllItems() = 0;
    virtual void RemoveItem(const TickTime& inTime) = 0; // exactly this time
    virtual void RemoveAllItems() = 0;
    virtual bool ContainsItem(const TickTime& inTime) const = 0; // the keyframe within kMinKeyframeDistance
    virtual bool IsEmpty() const = 0;
    virtual IKeyframeSelectionRef Clone() const = 0;
    virtual void GetItems(std::vector<KeyframeSelectionItem>& outItems) const = 0; // ascending
    virtual IComponentParamRef GetComponentParam() const = 0;
    virtual IActionRef CreateDeleteAllAction() = 0; // both change the selection alone
    virtual IActionRef CreateSetItemTimeAction(const TickTime& inFrom, const TickTime& inTo) = 0;
};
namespace KeyframeSelectionFactory {
IKeyframeSelectionRef CreateSelection(const IComponentParamRef& inParam);
}
}
