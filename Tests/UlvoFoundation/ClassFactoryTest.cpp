/*
 * Registers creators under class IDs and checks what creating an object by its ID then returns or
 * throws. Registration goes through static functions into state that the tests share, so each test
 * registers under IDs which the others don't use.
 */
#include "TestObjects.h"
#include <UlvoFoundation/ClassFactory.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>
#include <stdexcept>

using namespace Ulvo;

namespace {

TEST(ClassFactoryTest, CreatesWhatWasRegisteredLast)
{
    const Guid classID = Guid::CreateUnique();
    EXPECT_EQ(ClassFactory::GetClassTokenFromClassID(classID), nullptr);
    EXPECT_THROW(CreateClassInstanceRef(classID), exClassNotFound);

    ClassFactory::RegisterUlvoClass<City>(classID, "City");
    const ClassMapEntry* const token = ClassFactory::GetClassTokenFromClassID(classID);
    ASSERT_NE(token, nullptr);
    EXPECT_EQ(ClassFactory::GetClassIDFromClassToken(token), classID);
    EXPECT_TRUE(InterfaceRef<City>(CreateClassInstanceRef(classID)));

    // The same ID and name again swap the creator in place: the token stays the same.
    ClassFactory::RegisterUlvoClass<Guest>(classID, "City");
    EXPECT_EQ(ClassFactory::GetClassTokenFromClassID(classID), token);
    EXPECT_TRUE(IWeakReferenceCapableRef(CreateClassInstanceRef(classID)));

    TestReports reports;
    // Another name for a known ID gives one report, and the ID still creates objects that answer
    // to IWeakReferenceCapable.
    ClassFactory::RegisterUlvoClass<City>(classID, "Town");
    EXPECT_EQ(reports.Take().size(), 1u);
    EXPECT_TRUE(IWeakReferenceCapableRef(CreateClassInstanceRef(classID)));
}

TEST(ClassFactoryTest, NeverRegistersTheNilID)
{
    TestReports reports;
    // This text is no GUID, so the ID to register is the nil one, under which nothing may be found
    // afterwards.
    ClassFactory::RegisterUlvoClass<City>(Guid(std::string_view("no class")), "City");
    EXPECT_EQ(ClassFactory::GetClassTokenFromClassID(Guid()), nullptr);
    EXPECT_THROW(CreateClassInstanceRef(Guid()), exClassNotFound);
}

TEST(ClassFactoryTest, TellsFailuresOfACreator)
{
    constexpr Guid kEmpty{"7E1B2C90-22A8-4A0E-8B34-5A4F0D7C1E02"}, kThrowing{"7E1B2C90-22A8-4A0E-8B34-5A4F0D7C1E03"};
    // An empty reference from a creator becomes InterfaceNotFoundException, while what a creator
    // throws reaches the caller as it is.
    ClassFactory::RegisterUlvoClass(kEmpty, "Empty", [] { return UlvoUnknownRef(); });
    ClassFactory::RegisterUlvoClass(kThrowing, "Throwing",
                                    []() -> UlvoUnknownRef { throw std::runtime_error("no disc"); });
    EXPECT_THROW(CreateClassInstanceRef(kEmpty), InterfaceNotFoundException);
    EXPECT_THROW(CreateClassInstanceRef(kThrowing), std::runtime_error);
}

}
