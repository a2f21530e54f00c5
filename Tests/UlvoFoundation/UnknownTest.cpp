/*
 * Checks how references to objects count, convert, compare and fail, and how weak references find
 * an object without keeping it alive. GetCount and Alive make both sides visible: how many
 * references are held, and whether the object still exists. The tests rely on objects with two
 * interface bases, where equal objects can have unequal pointers. Handwritten and self-referring
 * classes cover a failed query and references made during destruction.
 */
#include "TestObjects.h"
#include <UlvoFoundation/Unknown.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>
#include <set>
#include <thread>
#include <vector>

using namespace Ulvo;

namespace {

TEST(InterfaceRefTest, HoldsOneCountForEachReference)
{
    InterfaceRef<City> city = MakeObject<City>();
    // A plain pointer adds no count. It points to one base, because a City contains UlvoUnknown
    // twice and the conversion from City itself would be ambiguous.
    IName* const object = city.Get();
    {
        InterfaceRef<IName> name = city;        // to a base: no query
        const InterfaceRef<IPlace> place(name); // across: a query
        const UlvoUnknownRef unknown = place;
        EXPECT_EQ(name->GetName(), 1);
        EXPECT_EQ(place->GetPlace(), 2);
        EXPECT_EQ(InterfaceRef<City>(unknown).Get(), city.Get());
        // City, name, place and unknown hold one count each; the temporary reference of the line
        // before has already given its own back.
        EXPECT_EQ(GetCount(object), 4);
        // Assigning a reference to itself must neither lose nor add a count.
        name = *&name;
        EXPECT_EQ(GetCount(object), 4);
        // A move hands the count over, so the total stays at 4 and the source is empty.
        const InterfaceRef<IName> moved = std::move(name);
        EXPECT_TRUE(name == NULL && moved != NULL);
        EXPECT_EQ(GetCount(object), 4);
    }
    EXPECT_EQ(GetCount(object), 1);
    // Copies the object, not the reference: the new City starts with a count of its own instead of
    // taking over the 4 or 1 of the first.
    const InterfaceRef<City> copy = MakeObject<City>(*city.Get());
    EXPECT_EQ(GetCount(static_cast<IName*>(copy.Get())), 1);
    EXPECT_EQ(Alive::sCount, 2);
    city.Clear();
    EXPECT_EQ(Alive::sCount, 1);
}

TEST(InterfaceRefTest, WhatAnObjectDoesNotAnswerIsEmpty)
{
    const InterfaceRef<City> city = MakeObject<City>();
    EXPECT_FALSE(IWeakReferenceCapableRef(city));
    EXPECT_FALSE(InterfaceRef<IPlace>(InterfaceRef<IName>()));
    EXPECT_FALSE(InterfaceRef<IPlace>(static_cast<IName*>(nullptr)));
    // Starts out as something other than null, so the check below proves that a failed query
    // clears it.
    void* answer = &answer;
    EXPECT_EQ(city->QueryInterface(Guid(), &answer), kResult_InterfaceNotSupported);
    EXPECT_EQ(answer, nullptr);
    EXPECT_EQ(GetCount(static_cast<IName*>(city.Get())), 1);
}

TEST(InterfaceRefTest, EmptyOneReportsAndThrowsEveryTime)
{
    TestReports reports;
    const InterfaceRef<IName> none;
    EXPECT_THROW(none->GetName(), NullInterfaceException);
    EXPECT_THROW(none->GetName(), NullInterfaceException);
    EXPECT_EQ(reports.Take(),
              std::vector<std::string>(2, "assertion mIPtr != NULL: Attempt to use a NULL InterfaceRef\r\n"));
}

// Lives on the stack in its test, so Release counts down without deleting.
class Refusing : public UlvoUnknown { // written by hand; answers nothing
public:
    SInt32 AddRef() override { return ++mCount; }
    SInt32 Release() override { return --mCount; }
    Result QueryInterface(const Guid&, void** outInterface) override
    {
        *outInterface = nullptr;
        return kResult_InterfaceNotSupported;
    }
    SInt32 mCount = 0;
};

TEST(InterfaceRefTest, ComparesObjectsNotPointers)
{
    const InterfaceRef<City> city = MakeObject<City>(), other = MakeObject<City>();
    const InterfaceRef<IName> name(city);
    const InterfaceRef<IPlace> place(city), none;
    // Name and place point to different bases of one City. They are equal because the comparison
    // goes by the object's identity, not by the address held.
    EXPECT_TRUE(name == place && place == name && place == city.Get() && name == name);
    EXPECT_TRUE(name != InterfaceRef<IPlace>(other) && name != other.Get());
    EXPECT_TRUE(none == none && none != name && name != none && none == static_cast<IName*>(nullptr) &&
                none != city.Get());
    EXPECT_EQ((std::set<UlvoUnknownRef>{name, place, city}.size()), 1u);

    Refusing refusing;
    {
        const InterfaceRef<Refusing> refuses(&refusing);
        // Identity has to be asked of the object, and this one doesn't answer. Throwing keeps a
        // failed query from passing as "not equal".
        EXPECT_THROW(static_cast<void>(refuses == name), IllegalComparisonException);
        EXPECT_THROW(static_cast<void>(name == refuses), IllegalComparisonException);
        // Against an empty reference the answer is known without a query, so nothing is thrown.
        EXPECT_FALSE(refuses == none);
        // The comparisons that threw must not leave a count behind.
        EXPECT_EQ(refusing.mCount, 1);
    }
    EXPECT_EQ(GetCount(static_cast<IName*>(city.Get())), 3);
}

TEST(ReferenceBrokerTest, RefusesNoObjectAndASecondOne)
{
    TestReports reports;
    const InterfaceRef<City> city = MakeObject<City>();
    {
        ReferenceBroker broker;
        EXPECT_EQ(broker.AcquireObject(), nullptr);
        EXPECT_THROW(broker.SetObject(nullptr), qelcore::config::Error);
        broker.SetObject(static_cast<IName*>(city.Get()));
        EXPECT_THROW(broker.SetObject(static_cast<IName*>(city.Get())), qelcore::config::Error);
        EXPECT_EQ(broker.AcquireObject(), static_cast<IName*>(city.Get()));
        // Returns to the one count that city holds: the broker refers to its object without
        // counting it, and the acquire above is given back here.
        EXPECT_EQ(broker.ReleaseObject(city.Get()), 1);
    }
    // The third report is about the object that is still set when the broker goes out of scope.
    EXPECT_EQ(reports.Take(), (std::vector<std::string>{"contract inObject != NULL: ", "contract mObject == NULL: ",
                                                        "assertion mObject == NULL: "}));
}

TEST(WeakReferenceTest, FindsTheObjectUntilItGoes)
{
    InterfaceRef<Guest> guest = MakeObject<Guest>();
    // The Guest behind other is a temporary that goes at the end of its own initializer, so other
    // refers to an object that no longer exists.
    const WeakReference weak(guest), same{InterfaceRef<IPlace>(guest)}, other(MakeObject<Guest>()), none;
    EXPECT_TRUE(weak == same && weak != other && weak != none);
    EXPECT_TRUE(weak && !none && !WeakReference(MakeObject<City>()) && !WeakReference(InterfaceRef<IName>()));
    EXPECT_TRUE(weak.Get() == guest);
    EXPECT_EQ(weak.Get().Get(), UlvoUnknownRef(guest).Get());
    EXPECT_FALSE(other.Get() || none.Get());
    EXPECT_EQ(Alive::sCount, 1);
    guest.Clear();
    EXPECT_EQ(Alive::sCount, 0);
    // The conversion to bool tells whether the reference was made from an object that supports it,
    // not whether that object still lives; Get has to be asked for that.
    EXPECT_TRUE(weak && !weak.Get());
}

class Leaving : public IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(Leaving, IWeakReferenceCapable)
public:
    explicit Leaving(bool& outFound) : mFound(outFound) {}
    ~Leaving()
    {
        const IWeakReferenceCapableRef self(this); // must not bring it back, nor delete it again
        // The count has already reached zero here, so the weak reference must find nothing
        // although the memory still exists. The result goes to a variable of the test, which
        // outlives the object.
        mFound = static_cast<bool>(WeakReference(self).Get());
    }

private:
    bool& mFound;
};

TEST(WeakReferenceTest, DoesNotReviveAnObjectThatIsGoing)
{
    // Starts as true, so that false can only come from the destructor.
    bool found = true;
    MakeObject<Leaving>(found);
    EXPECT_FALSE(found);
}

TEST(WeakReferenceTest, LastReleaseWinsAgainstOtherThreads)
{
    for (int round = 0; round < 50; ++round) {
        InterfaceRef<Guest> guest = MakeObject<Guest>();
        const WeakReference weak(guest);
        std::vector<std::thread> threads;
        for (int i = 0; i < 3; ++i)
            threads.emplace_back([weak] {
                while (const InterfaceRef<IPlace> place{weak.Get()}) EXPECT_EQ(place->GetPlace(), 4);
            });
        // Has to come before the joins: the loops end only when the object is gone.
        guest.Clear();
        for (std::thread& thread : threads) thread.join();
        EXPECT_EQ(Alive::sCount, 0);
    }
}

}
