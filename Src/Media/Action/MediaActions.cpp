#include <Core/Action.h>
#include <Core/ExecutorHandlers.h>
#include <Media/Media.h>
#include <Utils/WholeStep.h>
#include <functional>
#include <memory>
#include <new>
#include <utility>

namespace CV {

namespace {
using Steps = std::vector<IUndoableRef>;

// A part of an edit, whose executor asks for lost messages. A roll-back goes on without them.
template <class Handler> void RunPart(Handler inHandler)
{
    const OnFailure takeBack([&] { inHandler.Rollback(); });
    inHandler.Commit();
}

// The steps by which others followed a change of a media. They heard of it when the whole edit was done, or undone.
struct Consequences {
    std::shared_ptr<Steps> mSteps = std::make_shared<Steps>();
    StepList mRun = {}; // keeps its room for a roll-back

    void Do()
    {
        if (!mSteps->empty()) RunPart(RedoHandler(ListSteps()));
    }

    void Undo()
    {
        if (!mSteps->empty()) RunPart(UndoHandler(ListSteps()));
    }

    const StepList& ListSteps()
    {
        mRun.clear();
        for (const IUndoableRef& step : *mSteps) mRun.push_back(step.Get());
        return mRun;
    }
};

// A change of nearly everything. It keeps what was there, and what the change made of it. A redo takes back what has
// followed the undo, and the next undo brings that again.
class ChangeMedia {
public:
    ChangeMedia(const MediaRef& inMedia, std::function<void(Media&)> inChange, const Consequences& inConsequences)
        : mMedia(inMedia), mChange(std::move(inChange)), mConsequences(inConsequences.mSteps)
    {
    }

    void Do()
    {
        Renew(mBefore);
        const OnFailure takeBack([&] { TakeBack(*mBefore); });
        if (mAfter) mMedia->PutBack(*mAfter);
        else {
            mChange(*mMedia.Get());
            Renew(mAfter);
        }
        mConsequencesOfUndo.Undo();
        mMedia->SetConsequences(mConsequences);
    }

    void Undo()
    {
        Renew(mAfter);
        const OnFailure takeBack([&] { TakeBack(*mAfter); });
        mMedia->PutBack(*mBefore);
        mConsequencesOfUndo.Do();
        mMedia->SetConsequences(mConsequencesOfUndo.mSteps);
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
    std::shared_ptr<Steps> mConsequences;
    Consequences mConsequencesOfUndo;
};

void CommitChange(const ITransactionRef& inTransaction, const MediaRef& inMedia, std::function<void(Media&)> inChange)
{
    const Consequences consequences;
    AddStep(inTransaction, ChangeMedia(inMedia, std::move(inChange), consequences));
    if (const TransactionRef own(inTransaction); own) own->AddAtEnd(Undoable<Consequences>::Create(consequences));
    else AddStep(inTransaction, consequences); // a host's own transaction
}

struct SetOfflineAction {
    MediaRef mMedia;
    UInt32 mReason;
    void Commit(const ITransactionRef& inTransaction) const
    {
        CommitChange(inTransaction, mMedia, [reason = mReason](Media& ioMedia) { ioMedia.SetOffline(reason); });
    }
};

struct SetMediaInfoAction {
    MediaRef mMedia;
    IMediaInfoRef mMediaInfo;
    void Commit(const ITransactionRef& inTransaction) const
    {
        const auto attach = [mediaInfo = mMediaInfo](Media& ioMedia) { ioMedia.AttachMediaInfo(mediaInfo); };
        CommitChange(inTransaction, mMedia, attach);
    }
};

// The importer may find another file behind the new settings.
struct SetMediaOpaqueDataAction {
    MediaRef mMedia;
    BinaryData mData;
    void Commit(const ITransactionRef& inTransaction) const
    {
        CommitChange(inTransaction, mMedia, [data = mData](Media& ioMedia) { ioMedia.SetMediaOpaqueData(data); });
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
