#pragma once
#include <CV/Core/ChangeMessage.h>
#include <CV/Core/Types.h>
#include <Zephyrbase/BinaryData.h>
#include <vector>

namespace CV {
namespace DVDMarkerTypes {
inline constexpr UInt32 kDVDMarkerType_Scene = 0, kDVDMarkerType_MainMenu = 1, kDVDMarkerType_StopPoint = 2;
inline constexpr UInt32 kDVDMarkerType_Any = 4; // in questions only
}

class IDVDMarker : public UlvoUnknown { // setters change it at once and notify; hosts edit by the actions
public:
    static constexpr Guid kInterfaceID{"62AF3E9C-D912-4162-8EA9-D13CBFC2DB7E"};
    virtual UTF16String GetName() const = 0;
    virtual void SetName(const UTF16String& inName) = 0;
    virtual IActionRef CreateSetDVDMarkerNameAction(const UTF16String& inName) = 0;
    virtual TickTime GetTime() const = 0; // IDVDMarkers moves it
    virtual UInt32 GetMarkerType() const = 0;
    virtual void SetMarkerType(UInt32 inMarkerType) = 0;
    virtual IActionRef CreateSetDVDMarkerTypeAction(const UInt32& inMarkerType,
                                                    const UInt32& inUndoMarkerType) = 0; // undo sets the second one
    virtual TickTime GetThumbnailOffset() const = 0;                                     // of its button's picture
    virtual void SetThumbnailOffset(const TickTime& inThumbnailOffset) = 0;
    virtual IActionRef CreateSetDVDMarkerThumbnailOffsetAction(const TickTime& inThumbnailOffset) = 0;
    virtual bool GetMotionInButton() const = 0;
    virtual void SetMotionInButton(const bool& inMotionInButton) = 0;
    virtual IActionRef CreateSetMotionInDVDButtonAction(const bool& inMotionInButton) = 0;
    virtual IDVDMarkerRef Clone() const = 0; // in no list
};

class IDVDMarkers : public UlvoUnknown { // of a sequence, by time; one at most at each time
public:
    static constexpr Guid kInterfaceID{"8158A8E7-08A7-4ED6-A7FC-ADA35B60107E"};
    virtual UInt32 GetMarkerCount() const = 0;
    virtual UInt32 GetMarkerCountOfType(UInt32 inMarkerType) const = 0;
    virtual UInt32 GetMarkerIndex(TickTime inTime, const UInt32& inMarkerType)
        const = 0; // itself and those of the type before it; none there: all of the type
    virtual void GetMarkersCoveringTime(const TickTime& inTime,
                                        std::vector<IDVDMarkerRef>& ioMarkers) const = 0; // each covers one NTSC frame
    virtual void GetMarkers(std::vector<IDVDMarkerRef>& ioMarkers) const = 0;             // both append
    virtual IDVDMarkerRef GetMarkerByName(const UTF16String& inName) const = 0; // empty without one, as the next three
    virtual IDVDMarkerRef GetMarkerAtTime(const TickTime& inTime) const = 0;
    virtual IDVDMarkerRef GetNextMarker(const TickTime& inTime) const = 0; // contracts: inTime >= 0, both
    virtual IDVDMarkerRef GetPreviousMarker(const TickTime& inTime) const = 0;
    virtual IActionRef CreateAddDVDMarkerAction(const IDVDMarkerRef& inMarker) = 0;
    virtual IActionRef CreateMoveDVDMarkerAction(const IDVDMarkerRef& inMarker, const TickTime& inTime) = 0;
    virtual IActionRef CreateRemoveDVDMarkerAction(const IDVDMarkerRef& inMarker) = 0;
    virtual IActionRef CreateRemoveDVDMarkersAction() = 0;
    virtual double GetSpeed() const = 0;
    virtual TickTime GetTimeOffset() const = 0;
    virtual TickTime ToNativeTime(const TickTime& inTime) const = 0;
    virtual TickTime ToDisplayDuration(const TickTime& inNativeDuration) const = 0;
    virtual IDVDMarkersRef Clone() const = 0;
};

class IDVDMarkerOwner : public UlvoUnknown { // sequences answer it
public:
    static constexpr Guid kInterfaceID{"43D05561-C457-4F6C-B607-CD9C8CEB7C94"};
    virtual IDVDMarkersRef GetDVDMarkers() const = 0;
};

namespace DVDMarkerFactory { // in no list; inTime is the native time
IDVDMarkerRef CreateDVDMarker(const UTF16String& inName, const TickTime& inTime, const double& inSpeed,
                              const TickTime& inTimeOffset, const TickTime& inThumbnailOffset,
                              const UInt32& inMarkerType, bool inMotionInButton);
IDVDMarkerRef CreateDVDMarker(const UTF16String& inName, const TickTime& inTime, const double& inSpeed,
                              const TickTime& inTimeOffset); // a scene
}

struct DVDMarkerChangedMessage : SimpleMessage<DVDMarkerChangedMessage, IDVDMarkerRef> {
    using SimpleMessage::SimpleMessage;
};
struct DVDMarkersChangedMessage : SimpleMessage<DVDMarkersChangedMessage, IDVDMarkersRef> {
    using SimpleMessage::SimpleMessage;
};
using ZB::DecodeBinaryDataFromUTF8String; // hosts find them here using ZB::EncodeBinaryDataToUTF8String;
}
