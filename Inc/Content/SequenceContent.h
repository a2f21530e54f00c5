#pragma once
#include <CV/Content/IContent.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ISequence.h>
#include <Content/Content.h>
#include <Core/Node.h>
#include <Sonarium/SonariumFactory.h>
#include <UlvoFoundation/Object.h>
#include <atomic>
#include <memory>

namespace CV {

/// While it exists, the sound of a multicam clip is named by the chosen camera, also during a trial: a document has the
/// rendered files of that one.
class NamesOfChosenCameras {
public:
    NamesOfChosenCameras();
    ~NamesOfChosenCameras();
    NamesOfChosenCameras(const NamesOfChosenCameras&) = delete;
};

/// What the video and the audio content of a sequence share. The sequence is a child node, so a change inside it
/// reaches every clip that plays it. Each such clip has a content of its own, which keeps the camera that it shows.
class SequenceContent : public ISequenceContent, public Content {
public:
    static constexpr Guid kInterfaceID{"8AB25017-665E-4B5B-ADD2-B8CC0265EE4F"};
    using Interfaces = Ulvo::InterfaceList<SequenceContent, ISequenceContent, Content, SequenceContent>;

    /// The value itself: a renderer follows it while it plays.
    SN::SharedValue GetSharedSelectedTrackIndex() const { return mSelectedTrackIndex; }
    /// Selects a camera without a message, until one is chosen or the trial ends. Documents, copies and the history keep
    /// to the chosen one.
    void TryTrackIndex(SInt32 inTrackIndex);
    void EndTrial() { TryTrackIndex(mChosenTrackIndex); }
    /// For the steps of actions; each sends ContentChangedMessage.
    SInt32 GetChosenTrackIndex() const { return mChosenTrackIndex; }
    void ChooseTrackIndex(SInt32 inTrackIndex);
    /// The camera that names the sound: the one that is heard, unless a document is being written.
    SInt32 GetNamingTrackIndex() const;
    void SetIsMulticam(bool inIsMulticam);

    /// Writes or reads the section "SequenceSource".
    void Serialize(StoredPart& ioPart) override;
    void OnChildMessage(const Message& inMessage) override;
    void SetTarget(const UlvoUnknownRef& inNewTarget) override;
    void ReleaseReferences() override;
    UInt32 GetContentType() const override { return kContentType_Sequence; }
    UTF16String GetName() const override;
    bool IsInfinite() const override { return false; }
    TickTime GetOffset() const override { return kTime_Zero; }
    double GetRateRatio(const FrameRate& inFrameRate) const override { return 1.0; }
    bool IsStandardRateVideoFile() const override { return false; }
    ISequenceRef GetSequence() const override { return mSequence; }
    bool IsMulticam() const override { return mIsMulticam; }
    IActionRef CreateSetIsMulticamAction(bool inIsMulticam) override;
    SInt32 GetSelectedTrackIndex() const override { return *mSelectedTrackIndex; }
    IActionRef CreateSelectTrackIndexAction(SInt32 inTrackIndex) override;

protected:
    using Content::Content;
    /// Called when the sequence has another length, or its picture or sound has changed, whichever this content plays.
    virtual void OnSequenceChanged() { NotifyContentChanged(); }
    void SerializeOriginalDuration(StoredPart& ioPart);
    UlvoUnknownRef GetPart() const override;
    TickTime GetPartDuration() const override;
    void CopyTarget(const Content& inSource, bool inNoPendingPropagation) override;
    void VisitParts(const PartVisitor& inVisit) override;
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;

private:
    void SetCameras(SInt32 inSelected, SInt32 inChosen);

    ChildRef<ISequence> mSequence{this};
    mutable std::atomic<TickTime> mAnnouncedEnd{kTime_Invalid}; // of the sequence, as all clips know it
    bool mIsMulticam = false;
    SInt32 mChosenTrackIndex = 0;
    const SN::SharedValue mSelectedTrackIndex = std::make_shared<Ulvo::AtomicValue>(0);
};
using SequenceContentRef = InterfaceRef<SequenceContent>;

}
