#pragma once
#include <CV/Core/ISerializeable.h>
#include <CV/Core/Types.h>
#include <CV/Media/IMedia.h>
#include <Core/ProjectPasses.h>
#include <UlvoFoundation/Object.h>

namespace CV {

/// One rendered range in a video track group's part of the document.
class PreviewMediaSerializer : public ISerializeable, public ProjectPasses {
    ULVO_OBJECT(PreviewMediaSerializer, ISerializeable, ProjectPasses, PreviewMediaSerializer)
public:
    static constexpr Guid kInterfaceID{"491A869B-9EAF-4A47-98FA-4F7D24F1D7A7"};
    void Set(const IMediaRef& inMedia, const Guid& inID, const TickTime& inStart, const TickTime& inEnd);
    IMediaRef GetMedia() const { return mMedia; } // empty in a damaged document
    const StoredClass& GetStoredClass() const override;
    void Serialize(StoredPart& ioPart) override;

private:
    void VisitParts(const PartVisitor& inVisit) override { inVisit(mMedia); }

    /// Gives the range back to the video preview cache.
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;

    IMediaRef mMedia;
    Guid mID;
    TickTime mStart, mEnd;
};
}
