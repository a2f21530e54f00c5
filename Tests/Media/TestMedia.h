/*
 * Keeps media under a test root, where actions can change them, undo and redo, while a provider
 * answers for files that need not exist. Messages are read back from the root that received them.
 * The installed provider is shared by the whole program, so two of these projects must not live at
 * the same time.
 */
#pragma once
#include <CV/Core/IExecutor.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Media/MediaRelinking.h>
#include <Core/TestRoot.h>
#include <Media/Media.h>
#include <Media/TestMediaInfo.h>
#include <utility>

// A root with media below it, and the files that a host would find. No library is started.
struct TestMediaProject {
    explicit TestMediaProject(TestMediaInfoProvider::Files inFiles = {})
        : mProvider(TestMediaInfoProvider::Create(std::move(inFiles)))
    {
        CV::SetMediaInfoProvider(mProvider);
    }
    // Takes the provider out again, so that the next test does not find these files.
    ~TestMediaProject() { CV::SetMediaInfoProvider({}); }
    CV::MediaRef AddMedia(const CV::UTF16String& inFilePath) // as a load leaves it
    {
        const CV::MediaRef media = CV::Media::Create();
        media->SetFilePath(inFilePath);
        media->MarkMediaInfoStale();
        mRoot->AddChild(media);
        return media;
    }
    CV::MediaRef AddMedia(const TestMediaInfo::Ref& inMediaInfo) // online
    {
        const CV::MediaRef media = CV::Media::CreateFromMediaInfo(inMediaInfo, {}, {}, {});
        mRoot->AddChild(media);
        return media;
    }
    void Execute(const CV::IActionRef& inAction) { GetExecutor()->Execute(inAction); }
    void Undo() { GetExecutor()->Undo(1); }
    void Redo() { GetExecutor()->Redo(1); }
    template <class T> std::size_t Count() { return mRoot->TakeMessages<T>().size(); } // since the last time
    CV::IExecutorRef GetExecutor() { return mRoot->GetExecutor(); }

    // Declared first and therefore destroyed last, after the root and the provider.
    const CV::ICorvelRef mCorvel = CV::GetCorvel();
    const CV::InterfaceRef<TestMediaInfoProvider> mProvider;
    const CV::InterfaceRef<TestRoot> mRoot = CV::MakeObject<TestRoot>();
};
