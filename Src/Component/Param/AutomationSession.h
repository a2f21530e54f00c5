#pragma once
#include <Component/Param/AutomationRecorder.h>
#include <Component/Param/AutomationWriter.h>
#include <Component/Param/KeyframeStorage.h>
#include <atomic>
#include <optional>
#include <vector>

namespace CV {

/// What an audio parameter records, from the begin of its first render pass to the end of the last. What has been
/// flushed of it is played at once, but the history learns of it with the final write.
template <class T> struct AutomationSession {
    using StoragePtr = ObjectPtr<const KeyframeStorage<T>>;

    /// The storage without what was flushed, but with all that has been edited since: the final write comes after that.
    StoragePtr GetOwn(const StoragePtr& inStorage) const
    {
        return mIsFlushed ? MakeChanged(mOwn, mPlayed, inStorage) : inStorage;
    }

    void SetFlushed(const StoragePtr& inOwn, const StoragePtr& inPlayed)
    {
        mOwn = inOwn;
        mPlayed = inPlayed;
        mIsFlushed = true;
    }

    void ForgetFlushed()
    {
        mPasses.clear();
        mOwn = mPlayed = nullptr;
        mIsFlushed = false;
    }

    /// Makes the changes that lead from one storage to another in a third one.
    static StoragePtr MakeChanged(const StoragePtr& inStorage, const StoragePtr& inFrom, const StoragePtr& inTo)
    {
        if (inFrom == inTo) return inStorage;
        if (inStorage == inFrom) return inTo;
        const auto changed = std::make_shared<KeyframeStorage<T>>(*inStorage);
        changed->Change(*inFrom, *inTo);
        return changed;
    }

    ObjectPtr<AutomationRecorder> mRecorder; // of the newest pass
    SInt32 mPassCount = 0;
    std::vector<WrittenPass<T>> mPasses; // that were flushed
    StoragePtr mOwn, mPlayed;            // without and with what was flushed
    std::optional<T> mWrittenValue;      // the control's when the recording was handed to the host

    /// Until the recording is written, direct edits of keyframes are not announced.
    std::atomic<bool> mIsFlushed = false;
};

}
