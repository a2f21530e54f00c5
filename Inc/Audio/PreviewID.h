#pragma once
#include <CV/Audio/AudioHashAccumulator.h>
#include <CV/Core/Types.h>
#include <functional>

namespace CV {

/// The name of the sound of a track or track group: the owner's GUID, "+", and a hash of how it sounds now.
/// Rendered files are found by it. The text is kept until the owner says that the sound has changed. Any thread.
class PreviewID {
public:
    using Collect = std::function<void(AudioHashAccumulator& ioHash, bool inForce)>;

    /// The first half of the name. Its owner stores it as "ID".
    Guid mID = Guid::CreateUnique();

    /// With inForce, the next Get has the hashes that the owner's parts keep made anew as well.
    void MarkStale(bool inForce = false);

    /// Calls inCollect when the text is out of date, with no lock held.
    UTF16String Get(const Collect& inCollect);

private:
    UTF16String mText;
    UInt32 mState = 1;     // counts the changes
    UInt32 mTextState = 0; // the change that mText was made after
    bool mForce = false;
};

/// The text of a preview ID.
UTF16String MakePreviewID(const Guid& inID, const AudioHashAccumulator& inHash);

}
