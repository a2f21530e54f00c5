/*
 * Keeps the set of selected keyframe times of one parameter and makes the undoable steps that
 * change it. The set holds times and no keyframes: AddItem and AddAllItems take them from the
 * parameter, and a time can outlast its keyframe. GetItems then still lists it, while ContainsItem
 * asks the parameter first. The two actions add themselves to a transaction as steps, whose Do and
 * Undo change only this set.
 */
#include <CV/Component/IKeyframeSelection.h>
#include <Core/Action.h>
#include <set>

namespace CV {
namespace {

// A click picks a keyframe from further away than kMinKeyframeDistance.
constexpr TickTime kPickingDistance(0.0001);

class KeyframeSelection final : public IKeyframeSelection {
    ULVO_OBJECT(KeyframeSelection, IKeyframeSelection)
public:
    using Times = std::set<TickTime>;

    explicit KeyframeSelection(const IComponentParamRef& inParam, Times inTimes = {})
        : mParam(inParam), mTimes(std::move(inTimes))
    {
    }

    void AddItem(const TickTime& inTime) override
    {
        TickTime time;
        const bool kfExists = mParam->FindNearestKeyframe(inTime, kPickingDistance, time);
        QELCORE_ASSERT(kfExists, "There is no keyframe to select at this time.");
        if (kfExists) mTimes.insert(time);
    }

    void AddAllItems() override
    {
        std::vector<TickTime> times;
        mParam->GetKeyframeList(kTime_Min, kTime_Max, times);
        mTimes = Times(times.begin(), times.end());
    }

    bool ContainsItem(const TickTime& inTime) const override
    {
        TickTime time;
        return mParam->FindNearestKeyframe(inTime, kMinKeyframeDistance, time) && mTimes.contains(time);
    }

    void GetItems(std::vector<KeyframeSelectionItem>& outItems) const override
    {
        outItems.clear();
        for (const TickTime& time : mTimes) outItems.push_back({time, kTime_Zero});
    }

    // Needs the exact time that is stored, without the search that AddItem makes.
    void RemoveItem(const TickTime& inTime) override { mTimes.erase(inTime); }
    void RemoveAllItems() override { mTimes.clear(); }
    bool IsEmpty() const override { return mTimes.empty(); }
    IKeyframeSelectionRef Clone() const override { return MakeObject<KeyframeSelection>(mParam, mTimes); }
    IComponentParamRef GetComponentParam() const override { return mParam; }
    IActionRef CreateDeleteAllAction() override { return CreateAction(DeleteAllAction{this}); }

    IActionRef CreateSetItemTimeAction(const TickTime& inFrom, const TickTime& inTo) override
    {
        return CreateAction(SetItemTimeAction{this, inFrom, inTo});
    }

private:
    /// Its own step. Undo brings the times back whether or not their keyframes are back yet.
    struct DeleteAllAction {
        InterfaceRef<KeyframeSelection> mSelection;
        Times mDeleted = {};

        void Commit(const ITransactionRef& inTransaction) const { AddStep(inTransaction, *this); }
        void Do() { mDeleted = std::exchange(mSelection->mTimes, {}); }
        void Undo() { mSelection->mTimes = std::move(mDeleted); }
    };

    /// Its own step.
    struct SetItemTimeAction {
        InterfaceRef<KeyframeSelection> mSelection;
        TickTime mFrom, mTo;
        bool mHasMoved = false;
        Times::node_type mMerged = {}; // with a keyframe that was selected at the new time

        void Commit(const ITransactionRef& inTransaction) const
        {
            // A node handle can only be moved, so the step is built anew from the times instead of
            // copied from *this.
            AddStep(inTransaction, SetItemTimeAction{mSelection, mFrom, mTo});
        }
        void Do()
        {
            Times& times = mSelection->mTimes;
            mHasMoved = mFrom != mTo && times.contains(mFrom);
            // With 1 and 2 selected, moving 1 to 2 leaves {2} and keeps the refused node in
            // mMerged; Undo gives that node the time 1 again, and the set is {1, 2}. With only 1
            // selected, mMerged stays empty and Undo turns 2 back into 1.
            if (mHasMoved) mMerged = Move(times.extract(mFrom), mTo);
        }
        void Undo()
        {
            Times& times = mSelection->mTimes;
            if (mHasMoved && times.contains(mTo)) Move(mMerged ? std::move(mMerged) : times.extract(mTo), mFrom);
        }
        // A set's elements are constant, so the time is changed while its node is outside the set.
        // Returns the node if the set already has inTo, and otherwise an empty one.
        Times::node_type Move(Times::node_type inTime, const TickTime& inTo) const
        {
            inTime.value() = inTo;
            return mSelection->mTimes.insert(std::move(inTime)).node;
        }
    };

    const IComponentParamRef mParam;
    Times mTimes;
};

}

IKeyframeSelectionRef KeyframeSelectionFactory::CreateSelection(const IComponentParamRef& inParam)
{
    return MakeObject<KeyframeSelection>(inParam);
}

}
