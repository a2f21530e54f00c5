#pragma once
#include <CV/Core/Types.h>
#include <UlvoFoundation/Geometry.h>
#include <map>
#include <qelmediatypes/MediaTypes.h>
#include <qelmediatypes/PixelAspectRatio.h>

namespace CV {
// Switches cameras while the host plays a sequence of multicam clips: it plays the editor in place of the sequence, which therefore also answers
// IAudioRenderable, IVideoSegments and ZB::IRenderableCutlistProvider
class IMulticamEditor : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"35722403-0CE5-47C2-8CF3-28778094249A"};
    virtual FrameRate GetFrameRate() = 0; // these five as the sequence has them
    virtual TickTime GetEnd() = 0;
    virtual Ulvo::ParamRect GetFrameRect() = 0;          // twice as wide, when it was created so
    virtual qelmediatypes::FieldType GetFieldType() = 0; // always 0
    virtual qelmediatypes::PixelAspectRatio GetPixelAspectRatio() = 0;
    virtual void GetMulticamRanges(
        std::map<TickTime, bool>& outRanges) = 0; // runs of multicam clips: true at a run's start, false at its end
    virtual void EnableRecord(const TickTime& inTime, SInt32 inCameraIndex,
                              bool inEnable) = 0; // on: later switches go; off: they come back from inTime on
    virtual void SelectVideoTrack(const TickTime& inTime, SInt32 inCameraIndex) = 0; // from inTime to the next switch
    virtual void
    SelectAudioTrack(const TickTime& inTime,
                     SInt32 inCameraIndex) = 0; // all multicam clips from inTime on, at once and without undo
    virtual void
    PrepareForCameraEdits() = 0; // gives the audio its cameras back: before the host makes edits of the switches
};
using IMulticamEditorRef = InterfaceRef<IMulticamEditor>;

class IFilterFactory : public UlvoUnknown { // taken and not asked; an empty one will do
public:
    static constexpr Guid kInterfaceID{"CBB7B500-D075-4552-9A3A-799287F0C0CA"};
};
using IFilterFactoryRef = InterfaceRef<IFilterFactory>;

class MulticamEditorFactory {
public:
    // inAudioTrackIndex 0xFFFFFFFF: its sound comes from an empty sequence of its own
    static IMulticamEditorRef CreateMulticamEditor(const ISequenceRef& inSequence,
                                                   const IFilterFactoryRef& inFilterFactory,
                                                   const Deprecated::ISourceFactoryRef& inSourceFactory,
                                                   UInt32 inVideoTrackIndex, UInt32 inAudioTrackIndex,
                                                   bool inDoubleWidth);
};
}
