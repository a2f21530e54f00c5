#pragma once
#include <Audio/AudioSourceItem.h>
#include <CV/Core/Types.h>
#include <Core/PreProcessContext.h>
#include <vector>

namespace CV {
struct RenderedSound {               // a sound that may be heard from a file
    IAudioRenderableRef mRenderable; // what a file is rendered from
    UTF16String mPreviewID;          // what it is found by
    FrameRate mFrameRate;
    TickTime mSourceStart, mSourceDuration; // the stretch of the renderable that it holds
    TickTime mStart, mEnd;                  // these three only as documents have them
    UInt32 mTrackID = 0;
};
using RenderedSounds = std::vector<RenderedSound>;

class
    AudioSourceFiles { // the rendered files of one owner: a track group, a clip track, a nested sequence. Made anew for each use
public:
    AudioSourceFiles(const ConstString& inProjectKey, const ISourceFactoryRef& inSourceFactory);
    SN::IAudioSourceFileRef FindSource(const RenderedSound& inSound) const; // complete or not; empty: none
    SN::IAudioSourceFileRef
    GetOrCreateSource(const RenderedSound& inSound) const; // a new one is not built; empty without a factory
    UInt32 CountToBuild(const RenderedSounds& inSounds) const;
    bool Build(const RenderedSounds& inSounds, const ZB::IAbortRef& inAbort) const; // in their order. False: aborted
    UInt64 GetSize(const RenderedSounds& inSounds) const;
    void KeepFiles(const RenderedSounds& inSounds, const PreProcessContext& inContext) const; // in PrepareSave
    AudioSourceItems Collect(const RenderedSounds& inSounds) const; // records of the complete ones, for the document
    AudioSourceItems Reopen(const AudioSourceItems& inItems, const RenderedSounds& inSounds,
                            bool inValidate) const; // after a load
    static Result Copy(const AudioSourceItems& inItems, const RenderedSounds& inSounds,
                       const UTF16String& inFolder); // and the records follow
private:
    ConstString mProjectKey;
    ISourceFactoryRef mSourceFactory;
};

namespace AudioSourceUtilities {
class AudioSourceCacheItem { // one place in the preview cache
public:
    AudioSourceCacheItem(const UTF16String& inPreviewID, const ConstString& inProjectKey); // no key: that of no project
    SN::IAudioSourceFileRef FindInCache() const;
    void AddToCache(const SN::IAudioSourceFileRef& inFile,
                    bool inRegisterPath) const; // true: deleted with the project unless a save keeps it
};
UInt32 GetSourceIndex(const std::vector<UInt32>& inVector, UInt32 inIndex);
void SaveSourceIndex(std::vector<UInt32>& ioVector, UInt32 inIndex);
UTF16String FormatGuidIndex(const Guid& inID, UInt32 inIndex);
}
}
