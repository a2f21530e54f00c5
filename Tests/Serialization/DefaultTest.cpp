/*
 * Checks defaults that depend on the document version, first by looking them up and then by
 * writing and reading values with them. The defaults below enter a registry when they are
 * constructed, one registry for each value type, and the tests find them there by class name, key
 * and version. A value equal to the default of its version is not written, so reading must use the
 * same version to get it back.
 */
#include <CV/Core/IProgress.h>
#include <CV/Core/ISerializeable.h>
#include <Core/DataReaderImpl.h>
#include <Core/DataWriterImpl.h>
#include <Core/InputValue.h>
#include <Core/ObjectIDTable.h>
#include <Core/OutputValue.h>
#include <Utils/Default.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

using namespace CV;

namespace {

// Two of them share version 5, and the order of construction decides: a lookup by version finds
// the first, 2.0, and a lookup of the latest finds the last, 3.0.
const Default<double> kSpeed("TestClip", "Speed", 1.0, 2), kLaterSpeed("TestClip", "Speed", 2.0, 5),
    kSameSpeed("TestClip", "Speed", 3.0, 5);
const Default<TickTime> kInPoint("TestClip", "InPoint", kTime_Invalid, 2);
const Default<SInt32> kEarly("TestClip", "Early", 7, 0);
const ImmutableString kSpeedKey = ImmutableString::CreateStatic("Speed");

TEST(DefaultTest, HoldsFromItsVersionOn)
{
    // A default holds until the next one begins: version 4 still has the 1.0 from version 2. Any
    // of the three objects gives this answer, not the value it was made with.
    for (const auto& [version, value] : {std::pair(2u, 1.0), {4u, 1.0}, {5u, 2.0}, {0xFFFFFFFFu, 2.0}}) {
        EXPECT_EQ(DefaultRegistry<double>::GetDefaultValue(u"TestClip", kSpeedKey, version), value) << version;
        for (const Default<double>* each : {&kSpeed, &kLaterSpeed, &kSameSpeed})
            EXPECT_EQ(each->GetValue(version), value) << version;
    }
    EXPECT_EQ(DefaultRegistry<double>::GetLatestVersionDefaultValue(u"TestClip", kSpeedKey), 3.0);
    EXPECT_EQ(kSpeed.GetValue(1), 1.0);

    TestReports reports;
    EXPECT_EQ(DefaultRegistry<double>::GetDefault(u"TestClipSpeed", 1), nullptr);
    // The lookup by version does not find a default that begins at version 0, not even for version
    // 9, but the lookup of the latest does.
    EXPECT_EQ(DefaultRegistry<SInt32>::GetDefault(u"TestClipEarly", 9), nullptr);
    EXPECT_EQ(DefaultRegistry<SInt32>::GetLatestVersionDefaultValue(u"TestClip", kEarly.GetKeyName()), 7);
    EXPECT_EQ(reports.Take(),
              (std::vector<std::string>{"assertion defaultClass != NULL: ", "assertion defaultClass != NULL: "}));
    EXPECT_EQ(DefaultRegistry<bool>::GetDefault(u"TestClipSpeed", 2), nullptr); // each type has its own
    EXPECT_EQ(reports.Take().size(), 1u);
}

TEST(DefaultTest, IsLeftOutOfDocumentsAndComesBack)
{
    for (const double speed : {1.0, 2.0}) {
        OutputValueTree output;
        DataWriterImpl writer(output);
        WriteWithDefault(u"TestClip", kSpeedKey, 3, writer, speed);
        kInPoint.Write(3, writer, kTime_Invalid);
        // Version 3 still has 1.0 as its default, so 2.0 is written although it becomes the
        // default from version 5 on.
        EXPECT_EQ(output.mRoot.FindValue("Speed") != nullptr, speed == 2.0);
        EXPECT_EQ(output.mRoot.FindValue("InPoint"), nullptr);

        InputValueTree input;
        ToInputValue(output, input);
        DataReaderImpl reader(input);
        // Neither a default nor a stored value, so it would show if reading left the variable
        // alone.
        double readSpeed = 9;
        TickTime readTime;
        ReadWithDefault(u"TestClip", kSpeedKey, 3, reader, readSpeed);
        kInPoint.Read(3, reader, readTime);
        EXPECT_EQ(readSpeed, speed);
        EXPECT_EQ(readTime, kTime_Invalid);
    }
    OutputValueTree output;
    DataWriterImpl writer(output);
    TestReports reports;
    EXPECT_THROW(WriteWithDefault(u"", kSpeedKey, 3, writer, 1.0), qelcore::config::Error);
    EXPECT_THROW(WriteWithDefault(u"TestClip", ImmutableString(), 3, writer, 1.0), qelcore::config::Error);
    EXPECT_EQ(reports.Take(),
              (std::vector<std::string>{"contract !inClassName.empty(): ", "contract !inKeyName.empty(): "}));
}

}
