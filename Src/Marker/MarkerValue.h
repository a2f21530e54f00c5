#pragma once
#include <CV/Core/Types.h>
#include <Core/Action.h>

/// One value of a marker: makes GetName, SetName, which also sends the marker's message, the action class and its
/// factory. The class keeps its values in a record, and has Self, GetRecord, EditRecord and NotifyChanged. It numbers its
/// values as kMarkerValue_Name and so on.
#define CV_MARKER_VALUE(Type, Name, Action, NeedsNoDataLock)                                                           \
public:                                                                                                                \
    Type Get##Name() const override { return GetRecord().Get##Name(); }                                                \
    void Set##Name(const Type& in##Name)                                                                               \
    {                                                                                                                  \
        EditRecord(kMarkerValue_##Name).Set##Name(in##Name);                                                           \
        NotifyChanged();                                                                                               \
    }                                                                                                                  \
    using Action = SetValueAction<&Self::Get##Name, &Self::Set##Name>;                                                 \
    IActionRef Create##Action(const Type& in##Name) override                                                           \
    {                                                                                                                  \
        return CreateAction(Action(this, in##Name), NeedsNoDataLock);                                                  \
    }
