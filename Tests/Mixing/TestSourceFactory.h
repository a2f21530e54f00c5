/*
 * Plays the host that renders sounds to files, and records what it was asked for. The factory
 * hands out silent files, each with a callback that creates the renderer of its sound and leaves
 * it in the factory for the test to examine. One lock covers the lists and the last renderer while
 * they change, since files may be built on other threads. TestAbort serves code that can be
 * cancelled.
 */
#pragma once
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Audio/ISourceFactory.h>
#include <CV/Core/Results.h>
#include <CV/FileCache/IFileCache.h>
#include <Sonarium/AudioSource.h>
#include <Sonarium/SonariumFactory.h>
#include <UlvoFoundation/File.h>
#include <UlvoFoundation/TestFolder.h>
#include <functional>
#include <mutex>
#include <utility>

/// A host's rendered file. It is silent, but it asks for the renderer of its sound when it is built.
class TestSourceFile : public SN::AudioFile, public CV::IFileOwner {
    ULVO_DERIVED_OBJECT(TestSourceFile, SN::AudioFile, CV::IFileOwner)
public:
    using AudioFile::AudioFile;
    void QuietFile(const CV::UTF16String&, CV::SInt32) override {}
    CV::Result RefreshFile(const CV::UTF16String&, std::set<CV::SInt32>&) override { return CV::kResult_Success; }
    CV::Result DeleteFile(const CV::UTF16String&) override
    {
        // The member is emptied before the call, so a hook that leads back here does not run
        // again. It runs while the file has not yet been deleted by this call.
        if (mOnDelete) std::exchange(mOnDelete, {})();
        return Ulvo::File::Delete(GetFilePath());
    }
    void NotifyProjectSave(const CV::ConstString&, CV::SInt32) override { mIsKept = true; }
    bool mIsKept = false;
    std::function<void()> mOnDelete; // called once
};

class TestSourceFactory : public CV::ISourceFactory {
    ULVO_OBJECT(TestSourceFactory, CV::ISourceFactory)
public:
    SN::IAudioSourceFileRef CreateSource(const CV::IAudioRenderableRef& inRenderable, const CV::TickTime& inDuration,
                                         const CV::TickTime& inStart, const CV::FrameRate& inFrameRate,
                                         const CV::UTF16String& inPreviewID) override
    {
        // The hook runs before the lock is taken, so it may call CreateSource itself. The mutex is
        // not recursive.
        if (mOnCreate) std::exchange(mOnCreate, {})();
        const std::lock_guard lock(mLock);
        // The pair is start and duration, not start and end: a sound from 2 to 5 is kept as (2,
        // 3).
        mSpans.emplace_back(inStart.ToSeconds(), inDuration.ToSeconds());
        // Names count up from "0.wav" with the size of mFiles, and start again there after
        // ForgetFiles.
        const CV::UTF16String path = mFolder.GetPath(std::to_string(mFiles.size()) + ".wav");
        mFiles.push_back(MakeFile(path, inRenderable, inFrameRate));
        return mFiles.back();
    }

    SN::IAudioSourceFileRef CreateSourceFromFile(const CV::IAudioRenderableRef& inRenderable, const CV::TickTime&,
                                                 const CV::FrameRate& inFrameRate, const CV::UTF16String&,
                                                 const CV::UTF16String& inFilePath) override
    {
        ++mOpenedCount;
        const auto file = CV::MakeObject<TestSourceFile>(inFilePath);
        // An unusable file is replaced by a new one at the same path. Neither kind enters mFiles
        // or mSpans; only mOpenedCount tells of the call.
        return file->IsValid(false) ? file : MakeFile(inFilePath, inRenderable, inFrameRate);
    }

    /// Files and what they were rendered from hold each other. Others may still be built meanwhile.
    void ForgetFiles()
    {
        std::vector<CV::InterfaceRef<TestSourceFile>> files;
        SN::IAudioGeneratorRef renderer; // they go without the lock
        // Locals are destroyed in reverse order, so the lock, declared last, is released before
        // the files and the renderer.
        const std::lock_guard lock(mLock);
        files.swap(mFiles);
        mSpans.clear();
        renderer.Swap(mLastRenderer);
    }

    const TestFolder mFolder;
    std::vector<CV::InterfaceRef<TestSourceFile>> mFiles;
    std::vector<std::pair<double, double>> mSpans;
    SN::IAudioGeneratorRef mLastRenderer;
    CV::UInt32 mLastPreroll = 0; // of the same sound
    int mOpenedCount = 0;
    std::function<void()> mOnCreate; // called once

private:
    std::mutex mLock;
    // CreateSource calls this with mLock held. The callback takes mLock too, so it must not run on
    // that thread before CreateSource is done.
    CV::InterfaceRef<TestSourceFile> MakeFile(const CV::UTF16String& inPath, const CV::IAudioRenderableRef& inSound,
                                              CV::FrameRate inRate)
    {
        const SN::AudioFileInfo info{inPath, inRate, inSound->GetOutputAudioChannelLayout(), CV::TickTime(1, inRate)};
        // The callback keeps the sound alive but holds the factory by a bare pointer, so the
        // factory must outlive any building of its files.
        return CV::MakeObject<TestSourceFile>(info, [this, inSound](const CV::TickTime&, SN::AudioBuffer&) {
            const CV::UInt32 preroll = inSound->GetPreroll();
            SN::IAudioGeneratorRef renderer;
            // The renderer is created without the lock, as a sound that needs a source from this
            // factory would otherwise wait for its own thread.
            const CV::Result result =
                inSound->CreateRenderer(SN::SonariumFactory::CreateAudioRenderContext({}), renderer);
            const std::lock_guard lock(mLock);
            mLastPreroll = preroll;
            // The swap moves the previous renderer into the local, which is destroyed after the
            // lock is released.
            mLastRenderer.Swap(renderer);
            return result;
        });
    }
};

// Reports an abort from the first query on, so work that asks can stop at its earliest check.
struct TestAbort : ZB::IAbort {
    ULVO_OBJECT(TestAbort, ZB::IAbort)
public:
    bool IsAborted() const override { return true; }
};
