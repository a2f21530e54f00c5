/*
 * Declares a video sequence content that is itself a provider of renderable cut lists but keeps
 * none. The public getters share one private helper, which looks up the part at each call and
 * forwards to it. Serialization adds the original duration to what the base class handles.
 */
#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Video/IVideoSegments.h>
#include <Content/SequenceContent.h>
#include <Zephyrbase/Cutlist.h>

namespace CV {

/// The picture of a sequence: its format and its cut lists are the sequence's own. Whoever renders a clip of it applies
/// the selected camera.
class VideoSequenceContent : public SequenceContent,
                             public IVideoSegments,
                             public ZB::IRenderableCutlistProvider,
                             public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(VideoSequenceContent, SequenceContent, IVideoSegments, ZB::IRenderableCutlistProvider,
                     Ulvo::IWeakReferenceCapable)
public:
    VideoSequenceContent() : SequenceContent(kMediaType_Video) {}
    // The name given here is not the class name, so renaming the class leaves it as it is.
    static constexpr StoredClass kStored{"VideoSequenceSource", kVideoSequenceContentClassID, 3};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

    Result GetRenderableCutlist(ZB::IRenderableCutlistRef& outCutlist, bool inCreate) override;
    Result GetRenderableCutlistWithPreviewFiles(ZB::IRenderableCutlistRef& outCutlist, bool inCreate) override;
    Result GetRenderableCutlistWithAlphaCorrectPreviewFiles(ZB::IRenderableCutlistRef& outCutlist,
                                                            bool inCreate) override;

private:
    using GetCutlist = Result (ZB::IRenderableCutlistProvider::*)(ZB::IRenderableCutlistRef&, bool);
    // Being const, it leaves this content's own fields alone; the result goes out through
    // outCutlist.
    Result AskSequence(GetCutlist inGet, ZB::IRenderableCutlistRef& outCutlist, bool inCreate) const;
    IVideoSegmentsRef GetVideoPart() const override { return IVideoSegmentsRef(GetPart()); }
};

}
