#include <Core/Action.h>
#include <Core/Actions/ExecutorHandlers.h>
#include <Media/Media.h>
#include <Utils/WholeStep.h>
#include <functional>
#include <memory>
#include <new>
#include <utility>

namespace CV {

namespace {
using Steps = std::vector<IUndoableRef>;

// A change of nearly everything. It keeps what was there, what the change made of it, and the steps by which others
// followed the change when they heard of it.
class ChangeMedia {
public:
    ChangeMedia(const MediaRef& inMedia, std::function<void(Media&)> inChange)
        : mMedia(inMedia), mChange(std::move(inChange))
    {
    }

    void Do()
    {
        const StepList consequences = ListConsequences();
        Renew(mBefore);
        const OnFailure takeBack([&] { TakeBack(*mBefore); });
        if (mAfter) mMedia->PutBack(*mAfter);
        else {
            mChange(*mMedia.Get());
            Renew(mAfter);
        }
        if (!consequences.empty()) RunHandler(RedoHandler(consequences));
        mMedia->SetConsequences(mConsequences);
    }

    void Undo()
    {
        const StepList consequences = ListConsequences();
        Renew(mAfter);
        const OnFailure takeBack([&] { TakeBack(*mAfter); });
        mMedia->PutBack(*mBefore);
        if (!consequences.empty()) RunHandler(UndoHandler(consequences));
    }

private:
    // The file may have changed since the last time. Without memory the former snapshot will do: a roll-back must go
    // on.
    void Renew(ObjectPtr<const Media::Snapshot>& ioSnapshot) const
    {
        try {
            ioSnapshot = mMedia->TakeSnapshot();
        } catch (const std::bad_alloc&) {
            if (!ioSnapshot) throw;
        }
    }

    StepList ListConsequences() const
    {
        StepList steps;
        for (const IUndoableRef& step : *mConsequences) steps.push_back(step.Get());
        return steps;
    }

    void TakeBack(const Media::Snapshot& inSnapshot) const
    {
        try {
            mMedia->PutBack(inSnapshot);
        } catch (...) { // the state is back, and the caller gets the failure that came first
        }
    }

    MediaRef mMedia;
    std::function<void(Media&)> mChange;
    ObjectPtr<const Media::Snapshot> mBefore, mAfter;
    std::shared_ptr<Steps> mConsequences = std::make_shared<Steps>();
};

struct SetOfflineAction {
    MediaRef mMedia;
    UInt32 mReason;
    void Commit(const ITransactionRef& inTransaction) const
    {
        AddStep(inTransaction, ChangeMedia(mMedia, [reason = mReason](Media& ioMedia) { ioMedia.SetOffline(reason); }));
    }
};

struct SetMediaInfoAction {
    MediaRef mMedia;
    IMediaInfoRef mMediaInfo;
    void Commit(const ITransactionRef& inTransaction) const
    {
        const auto attach = [mediaInfo = mMediaInfo](Media& ioMedia) { ioMedia.AttachMediaInfo(mediaInfo); };
        AddStep(inTransaction, ChangeMedia(mMedia, attach));
    }
};

// The importer may find another file behind the new settings.
struct SetMediaOpaqueDataAction {
    MediaRef mMedia;
    BinaryData mData;
    void Commit(const ITransactionRef& inTransaction) const
    {
        AddStep(inTransaction,
                ChangeMedia(mMedia, [data = mData](Media& ioMedia) { ioMedia.SetMediaOpaqueData(data); }));
    }
};

using SetMediaStartAction = SetValueAction<&Media::GetOriginalStart, &Media::SetStart>;
}

void Media::CommitConsequence(const IActionRef& inAction)
{
    const std::shared_ptr<Steps> consequences = mConsequences.lock();
    const TransactionRef transaction = Transaction::Create();
    ExecuteHandler handler(inAction, transaction);
    const OnFailure takeBack([&] { handler.Rollback(); });
    handler.Commit();
    const Steps& steps = transaction->GetSteps();
    if (consequences) consequences->insert(consequences->end(), steps.begin(), steps.end());
}

IActionRef Media::CreateSetOfflineAction(UInt32 inReason) { return CreateAction(SetOfflineAction{this, inReason}); }
IActionRef Media::CreateSetMediaInfoAction(const IMediaInfoRef& inMediaInfo, const FrameRate&)
{
    return CreateAction(SetMediaInfoAction{this, inMediaInfo});
}
IActionRef Media::CreateSetMediaOpaqueDataAction(const BinaryData& inData)
{
    return CreateAction(SetMediaOpaqueDataAction{this, inData});
}
IActionRef Media::CreateSetMediaStartAction(const TickTime& inStart)
{
    return CreateAction(SetMediaStartAction(this, inStart));
}

}
