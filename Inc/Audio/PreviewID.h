#pragma once
#include <CV/Audio/AudioHashAccumulator.h>
#include <CV/Core/Types.h>
#include <functional>

namespace CV {
class PreviewID { // names the sound of a track, clip item or group as it is now, until that changes. Any thread
public:
    using Collect = std::function<void(AudioHashAccumulator& ioHash, bool inForce)>;
    Guid mID = Guid::CreateUnique();           // the first half; its owner stores it as "ID"
    void MarkStale(bool inForce = false);      // inForce: kept hashes below don't count next time
    UTF16String Get(const Collect& inCollect); // "GUID+hash"
private:
    UTF16String mText;
    UInt32 mState = 1, mTextState = 0; // one lock for all, never held while something is collected
    bool mForce = false;
};
UTF16String MakePreviewID(const Guid& inID, const AudioHashAccumulator& inHash);
}
