#pragma once
#include <CV/Component/IComponentParam.h>
#include <CV/Core/Types.h>
#include <vector>

namespace CV {

/// One selected keyframe.
struct KeyframeSelectionItem {
    TickTime mTime;
    TickTime mReserved; // always zero
};

/// The selected keyframes of one parameter, on the main thread. It holds times and does not watch the parameter:
/// whoever moves or removes selected keyframes adds the selection's own actions to the same edit.
class IKeyframeSelection : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"6B69EF5F-7C8A-4DE3-BF8D-DCBFF189FD70"};

    /// Selects the keyframe within 0.0001 s of a time. A miss is reported, and selects nothing.
    virtual void AddItem(const TickTime& inTime) = 0;

    virtual void AddAllItems() = 0;

    /// Takes exactly this time out of the selection.
    virtual void RemoveItem(const TickTime& inTime) = 0;

    virtual void RemoveAllItems() = 0;

    /// Whether the keyframe within kMinKeyframeDistance of a time is selected.
    virtual bool ContainsItem(const TickTime& inTime) const = 0;

    virtual bool IsEmpty() const = 0;
    virtual IKeyframeSelectionRef Clone() const = 0;

    /// Lists the items, the earliest first.
    virtual void GetItems(std::vector<KeyframeSelectionItem>& outItems) const = 0;

    virtual IComponentParamRef GetComponentParam() const = 0;

    /// Empties the selection. The keyframes stay.
    virtual IActionRef CreateDeleteAllAction() = 0;

    /// Moves one selected time, not its keyframe. Moved onto a selected time, the two become one: to move several,
    /// begin with the one that goes in front.
    virtual IActionRef CreateSetItemTimeAction(const TickTime& inFrom, const TickTime& inTo) = 0;
};

namespace KeyframeSelectionFactory {

/// A new, empty selection.
IKeyframeSelectionRef CreateSelection(const IComponentParamRef& inParam);

}

}
