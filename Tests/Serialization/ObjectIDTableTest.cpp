/*
 * Exercises a table that one flag turns either into a giver of numbers for objects or into a
 * finder of objects by number. MakeTable creates the table and runs Init with that flag, which has
 * to happen once and before other calls. The tests then cover both directions, calls that do not
 * fit the chosen direction, and calls in the wrong order.
 */
#include <Core/ObjectIDTable.h>
#include <UlvoFoundation/TestObjects.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

using namespace CV;

namespace {

ObjectIDTableRef MakeTable(bool inObjectsToIDs)
{
    const ObjectIDTableRef table = MakeObject<ObjectIDTable>();
    table->Init(inObjectsToIDs);
    return table;
}

TEST(ObjectIDTableTest, NumbersObjectsAsTheyAreFirstMet)
{
    const ObjectIDTableRef table = MakeTable(true);
    std::vector<InterfaceRef<City>> cities;
    for (UInt32 id = 1; id <= 1000; ++id) {
        cities.push_back(MakeObject<City>());
        // 77 is a marker: a search that finds nothing must leave the variable alone. It runs
        // before GetObjectID, so the search itself must not give out a number either.
        UInt32 found = 77;
        EXPECT_FALSE(table->FindObject(cities.back(), found));
        EXPECT_EQ(found, 77u);
        EXPECT_EQ(table->GetObjectID(cities.back()), id);
    }
    for (UInt32 id = 1; id <= 1000; ++id) { // whichever part of an object asks
        EXPECT_EQ(table->GetObjectID(UlvoUnknownRef(static_cast<IPlace*>(cities[id - 1].Get()))), id);
    }

    TestReports reports;
    // The new number 99 is refused with a report instead of an exception, and the object keeps
    // number 5.
    table->SetObjectID(cities[4], 99);
    EXPECT_EQ(table->GetObjectID(cities[4]), 5u);
    EXPECT_FALSE(table->FindObjectByID(5));
    EXPECT_EQ(reports.Take(), (std::vector<std::string>{"assertion success: ", "assertion !mObjectsToIDs: "}));
}

TEST(ObjectIDTableTest, FindsWhatWasReadByItsNumber)
{
    const ObjectIDTableRef table = MakeTable(false);
    const InterfaceRef<City> first = MakeObject<City>(), second = MakeObject<City>();
    // Number 0 is accepted here without an exception, yet the next line expects that it finds
    // nothing.
    for (const UInt32 id : {0u, 5u, 4000000000u}) table->SetObjectID(first, id);
    for (const UInt32 id : {0u, 2u, 6u, 3999999999u}) EXPECT_FALSE(table->FindObjectByID(id)) << id;
    for (const UInt32 id : {5u, 4000000000u}) {
        EXPECT_TRUE(table->FindObjectByID(id) == first);
        table->SetObjectID(second, id);
        EXPECT_TRUE(table->FindObjectByID(id) == second);
    }
}

TEST(ObjectIDTableTest, NumbersOfADamagedDocumentTakeNoMemory)
{
    const ObjectIDTableRef table = MakeTable(false);
    const InterfaceRef<City> city = MakeObject<City>();
    // The numbers double from 1024 up to 2 to the power of 30, so a list as long as the highest
    // number would need over a billion places for 21 entries.
    for (UInt32 id = 1024; id < 0x80000000u; id *= 2) table->SetObjectID(city, id);
    for (UInt32 id = 1024; id < 0x80000000u; id *= 2) EXPECT_TRUE(table->FindObjectByID(id) == city) << id;
}

TEST(ObjectIDTableTest, WantsToBeSetUpOnce)
{
    TestReports reports;
    const ObjectIDTableRef table = MakeObject<ObjectIDTable>();
    EXPECT_THROW(table->FindObjectByID(1), qelcore::config::Error);
    table->Init(false);
    EXPECT_THROW(table->Init(false), qelcore::config::Error);
    EXPECT_EQ(reports.Take(), (std::vector<std::string>{"contract mInited: ", "contract !mInited: "}));
}

}
