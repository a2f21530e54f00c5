/*
 * Keeps the chapter points of a DVD in one list and answers questions about them by type and by
 * time. Each question first builds a filtered list of the points of the wanted type, then counts,
 * indexes or searches it. The list keeps the order in which points were added and does not sort
 * them, and the searches by time rely on that order being ascending.
 */
#include <CV/Core/ClassIDs.h>
#include <CV/DVD/IDVDLayoutTree.h>
#include <Core/CreatableClass.h>
#include <DVD/StoredNumber.h>

namespace CV {

/// A chapter point as documents keep it and buttons link to it. Its values stand in the interface.
class DVDChapterPoint : public IDVDChapterPoint,
                        public IDVDLinkableItem,
                        public ISerializeable,
                        public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(DVDChapterPoint, IDVDChapterPoint, ISerializeable, IDVDLinkableItem, Ulvo::IWeakReferenceCapable)
public:
    static constexpr StoredClass kStored{"DVDChapterPoint", kDVDChapterPointClassID, 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override
    {
        // With another version the point keeps the values it was constructed with.
        if (ioPart.GetVersion() != kStored.mVersion) return;
        ioPart.Value("Time", mTime);
        ioPart.Value("EndTime", mEndTime);
        ioPart.Value("PlaybackTime", mPlaybackTime);
        ioPart.Value("ThumbnailOffsetTime", mThumbnailOffsetTime);
        SerializeAsUInt64(ioPart, "Type", mType);
        ioPart.Value("Text", mText);
        ioPart.Value("HasMotion", mHasMotion);
    }
};

/// One list for all types: a question about a type filters it, so a point can never be filed under the wrong one.
class DVDChapterPoints : public IDVDChapterPoints, public ISerializeable {
    ULVO_OBJECT(DVDChapterPoints, IDVDChapterPoints, ISerializeable)
public:
    static constexpr StoredClass kStored{"DVDChapterPoints", kDVDChapterPointsClassID, 2};

    UInt32 GetChapterPointCount(UInt32 inType) const override;
    IDVDChapterPointRef GetChapterPoint(UInt32 inIndex, UInt32 inType) const override;
    void AddChapterPoint(const IDVDChapterPointRef& inChapterPoint) override;
    void RemoveChapterPoint(const IDVDChapterPointRef& inChapterPoint) override;
    void MoveChapterPoint(const IDVDChapterPointRef& inChapterPoint, const IDVDChapterPointsRef& inTargetList) override;
    IDVDChapterPointRef GetNextChapterPoint(const TickTime& inTime, UInt32 inType) const override;
    IDVDChapterPointRef GetPreviousChapterPoint(const TickTime& inTime, UInt32 inType) const override;

    const StoredClass& GetStoredClass() const override { return kStored; }
    // There is no check against kStored here, because the layout tree passes its own part on to
    // this method. The version of ioPart is then the tree's and says nothing about this class.
    void Serialize(StoredPart& ioPart) override { ioPart.Objects("ChapterPoints", "ChapterPoint", mChapterPoints); }

private:
    // The pointers are borrowed from mChapterPoints and are good only while the list holds those
    // points. The callers here use them up before they return.
    std::vector<IDVDChapterPoint*> GetChapterPointList(UInt32 inType) const;

    std::vector<IDVDChapterPointRef> mChapterPoints;
};

CV_CREATABLE_CLASS(DVDChapterPoint)
CV_CREATABLE_CLASS(DVDChapterPoints)

static void CheckType(UInt32 inType)
{
    // kDVDChapterPointType_Any is the highest value allowed; it stands for no restriction in a
    // question.
    QELCORE_ASSERT(inType <= kDVDChapterPointType_Any, "Invalid chapter point type");
}

std::vector<IDVDChapterPoint*> DVDChapterPoints::GetChapterPointList(UInt32 inType) const
{
    CheckType(inType);
    std::vector<IDVDChapterPoint*> points;
    for (const IDVDChapterPointRef& point : mChapterPoints)
        if (inType >= kDVDChapterPointType_Any || point->GetType() == inType) points.push_back(point.Get());
    return points;
}

UInt32 DVDChapterPoints::GetChapterPointCount(UInt32 inType) const
{
    return static_cast<UInt32>(GetChapterPointList(inType).size());
}

IDVDChapterPointRef DVDChapterPoints::GetChapterPoint(UInt32 inIndex, UInt32 inType) const
{
    const std::vector<IDVDChapterPoint*> points = GetChapterPointList(inType);
    // The index counts within the filtered list, not within mChapterPoints. An index past the end
    // gives null.
    return inIndex < points.size() ? points[inIndex] : nullptr;
}

void DVDChapterPoints::AddChapterPoint(const IDVDChapterPointRef& inChapterPoint)
{
    QELCORE_REQUIRE(inChapterPoint != NULL);
    CheckType(inChapterPoint->GetType());
    // Goes to the end whatever its time is, so the caller has to add points in ascending order of
    // time.
    mChapterPoints.push_back(inChapterPoint);
}

void DVDChapterPoints::RemoveChapterPoint(const IDVDChapterPointRef& inChapterPoint)
{
    QELCORE_REQUIRE(inChapterPoint != NULL);
    // Takes out every entry that refers to this point; a point that is not in the list changes
    // nothing.
    std::erase(mChapterPoints, inChapterPoint);
}

void DVDChapterPoints::MoveChapterPoint(const IDVDChapterPointRef& inChapterPoint,
                                        const IDVDChapterPointsRef& inTargetList)
{
    QELCORE_REQUIRE(inChapterPoint != NULL);
    QELCORE_REQUIRE(inTargetList != NULL);
    // Removing comes before adding, so with this same list as the target the point ends up once,
    // at the end. The point is added to the target even if it was not in this list.
    RemoveChapterPoint(inChapterPoint);
    inTargetList->AddChapterPoint(inChapterPoint);
}

IDVDChapterPointRef DVDChapterPoints::GetNextChapterPoint(const TickTime& inTime, UInt32 inType) const
{
    // The first point in list order that lies strictly later wins. With points at 10, 20 and 30, a
    // time of 20 gives 30, and a time of 30 gives null.
    for (IDVDChapterPoint* const point : GetChapterPointList(inType))
        if (point->GetTime() > inTime) return point;
    return {};
}

IDVDChapterPointRef DVDChapterPoints::GetPreviousChapterPoint(const TickTime& inTime, UInt32 inType) const
{
    IDVDChapterPoint* previous = nullptr;
    for (IDVDChapterPoint* const point : GetChapterPointList(inType)) {
        // Stops at the first point that is not earlier, so the last one passed is the answer. With
        // points at 10, 20 and 30, a time of 20 gives 10, and a time of 10 gives null.
        if (point->GetTime() >= inTime) break;
        previous = point;
    }
    return previous;
}

}
