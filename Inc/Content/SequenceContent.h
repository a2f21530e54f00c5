#pragma once
#include <CV/Content/IContent.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ISequence.h>
#include <Content/Content.h>
#include <Core/Node.h>
#include <Sonarium/SonariumFactory.h>
#include <UlvoFoundation/Object.h>
#include <UlvoFoundation/Unknown.h>
#include <memory>

namespace CV {

class SequenceContent : public ISequenceContent, public Content {
public:
    static constexpr Guid kInterfaceID{"8AB25017-665E-4B5B-ADD2-B8CC0265EE4F"};
    using Interfaces = Ulvo::InterfaceList<SequenceContent, ISequenceContent, Content, SequenceContent>;
    SN::SharedValue GetSharedSelectedTrackIndex() const
    {
        return mSelectedTrackIndex;
    } // a renderer follows it while it plays
    void SetSelectedTrackIndex(SInt32 inTrackIndex,
                               bool inNotify); // the multicam editor passes false: no message, no undo
    void SetIsMulticam(bool inIsMulticam);
    void Serialize(StoredPart& ioPart) override; // the section "SequenceSource", then "OriginalDuration"
protected:
    using Content::Content;
    UlvoUnknownRef GetPart() const override;
    TickTime GetPartDuration() const override;
    void CopyTarget(const Content& inSource, bool inNoPendingPropagation) override;

private:
    ChildRef<ISequence> mSequence{this};
    bool mIsMulticam = false;
    SN::SharedValue mSelectedTrackIndex = std::make_shared<Ulvo::AtomicValue>(0);

public:
    void SetTarget(const UlvoUnknownRef& inNewTarget) override;
    void ReleaseReferences() override;
    UInt32 GetContentType() const override { return kContentType_Sequence; }
    UTF16String GetName() const override;
    bool IsInfinite() const override;
    TickTime GetOffset() const override;
    double GetRateRatio(const FrameRate& inFrameRate) const override;
    bool IsStandardRateVideoFile() const override;
    ISequenceRef GetSequence() const override;
    bool IsMulticam() const override;
    IActionRef CreateSetIsMulticamAction(bool inIsMulticam) override;
    SInt32 GetSelectedTrackIndex() const override;
    IActionRef CreateSelectTrackIndexAction(SInt32 inTrackIndex) override;
};
}
