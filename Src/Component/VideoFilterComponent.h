#pragma once
#include <CV/Component/ComponentFactory.h>
#include <CV/Component/IVideoFilter.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Project/IPluginDependencyRegistry.h>
#include <CV/Sequence/ISequence.h>
#include <Component/Component.h>
#include <set>

namespace CV {
class IVideoFilterComponentPrivate : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"0D6B3C52-7E1A-4F0B-9A57-3C84E2B6D119"};

    /// Tells the filter, at once, without undo or message.
    virtual void SetClipTrackItem(const IClipTrackItemRef& inClipTrackItem) = 0;
};

/// The sequence of an effect. It owns the effect, so it is held weakly. A document names it by its ID, which is
/// all that there is of it until the pass after the load.
struct EffectSequence {
    ISequenceRef Get() const;
    void Set(const ISequenceRef& inSequence) { *this = {Ulvo::WeakReference(inSequence), 0}; }
    UInt32 GetID() const; // 0: none

    Ulvo::WeakReference mSequence;
    UInt32 mIDToFind = 0;
};

/// A video effect: the parameters and all that a document says about it, around the host's filter. It is read offline,
/// and gets its filter in the pass after the load. A filter is attached once and never taken off.
class VideoFilterComponent final : public IVideoFilterComponent,
                                   public ISerializeable,
                                   public Component,
                                   public IVideoFilterComponentPrivate {
    ULVO_OBJECT(VideoFilterComponent, IVideoFilterComponent, ISerializeable, Component, IVideoFilterComponentPrivate,
                VideoFilterComponent)
public:
    static constexpr Guid kInterfaceID{"6A4E0F27-B9D3-4C61-8E15-52A7C0D94B38"};

    static InterfaceRef<VideoFilterComponent> Create(const IVideoFilterRef& inFilter);
    static InterfaceRef<VideoFilterComponent> CreateOffline(const ImmutableString& inMatchName,
                                                            SInt32 inVideoFilterType,
                                                            const std::vector<OfflineComponentParam>& inParams);
    ~VideoFilterComponent() override;
    void CopyInit(const VideoFilterComponent& inSource);

    /// Attaches a filter and fits the parameters to it. inMatchName, unless it is empty, becomes the component's; the
    /// filter must have the same. If the filter throws, the component stays offline with all its values.
    void SetVideoFilter(const IVideoFilterRef& inFilter, const ImmutableString& inMatchName);
    /// Does nothing if it is the sequence that the component has.
    void SetSequence(const ISequenceRef& inSequence, bool inNotify);
    /// The sequence that the pass after the load is to find.
    void SetSequenceID(UInt32 inSequenceID) { mSequence.mIDToFind = inSequenceID; }
    UInt32 GetSequenceID() const { return mSequence.GetID(); }
    IClipTrackItemRef GetClipTrackItem() const;
    void SetClipTrackItem(const IClipTrackItemRef& inClipTrackItem) override;
    /// Adds the indices of the tracks that its parameters name.
    void CollectLayerTrackIndices(std::set<SInt32>& ioIndices) const;

    IVideoFilterRef GetVideoFilter() const override { return mFilter; }
    ImmutableString GetMatchName() const override { return mMatchName; }
    SInt32 GetVideoFilterType() const override { return mVideoFilterType; }
    void GetThinParams(ComponentParams& ioParams) override;
    IActionRef CreateSetSequenceAction(const ISequenceRef& inSequence) override;
    IActionRef CreateSetClipTrackItemAction(const IClipTrackItemRef& inClipTrackItem) override;
    ISequenceRef GetSequence() const override;
    void SetPrivateData(const ZB::BinaryData& inData) override;
    void SetParams(const ComponentParams& inParams) override { Component::SetParams(inParams); } // of both interfaces

    Guid GetMediaType() const override { return kMediaType_Video; }
    bool IsOffline() const override { return !mFilter; }
    bool GetFilterFlag() const override;
    SInt32 GetPresetCount() const override { return 1; }
    IActionRef CreateResetParamValuesAction(const TickTime& inTime, SInt32 inPreset, bool inIgnoreEmpty) override;
    IComponentRef Clone() const override;

    static constexpr StoredClass kStored{"VideoFilterComponent", kVideoFilterComponentClassID, 7};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    void TakeParams(const ComponentParams& inParams) override;
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;
    bool FindFilter(const IProjectLoadSupportRef& inLoadSupport, const ImmutableString& inMatchName, SInt32 inType);
    void GiveToFilter(const IVideoFilterRef& inFilter, const ComponentParams& inParams) const;
    ZB::BinaryData GetCurrentPrivateData() const;

    ImmutableString mMatchName;
    SInt32 mVideoFilterType = 0;
    EffectSequence mSequence;
    IVideoFilterRef mFilter;
    // As they were read or set. A filter has its own, which may be newer.
    ZB::BinaryData mPrivateData;
    PluginDependencyMap mPluginDependencies;
};
using VideoFilterComponentRef = InterfaceRef<VideoFilterComponent>;
}
