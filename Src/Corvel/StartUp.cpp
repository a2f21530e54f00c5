#include "Commands.h"
#include "Corvel.h"
#include <CV/Corvel/Corvel.h>
#include <CV/FileCache/IFileCache.h>
#include <CV/Media/IPreviewCache.h>
#include <CV/Media/MediaRelinking.h>
#include <Core/CreatableClass.h>
#include <Core/LeftObject.h>
#include <Core/MessagePoolers.h>
#include <Marker/MarkerExecutorManager.h>
#include <Media/MediaRelinker.h>
#include <Media/Prefetch.h>
#include <Sonarium/Sonarium.h>
#include <TestCode/SelfTests.h>
#include <UlvoMessaging/Messaging.h>
#include <Zephyrbase/Initializer.h>
#include <atomic>
#include <qelcore/Threads.h>
#include <utility>
#include <xercesc/util/PlatformUtils.hpp>

namespace CV {

namespace {
struct XMLPlatform {
    XMLPlatform() { xercesc::XMLPlatformUtils::Initialize(); }
    ~XMLPlatform() { xercesc::XMLPlatformUtils::Terminate(); }
};

struct Messaging {
    Messaging() { Ulvo::Messaging::Initialize(); }
    ~Messaging() { Ulvo::Messaging::Terminate(); }
};

struct AudioRenderer {
    AudioRenderer() { SN::Initialize(); }
    ~AudioRenderer() { SN::Shutdown(); }
};

struct Registrations { // classes, tests and commands stay registered: doing so again changes nothing
    Registrations()
    {
        RegisterClasses();
        RegisterSelfTests();
        Commands::RegisterAll();
        RegisterMessagePoolers();
    }
    ~Registrations() { MessagePoolerDatabase::Clear(); }
};

struct RenderedInNoProject { // and never played in one: no project deletes it
    ~RenderedInNoProject()
    {
        try {
            GetCorvel()->GetFileCache()->PurgeDeletableFiles(IPreviewCache::kNoProjectContext);
        } catch (...) { // stopping must not fail, whatever a host throws
        }
    }
};

struct MediaRelinking {
    MediaRelinking() { InitializeMediaRelinking(); }
    ~MediaRelinking() { ShutdownMediaRelinking(); }
};

struct AudioPrefetching {
    AudioPrefetching() { InitializeAudioPrefetching(); }
    ~AudioPrefetching() { ShutdownAudioPrefetching(); }
};

struct LeftObjects { // a host may not pump again: the files of a project that a player was the last to hold would stay
    ~LeftObjects()
    {
        if (qelcore::threads::IsMainThread()) LeftObject::ReleaseAll();
    }
};

// What runs while the library is started, lowest first. It stops the other way round, also when a start fails half-way.
class Library {
public:
    Library() { mCorvel = GetCorvel(); }

private:
    XMLPlatform mXMLPlatform;
    Messaging mMessaging;
    ZB::Initializer mMediaFoundation;
    AudioRenderer mAudioRenderer;
    ICorvelRef mCorvel; // made last, but goes after those below
    Registrations mRegistrations;
    RenderedInNoProject mRenderedInNoProject;
    MediaRelinking mMediaRelinking;
    AudioPrefetching mAudioPrefetching;
    MarkerExecutorManager mMarkerExecutorManager;
    LeftObjects mLeftObjects;
};
}

static Ulvo::CriticalSection sInitLock; // guards changes of the next two
static Library* sLibrary = nullptr;
static std::atomic<SInt32> sInitRefCount{0};

bool IsInitialized() { return sInitRefCount > 0; }

void Initialize()
{
    const Ulvo::CriticalSectionLock lock(sInitLock);
    if (sInitRefCount == 0) {
        qelcore::threads::RegisterMainThread(); // another one may have loaded the library
        sLibrary = new Library;
    }
    ++sInitRefCount;
}

void Shutdown()
{
    const Ulvo::CriticalSectionLock lock(sInitLock);
    QELCORE_ASSERT(sInitRefCount > 0);
    if (sInitRefCount == 0 || --sInitRefCount > 0) return;
    delete std::exchange(sLibrary, nullptr);
}

void SetModule(const ObjectPtr<Ulvo::Module>& inModule)
{
    static ObjectPtr<Ulvo::Module> sModule;
    sModule = inModule;
}

}
