#pragma once
#include <CV/CV.h>

// The library holds effects and their settings, but computes no picture: the effects themselves are the host's. These
// two only describe themselves, since this host renders nothing.

/// A transition.
class Dissolve : public CV::ITransition, public CV::IVideoTransition {
    ULVO_OBJECT(Dissolve, CV::ITransition, CV::IVideoTransition)
public:
    /// Documents name an effect by its match name, so that never changes.
    static inline const CV::ImmutableString kMatchName = CV::ImmutableString::CreateStatic("UW.Dissolve");

    CV::Guid GetClassID() const override { return CV::kMediaType_Video; }
    CV::UTF16String GetDisplayName() const override { return u"Dissolve"; }
    CV::ImmutableString GetMatchName() const override { return kMatchName; }
    CV::ITransitionRef Clone() const override { return Ulvo::MakeObject<Dissolve>(); }
};

/// A filter with one parameter, a radius from 0 to 100.
class Blur : public CV::IVideoFilter {
    ULVO_OBJECT(Blur, CV::IVideoFilter)
public:
    static inline const CV::ImmutableString kMatchName = CV::ImmutableString::CreateStatic("UW.Blur");

    CV::ImmutableString GetMatchName() const override { return kMatchName; }
    CV::UTF16String GetDisplayName() const override { return u"Blur"; }
    CV::SInt32 GetVideoFilterType() const override { return CV::kVideoFilterType_UW; }
    CV::IVideoFilterRef Clone() const override { return Ulvo::MakeObject<Blur>(); }

    CV::UInt32 GetNumParameters() const override { return 1; }
    CV::SInt32 GetParameterID(CV::UInt32) const override { return 1; }
    CV::UTF16String GetParameterName(CV::UInt32) const override { return u"Radius"; }
    CV::SInt32 GetParameterType(CV::UInt32) const override { return ZB::kParamType_Float32; }
    void GetParameterRange(CV::UInt32, ZB::ParamValueBase&, ZB::ParamValueBase& outUpper) const override
    {
        static_cast<ZB::ParamValue<float>&>(outUpper).SetValue(100);
    }
    void GetParameterDefaultValue(CV::UInt32, ZB::ParamValueBase&) const override {}
    CV::SInt32 GetParameterControlType(CV::UInt32) const override { return CV::kParamControlType_Slider; }

    // A filter that renders would keep these, to read its values and to find its pictures.
    void SetComponentParams(const CV::ComponentParams&) override {}
    void SetSequence(const CV::ISequenceRef&) override {}
    void SetClipTrackItem(const CV::IClipTrackItemRef&) override {}
    CV::IClipTrackItemRef GetClipTrackItem() const override { return {}; }
};

/// Gives a project that is opened its effects back. One that this host lacks stays in the project, offline.
class LoadSupport : public CV::ProjectLoadSupport {
public:
    using ProjectLoadSupport::ProjectLoadSupport;
    CV::IVideoFilterRef FindVideoFilter(const CV::ImmutableString& inMatchName) override
    {
        return inMatchName == Blur::kMatchName ? CV::IVideoFilterRef(new Blur) : CV::IVideoFilterRef();
    }
    CV::ITransitionRef FindTransition(const CV::ImmutableString& inMatchName) override
    {
        return inMatchName == Dissolve::kMatchName ? CV::ITransitionRef(new Dissolve) : CV::ITransitionRef();
    }
};
