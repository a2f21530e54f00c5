/*
 * Supplies reference-counted objects with two interfaces each, and the means to see whether they
 * are counted and destroyed correctly. A member of type Alive raises a shared atomic count for as
 * long as its owner exists, so a test can compare that count with what it expects.
 */
#pragma once
#include <UlvoFoundation/Object.h>
#include <atomic>

// Objects of the tests, and how many of them are alive.
class Alive {
public:
    Alive() { ++sCount; }
    Alive(const Alive&) { ++sCount; }
    ~Alive() { --sCount; }
    static inline std::atomic<int> sCount{0};
};

class IName : public Ulvo::UlvoUnknown {
public:
    static constexpr Ulvo::Guid kInterfaceID{"0D4B36D4-4C24-49E9-96DB-42A0C79A6D2C"};
    virtual int GetName() const = 0;
};

class IPlace : public Ulvo::UlvoUnknown {
public:
    static constexpr Ulvo::Guid kInterfaceID{"8E0BE0D6-4B0C-4F39-8A79-2FC5D5B0E9C1"};
    virtual int GetPlace() const = 0;
};

class City : public IName, public IPlace {
    ULVO_OBJECT(City, IName, IPlace, City)
public:
    static constexpr Ulvo::Guid kInterfaceID{"D9A0C0D1-6E0B-45C1-8F0C-2D6B0B1F7F35"};
    // The reference counts up and down again during destruction; reaching zero a second time must
    // not delete the object again.
    ~City() { const Ulvo::UlvoUnknownRef self(this); } // as parts do that still refer to their owner
    int GetName() const override { return 1; }
    int GetPlace() const override { return 2; }

private:
    Alive mAlive;
};

class Guest : public IName, public IPlace, public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(Guest, IName, IPlace, Ulvo::IWeakReferenceCapable)
public:
    int GetName() const override { return 3; }
    int GetPlace() const override { return 4; }

private:
    Alive mAlive;
};

// Release answers the count that is left, so this pair reads it without changing it. Somebody else
// must hold the object, or the Release would be its last.
inline Ulvo::SInt32 GetCount(Ulvo::UlvoUnknown* inObject)
{
    inObject->AddRef();
    return inObject->Release();
}
