/*
 * Checks that clip logging data survives saving and loading, and which values its timecode setter
 * accepts. The first test writes a default object and a filled clone as text, reads each text back
 * through a project file and through the general serializer, and saves the results again to
 * compare them with the text. The second test probes the borders of the accepted time displays.
 */
#include <CV/Clip/IClipLoggingInfo.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/IProgress.h>
#include <CV/Core/SerializationErrors.h>
#include <Core/Serializer.h>
#include <Project/ProjectLoader.h>
#include <UlvoFoundation/ClassFactory.h>
#include <UlvoFoundation/TestFolder.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

using namespace CV;

namespace {

TEST(ClipLoggingInfoTest, SavesAndLoadsOnBothRoads)
{
    const TestFolder folder;
    const ImmutableString key = ImmutableString::CreateStatic("Project");
    const auto save = [&](const UlvoUnknownRef& inObject) {
        std::string text;
        EXPECT_EQ(Serializer::SaveObject(inObject, key, {}, 1, text), kResult_DocumentDone);
        return text;
    };
    // The fields are set on a clone, so fresh keeps its defaults and the checks below can look for
    // them in its saved text.
    const IClipLoggingInfoRef fresh(Ulvo::CreateClassInstanceRef(kClipLoggingInfoClassID));
    const IClipLoggingInfoRef info = fresh->Clone();
    info->SetCaptureMode(1);
    info->SetTapeName(u"T");
    info->SetClipName(u"C");
    info->SetDescription(u"D");
    info->SetScene(u"S");
    info->SetShotTake(u"1/2");
    info->SetLogNote(u"N");
    info->SetMediaInPoint(TickTime(1.0));
    info->SetMediaOutPoint(TickTime(2.0));
    info->SetMediaFrameRate(qelmediatypes::kFrameRate_VideoPAL);
    info->SetDateShot(Ulvo::Date(31, 12, 2010));
    info->SetTimecodeFormat(qelmediatypes::kTimeDisplay_35mmFeetFrames);
    EXPECT_NE(save(fresh).find("<DateShot>1980,1,1<"), std::string::npos);
    EXPECT_NE(save(fresh).find("<TimecodeFormat>999<"), std::string::npos);
    for (const IClipLoggingInfoRef& each : {fresh, info}) {
        std::string text = save(each);
        EXPECT_EQ(save(each->Clone()), text);
        const std::string version = "Version=\"4\"";
        for (const char* const number : {"4", "3", "2"}) {
            std::string old = text;
            // Just the number changes, while the elements stay as version 4 writes them. Versions
            // 4 and 3 load and are saved again as the same version 4 text, and 2 is refused.
            old.replace(old.find(version), version.size(), std::string("Version=\"") + number + "\"");
            folder.Write("Film.vqproj", old);
            UlvoUnknownRef fast, general;
            const bool isKnown = *number != '2';
            EXPECT_EQ(ProjectLoader::LoadProject(folder.GetPath("Film.vqproj"), {}, fast),
                      isKnown ? 0 : kResult_ObjectVersionTooOld);
            EXPECT_EQ(ResultSucceeded(Serializer::LoadObject(old, key, {}, general)), isKnown);
            if (!isKnown) continue;
            EXPECT_EQ(save(fast), text);
            EXPECT_EQ(save(general), text);
        }
    }
}

TEST(ClipLoggingInfoTest, TakesTimeDisplaysAlone)
{
    const IClipLoggingInfoRef info(Ulvo::CreateClassInstanceRef(kClipLoggingInfoClassID));
    for (const int format : {100, 112, 200, 201}) {
        info->SetTimecodeFormat(static_cast<TimeDisplay>(format));
        EXPECT_EQ(info->GetTimecodeFormat(), format);
    }
    TestReports reports;
    // The first four lie just outside 100 to 112 and 200 to 201. The 999 that a fresh object saves
    // is refused too, so the setter can't put that default back.
    for (const int format : {99, 113, 199, 202, 999})
        EXPECT_ANY_THROW(info->SetTimecodeFormat(static_cast<TimeDisplay>(format))) << format;
    EXPECT_EQ(info->GetTimecodeFormat(), 201);
}

}
