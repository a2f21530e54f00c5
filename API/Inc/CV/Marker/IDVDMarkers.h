#pragma once
#include <CV/Core/ChangeMessage.h>
#include <CV/Core/Types.h>
#include <Zephyrbase/BinaryData.h>
#include <vector>

namespace CV {
/// What IDVDMarker::GetMarkerType answers.
namespace DVDMarkerTypes {
inline constexpr UInt32 kDVDMarkerType_Scene = 0;
inline constexpr UInt32 kDVDMarkerType_MainMenu = 1;
inline constexpr UInt32 kDVDMarkerType_StopPoint = 2;
/// Asks a list about all its markers. No marker has this type.
inline constexpr UInt32 kDVDMarkerType_Any = 4;
}

/// A named point of a sequence for DVD authoring: a scene, the main menu or a stop, with the settings of its button.
/// Hosts edit it by the actions. The setters change it at once, without undo, and send DVDMarkerChangedMessage.
class IDVDMarker : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"62AF3E9C-D912-4162-8EA9-D13CBFC2DB7E"};
    virtual UTF16String GetName() const = 0;
    virtual void SetName(const UTF16String& inName) = 0;
    virtual IActionRef CreateSetDVDMarkerNameAction(const UTF16String& inName) = 0;

    /// The display time. IDVDMarkers::CreateMoveDVDMarkerAction changes it.
    virtual TickTime GetTime() const = 0;

    virtual UInt32 GetMarkerType() const = 0;
    /// A type that is none of DVDMarkerTypes is reported, and stored all the same.
    virtual void SetMarkerType(UInt32 inMarkerType) = 0;
    /// Undo sets inUndoMarkerType, whatever the marker had before.
    virtual IActionRef CreateSetDVDMarkerTypeAction(const UInt32& inMarkerType, const UInt32& inUndoMarkerType) = 0;

    /// How far from the marker the picture of its button is taken.
    virtual TickTime GetThumbnailOffset() const = 0;
    virtual void SetThumbnailOffset(const TickTime& inThumbnailOffset) = 0;
    virtual IActionRef CreateSetDVDMarkerThumbnailOffsetAction(const TickTime& inThumbnailOffset) = 0;

    /// Whether its button shows moving pictures.
    virtual bool GetMotionInButton() const = 0;
    virtual void SetMotionInButton(const bool& inMotionInButton) = 0;
    virtual IActionRef CreateSetMotionInDVDButtonAction(const bool& inMotionInButton) = 0;

    /// The copy is in no list.
    virtual IDVDMarkerRef Clone() const = 0;
};

/// The DVD markers of a sequence in the order of their native times, one at most at each time. Times that go in and
/// out are display times: the native ones at the list's speed. A look-up that finds no marker gives an empty reference.
class IDVDMarkers : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"8158A8E7-08A7-4ED6-A7FC-ADA35B60107E"};
    virtual UInt32 GetMarkerCount() const = 0;
    virtual UInt32 GetMarkerCountOfType(UInt32 inMarkerType) const = 0;

    /// Counts the marker at this time, whatever its type, and those of the type before it. Without a marker at this
    /// time it counts all of the type.
    virtual UInt32 GetMarkerIndex(TickTime inTime, const UInt32& inMarkerType) const = 0;

    /// Appends those that cover the time. Each marker covers one NTSC frame.
    virtual void GetMarkersCoveringTime(const TickTime& inTime, std::vector<IDVDMarkerRef>& ioMarkers) const = 0;
    /// Appends all of them.
    virtual void GetMarkers(std::vector<IDVDMarkerRef>& ioMarkers) const = 0;

    /// The first one with exactly this name.
    virtual IDVDMarkerRef GetMarkerByName(const UTF16String& inName) const = 0;
    virtual IDVDMarkerRef GetMarkerAtTime(const TickTime& inTime) const = 0;
    /// The first one after the time, which must not be negative.
    virtual IDVDMarkerRef GetNextMarker(const TickTime& inTime) const = 0;
    /// The last one before the time, which must not be negative.
    virtual IDVDMarkerRef GetPreviousMarker(const TickTime& inTime) const = 0;

    /// Where another marker is already, the action reports that and changes nothing.
    virtual IActionRef CreateAddDVDMarkerAction(const IDVDMarkerRef& inMarker) = 0;
    /// The time must not be negative. Where another marker is, the action reports that and changes nothing.
    virtual IActionRef CreateMoveDVDMarkerAction(const IDVDMarkerRef& inMarker, const TickTime& inTime) = 0;
    /// For a marker that is not in the list, the action reports that and changes nothing.
    virtual IActionRef CreateRemoveDVDMarkerAction(const IDVDMarkerRef& inMarker) = 0;
    /// Removes all of them.
    virtual IActionRef CreateRemoveDVDMarkersAction() = 0;

    /// Below zero the markers show backwards, with native time zero at the time offset. Documents keep neither.
    virtual double GetSpeed() const = 0;
    virtual TickTime GetTimeOffset() const = 0;
    virtual TickTime ToNativeTime(const TickTime& inTime) const = 0;
    virtual TickTime ToDisplayDuration(const TickTime& inNativeDuration) const = 0;

    /// A list with copies of the markers, which belongs to no sequence.
    virtual IDVDMarkersRef Clone() const = 0;
};

/// Every sequence answers it, and always has a list.
class IDVDMarkerOwner : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"43D05561-C457-4F6C-B607-CD9C8CEB7C94"};
    virtual IDVDMarkersRef GetDVDMarkers() const = 0;
};

/// New markers, in no list. inTime is the native time and must not be negative; IDVDMarkers::ToNativeTime gives it.
namespace DVDMarkerFactory {
IDVDMarkerRef CreateDVDMarker(const UTF16String& inName, const TickTime& inTime, const double& inSpeed,
                              const TickTime& inTimeOffset, const TickTime& inThumbnailOffset,
                              const UInt32& inMarkerType, bool inMotionInButton);
/// A scene marker whose button shows the still picture at its time.
IDVDMarkerRef CreateDVDMarker(const UTF16String& inName, const TickTime& inTime, const double& inSpeed,
                              const TickTime& inTimeOffset);
}

/// A DVD marker sends it whenever one of its values is set, and carries itself.
struct DVDMarkerChangedMessage : SimpleMessage<DVDMarkerChangedMessage, IDVDMarkerRef> {
    using SimpleMessage::SimpleMessage;
};

/// A list sends it when a marker comes, goes or changes, and carries itself.
struct DVDMarkersChangedMessage : SimpleMessage<DVDMarkersChangedMessage, IDVDMarkersRef> {
    using SimpleMessage::SimpleMessage;
};

/// The text form in which documents keep binary data.
using ZB::DecodeBinaryDataFromUTF8String;
using ZB::EncodeBinaryDataToUTF8String;
}
