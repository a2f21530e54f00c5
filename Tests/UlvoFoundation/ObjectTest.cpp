/*
 * Checks how objects put together from interfaces, mix-ins and bases answer when asked for one of
 * their parts, and how a singleton comes and goes with its references. A class lists its own
 * parts, and what it doesn't list is looked up in its mix-ins and bases. Pointers are compared to
 * show that one object keeps one identity, whichever part the question starts from.
 */
#include "TestObjects.h"
#include <gtest/gtest.h>
#include <thread>
#include <vector>

using namespace Ulvo;

namespace {

class INode : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"5D2B7F43-4E3A-4B7C-8C93-0E4B2B7B6E11"};
};
class NodeImpl : public INode, public IName { // a mix-in: lends its parts, counts nothing
public:
    static constexpr Guid kInterfaceID{"0F6D6F53-5F4E-4E0C-9A44-3F4A3F0F7A02"};
    using Interfaces = InterfaceList<NodeImpl, IName, AsUnknown<INode>, INode, NodeImpl>;
    int GetName() const override { return 5; }
};
class Track : public IPlace, public NodeImpl, public IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(Track, IPlace, NodeImpl, IWeakReferenceCapable)
public:
    int GetPlace() const override { return 6; }
};
class IExtra : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"B1B0F9AC-0B2C-4E0B-A7B7-7F3B6D1D4C03"};
};
// Lists itself under an ID of its own, so a reference to one of its parts can be turned back into
// an AudioTrack. A plain Track has no such entry and gives an empty reference.
class AudioTrack : public Track, public IExtra {
    ULVO_DERIVED_OBJECT(AudioTrack, Track, IExtra, AudioTrack)
public:
    static constexpr Guid kInterfaceID{"3B4C8F0E-2A5F-4C55-9D8D-5B7C0C3E8D04"};
};
class BusyGuest : public Guest, public IExtra { // no entry answers for the whole: the first one does
    ULVO_DERIVED_OBJECT(BusyGuest, Guest, IExtra)
};

TEST(ObjectTest, AnswersWithItsOwnPartsThenThoseOfMixInsAndBases)
{
    const InterfaceRef<AudioTrack> track = MakeObject<AudioTrack>();
    const InterfaceRef<IExtra> extra(track);
    EXPECT_EQ(InterfaceRef<INode>(extra).Get(), track.Get());
    EXPECT_EQ(InterfaceRef<IPlace>(extra)->GetPlace(), 6);
    EXPECT_EQ(InterfaceRef<NodeImpl>(extra)->GetName(), 5);
    EXPECT_EQ(InterfaceRef<AudioTrack>(InterfaceRef<NodeImpl>(track)).Get(), track.Get());
    EXPECT_FALSE(InterfaceRef<AudioTrack>(MakeObject<Track>()));
    // The question starts from IExtra but must end at the INode part, and a weak reference must
    // lead to the same pointer.
    EXPECT_EQ(UlvoUnknownRef(extra).Get(), static_cast<INode*>(track.Get()));
    EXPECT_EQ(WeakReference(extra).Get().Get(), static_cast<INode*>(track.Get()));

    const InterfaceRef<BusyGuest> guest = MakeObject<BusyGuest>();
    EXPECT_EQ(UlvoUnknownRef(guest).Get(), static_cast<IExtra*>(guest.Get()));
    EXPECT_EQ(WeakReference(guest).Get().Get(), static_cast<IExtra*>(guest.Get()));
}

class Centre : public SingletonSupport<Centre>, public IName {
    ULVO_SINGLETON(Centre, IName)
public:
    int GetName() const override { return 8; }
    // Constructions in total, and instances not yet destroyed. They are atomic because the threads
    // below build and destroy instances.
    static inline std::atomic<int> sMade{0}, sAlive{0};

private:
    Centre()
    {
        ++sMade;
        // Fails if a new instance is built before the old one is gone.
        EXPECT_EQ(++sAlive, 1);
    }
    ~Centre()
    {
        // Taking and dropping a reference during destruction must not start a second one, which
        // would bring sAlive to -1.
        const InterfaceRef<IName> self(this);
        EXPECT_EQ(--sAlive, 0);
    }
};

TEST(SingletonSupportTest, SharesOneInstanceAndMakesANewOneAfterTheLastReference)
{
    Centre::sMade = 0;
    {
        const InterfaceRef<Centre> centre = Centre::GetInstance();
        EXPECT_EQ(MakeObject<Centre>().Get(), centre.Get());
        EXPECT_EQ(Centre::sMade, 1);
    }
    EXPECT_EQ(Centre::sAlive, 0);
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([] {
            // No thread keeps its reference between rounds, so the last one may go just while
            // another thread asks for the instance.
            for (int round = 0; round < 2000; ++round) EXPECT_EQ(Centre::GetInstance()->GetName(), 8);
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(Centre::sAlive, 0);
    // The block above made one instance, so anything over 1 was made by the threads. How many
    // depends on timing.
    EXPECT_GT(Centre::sMade, 1);
}

}
