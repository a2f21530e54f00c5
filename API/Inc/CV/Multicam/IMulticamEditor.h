#pragma once
#include <CV/Core/Types.h>
#include <UlvoFoundation/Geometry.h>
#include <map>
#include <qelmediatypes/MediaTypes.h>
#include <qelmediatypes/PixelAspectRatio.h>

namespace CV {

/// Switches cameras while the host plays a sequence of multicam clips. The host plays the editor in place of the
/// sequence: it also answers IAudioRenderable, IVideoSegments and ZB::IRenderableCutlistProvider.
///
/// The editor changes no track and adds nothing to the history. To keep the switches, call PrepareForCameraEdits, cut
/// the clips where the cameras change and run ISequenceContent::CreateSelectTrackIndexAction for the pieces. An editor
/// reads the video track when it is made: make a new one after an edit.
class IMulticamEditor : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"35722403-0CE5-47C2-8CF3-28778094249A"};

    virtual FrameRate GetFrameRate() const = 0;
    virtual TickTime GetEnd() const = 0;

    /// The frame of the sequence, twice as wide if the editor was made so.
    virtual Ulvo::ParamRect GetFrameRect() const = 0;

    /// Progressive, whatever the sequence has.
    virtual qelmediatypes::FieldType GetFieldType() const = 0;
    virtual qelmediatypes::PixelAspectRatio GetPixelAspectRatio() const = 0;

    /// The runs of multicam clips on the video track: true where one starts, false where it ends. Any thread.
    virtual void GetMulticamRanges(std::map<TickTime, bool>& outRanges) const = 0;

    /// Starting to record switches to the camera at inTime and drops all later switches. Stopping brings back, from
    /// inTime on, the cameras as they were before the start; it does not read inCameraIndex.
    virtual void EnableRecord(const TickTime& inTime, SInt32 inCameraIndex, bool inEnable) = 0;

    /// Shows the camera from inTime to the next switch. Ask for the cut list again afterwards.
    virtual void SelectVideoTrack(const TickTime& inTime, SInt32 inCameraIndex) = 0;

    /// Gives the camera to every multicam clip of the audio track that ends after inTime. A renderer that is playing
    /// follows at once. No message is sent.
    virtual void SelectAudioTrack(const TickTime& inTime, SInt32 inCameraIndex) = 0;

    /// Takes back all that SelectAudioTrack has done. Documents, copies and the history have never heard of it.
    /// Releasing the editor does the same.
    virtual void PrepareForCameraEdits() = 0;
};

/// A host's factory of filters. The library asks nothing of it, so an empty reference will do.
class IFilterFactory : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"CBB7B500-D075-4552-9A3A-799287F0C0CA"};
};

/// In place of an audio track's index: the editor plays silence, in the audio format of the sequence.
inline constexpr UInt32 kMulticam_NoAudioTrack = 0xFFFFFFFF;

namespace MulticamEditorFactory {

/// The indices name the tracks of inSequence that hold the multicam clips; one that names no track throws
/// exInvalidTrackIndex. inDoubleWidth leaves room to show all cameras beside the selected one. The factories may be
/// empty.
IMulticamEditorRef CreateMulticamEditor(const ISequenceRef& inSequence, const IFilterFactoryRef& inFilterFactory,
                                        const Deprecated::ISourceFactoryRef& inSourceFactory, UInt32 inVideoTrackIndex,
                                        UInt32 inAudioTrackIndex, bool inDoubleWidth);

}
}
