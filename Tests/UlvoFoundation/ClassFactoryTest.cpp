#include "TestObjects.h"
#include <UlvoFoundation/ClassFactory.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>
#include <stdexcept>

using namespace Ulvo;

namespace {

constexpr Guid kCityClassID{"7E1B2C90-22A8-4A0E-8B34-5A4F0D7C1E01"};

TEST(ClassFactoryTest, CreatesWhatWasRegisteredLast)
{
    EXPECT_EQ(ClassFactory::GetClassTokenFromClassID(kCityClassID), nullptr);
    EXPECT_THROW(CreateClassInstanceRef(kCityClassID), exClassNotFound);

    ClassFactory::RegisterUlvoClass<City>(kCityClassID, "City");
    const ClassMapEntry* const token = ClassFactory::GetClassTokenFromClassID(kCityClassID);
    ASSERT_NE(token, nullptr);
    EXPECT_EQ(ClassFactory::GetClassIDFromClassToken(token), kCityClassID);
    EXPECT_TRUE(InterfaceRef<City>(CreateClassInstanceRef(kCityClassID)));

    ClassFactory::RegisterUlvoClass<Guest>(kCityClassID, "City");
    EXPECT_EQ(ClassFactory::GetClassTokenFromClassID(kCityClassID), token);
    EXPECT_TRUE(IWeakReferenceCapableRef(CreateClassInstanceRef(kCityClassID)));

    TestReports reports;
    ClassFactory::RegisterUlvoClass<City>(kCityClassID, "Town");
    EXPECT_EQ(reports.Take().size(), 1u);
    EXPECT_TRUE(IWeakReferenceCapableRef(CreateClassInstanceRef(kCityClassID)));
}

TEST(ClassFactoryTest, NeverRegistersTheNilID)
{
    TestReports reports;
    ClassFactory::RegisterUlvoClass<City>(Guid(std::string_view("no class")), "City");
    EXPECT_EQ(ClassFactory::GetClassTokenFromClassID(Guid()), nullptr);
    EXPECT_THROW(CreateClassInstanceRef(Guid()), exClassNotFound);
}

TEST(ClassFactoryTest, TellsFailuresOfACreator)
{
    constexpr Guid kEmpty{"7E1B2C90-22A8-4A0E-8B34-5A4F0D7C1E02"}, kThrowing{"7E1B2C90-22A8-4A0E-8B34-5A4F0D7C1E03"};
    ClassFactory::RegisterUlvoClass(kEmpty, "Empty", [] { return UlvoUnknownRef(); });
    ClassFactory::RegisterUlvoClass(kThrowing, "Throwing",
                                    []() -> UlvoUnknownRef { throw std::runtime_error("no disc"); });
    EXPECT_THROW(CreateClassInstanceRef(kEmpty), InterfaceNotFoundException);
    EXPECT_THROW(CreateClassInstanceRef(kThrowing), std::runtime_error);
}

}
