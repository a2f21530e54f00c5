#include <Core/Action.h>
#include <Media/Media.h>
#include <functional>
#include <utility>

namespace CV {

namespace {
struct ChangeMedia { // a change of nearly everything: keeps what was there, and what the change made of it
    MediaRef mMedia;
    std::function<void(Media&)> mChange;
    ObjectPtr<const Media::Snapshot> mBefore, mAfter;
    void Do()
    {
        mBefore = mMedia->TakeSnapshot();
        if (mAfter) {
            mMedia->PutBack(*mAfter);
            return;
        }
        try {
            mChange(*mMedia.Get());
        } catch (...) {
            mMedia->PutBack(*mBefore);
            throw;
        }
    }
    void Undo()
    {
        mAfter = mMedia->TakeSnapshot();
        mMedia->PutBack(*mBefore);
    }
};

struct SetOfflineAction {
    MediaRef mMedia;
    UInt32 mReason;
    void Commit(const ITransactionRef& inTransaction) const
    {
        AddStep(inTransaction,
                ChangeMedia{mMedia, [reason = mReason](Media& ioMedia) { ioMedia.SetOffline(reason); }, {}, {}});
    }
};

struct SetMediaInfoAction {
    MediaRef mMedia;
    IMediaInfoRef mMediaInfo;
    void Commit(const ITransactionRef& inTransaction) const
    {
        AddStep(inTransaction,
                ChangeMedia{
                    mMedia, [mediaInfo = mMediaInfo](Media& ioMedia) { ioMedia.AttachMediaInfo(mediaInfo); }, {}, {}});
    }
};

struct SetMediaOpaqueDataAction { // the importer may find another file behind new settings
    MediaRef mMedia;
    BinaryData mData;
    void Commit(const ITransactionRef& inTransaction) const
    {
        AddStep(inTransaction,
                ChangeMedia{mMedia, [data = mData](Media& ioMedia) { ioMedia.SetMediaOpaqueData(data); }, {}, {}});
    }
};

using SetMediaStartAction = SetValueAction<&Media::GetOriginalStart, &Media::SetStart>;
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
