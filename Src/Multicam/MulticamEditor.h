#pragma once
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Multicam/IMulticamEditor.h>
#include <Content/SequenceContent.h>
#include <Video/VideoSegmentsImpl.h>
#include <Zephyrbase/Cutlist.h>
#include <map>
#include <set>

namespace CV {

/// Keeps the switches of the picture to itself, and has the host's cut-list factory show them; the model lock guards
/// them, since a renderer asks on its own thread. Switches of the sound are tried on the clips' contents, which the
/// audio renderer follows; they belong to the thread that drives the editor.
class MulticamEditor : public IMulticamEditor,
                       public IAudioRenderable,
                       public ZB::IRenderableCutlistProvider,
                       public VideoSegmentsImpl {
    ULVO_WEAK_OBJECT(MulticamEditor, IMulticamEditor, IAudioRenderable, VideoSegmentsImpl,
                     ZB::IRenderableCutlistProvider)
public:
    MulticamEditor(const ISequenceRef& inSequence, const ISourceFactoryRef& inSourceFactory, UInt32 inVideoTrackIndex,
                   UInt32 inAudioTrackIndex, bool inDoubleWidth);
    ~MulticamEditor() override;

    FrameRate GetFrameRate() const override;
    TickTime GetEnd() const override;
    ParamRect GetFrameRect() const override;
    FieldType GetFieldType() const override { return qelmediatypes::kFieldType_Progressive; }
    PixelAspectRatio GetPixelAspectRatio() const override;
    void GetMulticamRanges(std::map<TickTime, bool>& outRanges) const override;
    void EnableRecord(const TickTime& inTime, SInt32 inCameraIndex, bool inEnable) override;
    void SelectVideoTrack(const TickTime& inTime, SInt32 inCameraIndex) override;
    void SelectAudioTrack(const TickTime& inTime, SInt32 inCameraIndex) override;
    void PrepareForCameraEdits() override;

    UTF16String GetPreviewID() override;
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer) override;
    void AccumulateHash(AudioHashAccumulator& ioHash, bool inForce) override;

    /// No preview file shows the switches, so every kind of cut list is the same one, and it is always made.
    Result GetRenderableCutlist(ZB::IRenderableCutlistRef& outCutlist, bool inCreate) override;
    Result GetRenderableCutlistWithPreviewFiles(ZB::IRenderableCutlistRef& outCutlist, bool inCreate) override;
    Result GetRenderableCutlistWithAlphaCorrectPreviewFiles(ZB::IRenderableCutlistRef& outCutlist,
                                                            bool inCreate) override;

private:
    /// The camera that is shown from each time on.
    using CameraSwitches = std::map<TickTime, SInt32>;

    IAudioRenderableRef GetAudioPart() const override;
    void ValidateSegments(TickTime& ioStart, TickTime& ioEnd, SInt32 inArgument) override;
    void SegmentsValidated(const TickTime& inStart, const TickTime& inEnd) override;

    IVideoSegmentsRef GetVideoSource() const;
    IClipTrackRef GetAudioTrack() const;
    void RestoreSwitchesFrom(const TickTime& inTime);
    void RemoveRepeatedCameras();
    ZB::IRenderableCutlistRef CreateCutlist();

    const ISequenceRef mSequence;
    const ISequenceRef mPreviewSequence; // gives the sound: mSequence, or a silent one
    const UInt32 mVideoTrackIndex;
    const UInt32 mAudioTrackIndex; // in mPreviewSequence
    const bool mDoubleWidth;

    bool mRecording = false;
    CameraSwitches mCameraSwitches;
    CameraSwitches mRecordSnapshot; // the switches when the recording began
    std::map<TickTime, bool> mMulticamRanges;
    ZB::IRenderableCutlistRef mCutlist;   // empty: out of date
    UlvoUnknownRef mMulticamCutlistCache; // the factory's own

    std::set<SequenceContentRef> mSwitchedSound;
};

}
