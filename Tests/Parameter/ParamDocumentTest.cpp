/*
 * Saves parameters as text and loads them again, through the general parser and the fast reader,
 * which must accept the same documents and give the same result. The tests cover the exact text of
 * each kind, the forms of older versions, and input that is out of order, cut short or full of
 * values that are no numbers. Documents of older versions are put together from the class a
 * parameter stores itself as, a version number and the raw fields.
 */
#include "ParamFixture.h"
#include <cmath>

namespace CV {
namespace {

using testing::HasSubstr;
using testing::Not;

// Loads through both readers at once, so a test written against Load checks their agreement
// without saying so.
class ParamDocumentTest : public ParamTest {
protected:
    /// On both roads, which must agree. Empty when the document is refused.
    static IComponentParamRef Load(const std::string& inText)
    {
        UlvoUnknownRef general, fast;
        LoadWithParser(inText, general);
        LoadWithFastReader(inText, fast);
        EXPECT_EQ(bool(general), bool(fast));
        if (general && fast && !IAudioComponentParamPrivateRef(general)) { // without a stored stamp each has its own
            EXPECT_EQ(Save(general), Save(fast));
        }
        return IComponentParamRef(fast);
    }

    /// A parameter of the same class as inKind, as a version of that class has stored it.
    static IComponentParamRef Load(const IComponentParamRef& inKind, UInt32 inVersion, const std::string& inFields)
    {
        // The stored class is taken from inKind, which otherwise does not enter the result: its
        // keyframes and values are not copied.
        const StoredClass& stored = ISerializeableRef(inKind)->GetStoredClass();
        return Load(MakeDocument(stored, inVersion, "<Node Version=\"1\"></Node>" + inFields));
    }

    static std::string Keyframes(const std::string& inText) { return "<Keyframes>" + inText + "</Keyframes>"; }

    // Saves a parameter, looks for inText in the result and then loads it with each loader in
    // turn. Saving the loaded one must give the same text again, which also covers fields that are
    // not compared singly. Needs at least one keyframe, since the first one's value becomes the
    // start value.
    template <class T>
    void ExpectStored(const IComponentParamRef& inParam, const TestKeyframes<T>& inKeyframes, const std::string& inText)
    {
        AddTestKeyframes(inParam, inKeyframes, ZB::kfInterpolation_Hold);
        inParam->SetName(ImmutableString::CreateStatic("Größe"));
        Editor(inParam)->SetStartValue(ZB::ParamValue<T>(inKeyframes[0].second));
        // Locking comes last, because a locked parameter ignores a new start value.
        Direct(inParam)->SetLocked(true);
        const std::string text = Save(inParam);
        EXPECT_THAT(text, HasSubstr(inText));
        for (const auto load : kLoaders) {
            UlvoUnknownRef object;
            ASSERT_TRUE(ResultSucceeded(load(text, object)));
            const IComponentParamRef loaded(object);
            EXPECT_EQ(Save(loaded), text);
            EXPECT_EQ(GetTestKeyframes<T>(loaded), inKeyframes);
            EXPECT_EQ(StartValueOf<T>(loaded), inKeyframes[0].second);
            EXPECT_EQ(loaded->GetName(), u"Größe");
            EXPECT_TRUE(loaded->IsLocked());
        }
    }

    template <class T> void ExpectStored(const TestKeyframes<T>& inKeyframes, const std::string& inText)
    {
        ExpectStored(CreateTestParam<T>(), inKeyframes, inText);
    }
};

TEST_F(ParamDocumentTest, EveryKindWritesItsTextAndComesBackOnBothRoads)
{
    const std::string zero = "0.00000000000000000", zeros = zero + ',' + zero + ',' + zero + ',' + zero;
    // Times are stored in ticks, 254016000000 to the second. After time and value come mode,
    // flags, and then speed and influence of the incoming and the outgoing ease.
    ExpectStored<SInt32>({{-1, -7}, {1, 5}},
                         Keyframes("-254016000000,-7,4,0,0.,0.,0.,0.;254016000000,5,4,0,0.,0.,0.,0.;"));
    ExpectStored<UInt32>({{0, 4294967295}}, ">0,4294967295,4,");
    ExpectStored<SInt64>({{0, INT64_MIN}}, ">0,-9223372036854775808,4,");
    ExpectStored<UInt64>({{0, UINT64_MAX}}, ">0,18446744073709551615,4,");
    ExpectStored<float>({{0, 0.1f}, {1, 200}}, ">0,0.10000000149,4,0,0.,0.,0.,0.;254016000000,200.,");
    ExpectStored<double>({{0, 0.1}, {1, -1.7976931348623157e308}}, ">0,0.100000000000000005551115,4,");
    ExpectStored<bool>({{0, true}, {1, false}}, ">0,true,4,");
    // Text that holds one of the separators, such as "x,y;z", is written as Base64 behind a '='.
    // Text that begins with '=' itself must therefore still come back as it was. Markup characters
    // are only escaped.
    ExpectStored<UTF16String>({{0, u"a <ü>"}, {1, u"x,y;z"}, {2, u""}, {3, u"=YQ=="}},
                              ">0,a &lt;ü&gt;,4,0,0.,0.,0.,0.;254016000000,=eCx5O3o=,4,0,0.,0.,0.,0.,1;");
    // Control characters and U+FFFF take the Base64 form as well.
    ExpectStored<UTF16String>({{0, u"Two\vlines"}, {1, u"\v"}, {2, u"\uFFFF"}, {3, u"tab\tand\nline"}},
                              ">0,=VHdvC2xpbmVz,4,");
    // Half of a surrogate pair is no character; the text comes back empty, but the document still
    // loads.
    const IComponentParamRef halfCharacter = CreateTestParam<UTF16String>({{0, UTF16String(1, 0xDC00)}});
    EXPECT_EQ(ValueAt<UTF16String>(Load(Save(halfCharacter)), 0), u"");
    ExpectStored<Point>({{0, {100, 0.5}}},
                        Keyframes("0,100.00000000000000000:0.50000000000000000,4,0," + zeros + ",5,4," + zeros + ";"));
    // Binary keyframes do not share one list; each has numbered elements of its own.
    ExpectStored<BinaryData>({{0, Bytes("a")}, {1, {}}}, "<kf.1.position>254016000000 </kf.1.position>");
    ExpectStored<double>(CreateTimeComponentParam(), {{0, 0.5}},
                         Keyframes("0,0.500000000000000000000000,4,0," + zeros + ";"));
    // The current value is the start value, which ExpectStored has set from the first keyframe.
    ExpectStored<float>(CreateTestFader(1), {{0, 0.5f}}, "<CurrentValue>0.5</CurrentValue>");
    ExpectStored<bool>(CreateTestSwitch(false), {{0, true}}, "<CurrentValue>true</CurrentValue>");
}

TEST_F(ParamDocumentTest, EasesTangentsAndSettingsComeBack)
{
    const IComponentParamRef point = CreateTestParam<Point>();
    ZB::PointKeyframe keyframe(At(1), {1, 2});
    keyframe.mIncomingEase.mSpeed = 3;
    keyframe.mOutgoingEase.SetInfluence(0.25);
    keyframe.mIncomingTangent = {4, 5};
    keyframe.mOutgoingTangent = {6, 7};
    Direct(point)->AddKeyframe(keyframe, false);
    const ZB::PointKeyframe loaded = KeyframeAt<Point>(Load(Save(point)), 1);
    EXPECT_EQ(loaded.mIncomingEase.mSpeed, 3);
    EXPECT_EQ(loaded.mOutgoingEase.GetInfluence(), 0.25);
    EXPECT_EQ(loaded.mIncomingTangent, keyframe.mIncomingTangent);
    EXPECT_EQ(loaded.mOutgoingTangent, keyframe.mOutgoingTangent);

    const IComponentParamRef number = CreateTestParam<float>({{0, 9}});
    // The keyframe's 9 lies above the upper bound, so reading 4 from the copy shows that the
    // bounds were stored.
    SetBounds<float>(number, 1, 4);
    Direct(number)->SetParameterID(7);
    Direct(number)->SetUnitsString(ImmutableString::CreateStatic("%"));
    ZB::IControlRef(number)->SetValue(ZB::ParamValue<float>(2));
    const IComponentParamRef copy = Load(Save(number));
    EXPECT_EQ(ValueAt<float>(copy, 0), 4);
    EXPECT_EQ(Direct(copy)->GetParameterID(), 7);
    EXPECT_EQ(ZB::IControlRef(copy)->GetValueString() + ZB::IControlRef(copy)->GetUnitsString(), u"2.000000000000%");
}

TEST_F(ParamDocumentTest, AudioLeavesOutItsDefaults)
{
    const std::string text = Save(CreateTestFader(1));
    for (const char* const key : {"IsTimeVarying", "IsLocked", "CurrentValue", "LowerBound", "UpperBound"})
        EXPECT_THAT(text, Not(HasSubstr(key)));
    // The level 1 and the bounds are not in the text, yet they hold after loading: -3 is raised to
    // the lower bound 0.
    const ZB::IControlRef control(Load(text));
    EXPECT_EQ(control->GetValueString(), u"1.000000000000");
    control->SetValue(ZB::ParamValue<float>(-3));
    EXPECT_EQ(control->GetValueString(), u"0.000000000000");
}

TEST_F(ParamDocumentTest, AFaderWithoutKeyframesKeepsTheLevelThatWasHeard)
{
    // The two stored values disagree on purpose. Without keyframes the current value 0.25 wins
    // over the start keyframe's 0.5; with one, the keyframe decides.
    const std::string start = "<CurrentValue>0.25</CurrentValue><StartKeyframe>0,0.5,0,0,0,0,0,0</StartKeyframe>";
    EXPECT_EQ(ValueAt<float>(Load(CreateTestFader(1), 9, start), 0), 0.25f);
    EXPECT_EQ(ValueAt<float>(Load(CreateTestFader(1), 9, start + Keyframes("0,0.75,0,0,0,0,0,0;")), 0), 0.75f);
}

TEST_F(ParamDocumentTest, OlderVersionsAreReadInTheirForms)
{
    // The second number is the version whose eight fields are complete but whose eases still need
    // correcting. It differs by one between the two kinds, so the other versions are counted from
    // it.
    for (const auto& [kind, full] : {std::pair{CreateTestParam<float>(), 7}, {CreateTestFader(1), 8}}) {
        const TestKeyframes<float> expected{{1.5, 0.25f}};
        EXPECT_EQ(GetTestKeyframes<float>(Load(kind, 3, Keyframes("1.5  0.25 4;"))), expected);
        // Up to two versions before, times are seconds and fields are parted by spaces. One
        // version before, they are ticks and commas, and the 7 in the place of the flags is not
        // taken over.
        EXPECT_EQ(KeyframeAt<float>(Load(kind, full - 2, Keyframes("1.5 0.25 4;")), 1.5).mTemporalMode, 4u);
        EXPECT_EQ(KeyframeAt<float>(Load(kind, full - 1, Keyframes("0,0.25,4,7;")), 0).mTemporalFlags, 0u);

        // Both keyframes have speed 2 coming in and 4 going out. In the version to be corrected,
        // the one with mode 0 takes the incoming speed 2 for its outgoing side, with influence 0;
        // one version later the stored 4 stands.
        const std::string eased = Keyframes("0,1,0,0,2,0.5,4,0.5;254016000000,1,5,0,2,0.5,4,0.5;");
        const IComponentParamRef corrected = Load(kind, full, eased);
        EXPECT_EQ(KeyframeAt<float>(corrected, 0).mOutgoingEase.mSpeed, 2);
        EXPECT_EQ(KeyframeAt<float>(corrected, 0).mOutgoingEase.GetInfluence(), 0);
        EXPECT_EQ(KeyframeAt<float>(corrected, 1).mIncomingEase.GetInfluence(), 0.5);
        EXPECT_EQ(KeyframeAt<float>(Load(kind, full + 1, eased), 0).mOutgoingEase.mSpeed, 4);
        EXPECT_FALSE(Load(kind, 2, ""));
    }
    // Version 5 writes true as 1, version 8 as a word, so there a 1 reads as false.
    EXPECT_TRUE(ValueAt<bool>(Load(CreateTestParam<bool>(), 5, Keyframes("0 1 0;")), 0));
    EXPECT_FALSE(ValueAt<bool>(Load(CreateTestParam<bool>(), 8, Keyframes("0,1,0;")), 0));
    EXPECT_FALSE(Load(CreateTimeComponentParam(), 4, "<IsArbitraryDataType>true</IsArbitraryDataType>"));
    EXPECT_FALSE(Load(CreateTestParam<Point>(), 2, ""));

    const std::string inSeconds = "<KeyframeSetSize>1</KeyframeSetSize><kf.0.position>1.5 </kf.0.position>";
    EXPECT_EQ(GetKeyframeSeconds(Load(CreateTestParam<BinaryData>(), 1, inSeconds)), Seconds{1.5});
}

TEST_F(ParamDocumentTest, ListsAreSortedAndEndAtAnEmptyPiece)
{
    const IComponentParamRef kind = CreateTestParam<SInt32>();
    // The pieces are sorted by time, the first of two at time 0 wins, and the last one, without a
    // value, gets 0. A doubled separator counts as one, but a leading one gives an empty piece,
    // which ends the list before it has begun.
    const IComponentParamRef param = Load(kind, 8, Keyframes("254016000000,2;;0,1;0,9;508032000000"));
    EXPECT_EQ(GetTestKeyframes<SInt32>(param), (TestKeyframes<SInt32>{{0, 1}, {1, 2}, {2, 0}}));
    EXPECT_EQ(param->GetStartValue()->mPosition, kTime_Zero);
    EXPECT_TRUE(Load(kind, 8, Keyframes(";0,1;"))->IsEmpty());

    // The stated size is no more than a claim: the list ends where the elements end.
    const std::string boast = "<KeyframeSetSize>4000000000</KeyframeSetSize><kf.0.position>0 </kf.0.position>";
    EXPECT_EQ(GetKeyframeSeconds(Load(CreateTestParam<BinaryData>(), 2, boast)), Seconds{0});

    // The sixth field is an influence, which must lie between 0 and 1; one outside refuses the
    // whole document.
    EXPECT_FALSE(Load(kind, 8, Keyframes("0,1,0,0,0,1.5;")));
    ExpectReport("inInfluence >= 0.0 && inInfluence <= 1.0");
}

TEST_F(ParamDocumentTest, HostileKeyframesGiveAParameterWhoseValuesAreNumbers)
{
    // Among these are values that overflow when subtracted or scaled, times at both ends of the
    // 64-bit range, keyframes one tick apart, modes such as 99, and pieces with fields missing or
    // too many.
    const std::string texts[] = {
        "0,nan:nan,5,4,nan,nan,inf,0.5,5,4,inf,nan,1e999,-inf;254016000000,inf:-inf,5;",
        "0,1e308:-1e308,5,0,1e308,1,1e308,1,5,0,1e308,1e308,1e308,1e308;2540160000000,-1e308:1e308,5,0,1e308,1,1e308,1,"
        "5;",
        "0,3e38,5,0,3e38,1,-1e300,1;1,-3e38,0;2540160000000,3e38,5,0,1e300,1;",
        "-9223372036854775808,1,5,0,1,1,1,1;9223372036854775807,2,5,0,1,1,1,1;99999999999999999999999,3;",
        "0,1,99;254016000000,2,4294967295;508032000000,3,7;762048000000,4,8;1016064000000,5",
        "-254016000000,0,6;0,0,7,0,0,0,1e308;254016000000,0,8;508032000000,0,6;",
        "0,-1e308,6;1,1e308,7,0,0,0,45;254016000000,0,8;254016000001,-1e308,6;",
        "true,false:,;,,,;abc;0,1:2:3,5,"};
    const std::string bounds =
        "<LowerBound>nan</LowerBound><UpperBound>nan</UpperBound><CurrentValue>nan,nan</CurrentValue>";
    for (const IComponentParamRef& kind :
         {CreateTestParam<float>(), CreateTestParam<double>(), CreateTestParam<SInt32>(), CreateTestParam<Point>(),
          CreateTimeComponentParam(), CreateTestFader(1)}) {
        for (const std::string& text : texts) {
            SCOPED_TRACE(text);
            const IComponentParamRef param =
                Load(kind, ISerializeableRef(kind)->GetVersion(), bounds + Keyframes(text));
            ASSERT_TRUE(param);
            // An edit runs too, since it calculates with the loaded values and refits eases.
            Execute(Editor(Adopt(param))->CreateMoveSegmentAction(At(0.5), 1));
            // The times lie before, between and after the keyframes, as well as at the limits,
            // where a difference of two times could overflow.
            for (const TickTime& time :
                 {kTime_Min, At(-1), At(0), Ticks(1), At(0.5), At(1.5), At(2.5), At(3.5), kTime_Max}) {
                EXPECT_TRUE(std::isfinite(param->GetVelocity(time)));
                SwitchOnParamTypeClass::SwitchOnType(param->GetType(), [&]<class T>() {
                    const T value = GetParamValue<T>(param, time);
                    if constexpr (std::is_floating_point_v<T>) {
                        EXPECT_TRUE(std::isfinite(value));
                    } else if constexpr (std::is_same_v<T, Point>) {
                        EXPECT_TRUE(std::isfinite(value.x) && std::isfinite(value.y));
                    }
                });
            }
        }
    }
    mReports.Take(); // modes and ramps that make no sense are reported
}

}
}
