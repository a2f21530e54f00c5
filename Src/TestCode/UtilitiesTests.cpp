/*
 * Builds the "utils" suite: one test sends a GUID through text and back, one checks byte-order
 * conversion, and two run time arithmetic in long loops. In the byte-order test, _16 and _32 turn
 * raw bytes into a number as this machine reads them, and TestOne swaps that number when the
 * tested order is not the machine's own, then compares it. The expected values therefore hold on
 * little-endian and big-endian machines alike. CV_CHECK_ALL joins the two for nine rows of bytes
 * at a time.
 */
#include "SelfTests.h"
#include <UlvoFoundation/Types.h>
#include <bit>
#include <concepts>
#include <qelmediatypes/TickTime.h>

namespace CV {

namespace {

// The array length is part of the parameter type, so a row of the wrong size does not compile. The
// result depends on the machine: {0x01, 0x00} gives 0x0001 on a little-endian one and 0x0100 on a
// big-endian one.
Ulvo::UInt16 _16(const Ulvo::UInt8 (&inBytes)[2]) { return std::bit_cast<Ulvo::UInt16>(inBytes); }
Ulvo::UInt32 _32(const Ulvo::UInt8 (&inBytes)[4]) { return std::bit_cast<Ulvo::UInt32>(inBytes); }

// Both parameters are unsigned whatever T is, so signed and unsigned runs can share the same hex
// constants and the swap works on plain bits. T has to be two or four bytes wide, as any other
// size would go to the 32-bit swap.
template <std::integral T, std::endian Order>
bool TestOne(std::make_unsigned_t<T> inValue, std::make_unsigned_t<T> inResult)
{
    // On a little-endian machine {0x02, 0x01} arrives as 0x0102. The big-endian test swaps it to
    // 0x0201, while the little-endian test leaves it as it is.
    if (Order != std::endian::native)
        inValue = sizeof(T) == 2 ? __builtin_bswap16(inValue) : __builtin_bswap32(inValue);
    // Both sides need the cast. For SInt16, 0xfefc becomes -260; were one side left unsigned, it
    // would be promoted to 65276 and equal bits would compare as different.
    return static_cast<T>(inValue) == static_cast<T>(inResult);
}
// These names also serve the macro: the comma in TestOne<T, Order> would split a bare template
// name into two macro arguments.
constexpr auto TestOneBESInt16 = TestOne<Ulvo::SInt16, std::endian::big>,
               TestOneLESInt16 = TestOne<Ulvo::SInt16, std::endian::little>;
constexpr auto TestOneBEUInt16 = TestOne<Ulvo::UInt16, std::endian::big>,
               TestOneLEUInt16 = TestOne<Ulvo::UInt16, std::endian::little>;
constexpr auto TestOneBESInt32 = TestOne<Ulvo::SInt32, std::endian::big>,
               TestOneLESInt32 = TestOne<Ulvo::SInt32, std::endian::little>;
constexpr auto TestOneBEUInt32 = TestOne<Ulvo::UInt32, std::endian::big>,
               TestOneLEUInt32 = TestOne<Ulvo::UInt32, std::endian::little>;

}

// One check for each value, so that a failure names it.
#define CV_CHECK_ALL(TestOne, Bits, v0, v1, v2, v3, v4, v5, v6, v7, v8)                                                \
    ULVO_CHECK(TestOne(_##Bits(value##Bits[0]), v0));                                                                  \
    ULVO_CHECK(TestOne(_##Bits(value##Bits[1]), v1));                                                                  \
    ULVO_CHECK(TestOne(_##Bits(value##Bits[2]), v2));                                                                  \
    ULVO_CHECK(TestOne(_##Bits(value##Bits[3]), v3));                                                                  \
    ULVO_CHECK(TestOne(_##Bits(value##Bits[4]), v4));                                                                  \
    ULVO_CHECK(TestOne(_##Bits(value##Bits[5]), v5));                                                                  \
    ULVO_CHECK(TestOne(_##Bits(value##Bits[6]), v6));                                                                  \
    ULVO_CHECK(TestOne(_##Bits(value##Bits[7]), v7));                                                                  \
    ULVO_CHECK(TestOne(_##Bits(value##Bits[8]), v8))

Ulvo::TestPtr CreateUtilitiesTests()
{
    auto suite = std::make_unique<Ulvo::TestSuite>("utils");
    AddTest(*suite, "GUIDConverter", [](Ulvo::TestContext&) {
        const Ulvo::Guid originalGUID("3d3b5917-ea4e-463e-b79a-1f6f1ced323e");
        const Ulvo::UTF16String guidString = originalGUID.AsString();
        // Either letter case is accepted, since both spell the same GUID.
        ULVO_CHECK((guidString == Ulvo_STR("3d3b5917-ea4e-463e-b79a-1f6f1ced323e")) ||
                   (guidString == Ulvo_STR("3D3B5917-EA4E-463E-B79A-1F6F1CED323E")));
        // The text is parsed in the case AsString chose, and the GUIDs rather than the strings are
        // compared, so case cannot matter here.
        const Ulvo::Guid outGUID(guidString);
        ULVO_CHECK(outGUID == originalGUID);
    });
    AddTest(*suite, "EndianConverter", [](Ulvo::TestContext&) {
        // The macro pastes its Bits argument onto "value", so the arrays must be called value16
        // and value32 and have nine rows. The first two rows read the same in both orders; the
        // other seven are what reveals a missing or needless swap.
        const Ulvo::UInt8 value16[9][2] = {{0x00, 0x00}, {0xff, 0xff}, {0x01, 0x00}, {0x00, 0x02}, {0x02, 0x01},
                                           {0x78, 0x56}, {0x00, 0x80}, {0xfc, 0xfe}, {0xee, 0xdd}};
        const Ulvo::UInt8 value32[9][4] = {
            {0x00, 0x00, 0x00, 0x00}, {0xff, 0xff, 0xff, 0xff}, {0x01, 0x00, 0x00, 0x00},
            {0x00, 0x00, 0x00, 0x02}, {0x04, 0x03, 0x02, 0x01}, {0x34, 0x12, 0x78, 0x56},
            {0x00, 0x00, 0x00, 0x80}, {0xfa, 0xfb, 0xfc, 0xfe}, {0xbb, 0xcc, 0xee, 0xdd}};
        // Big-endian results read like the rows from left to right: {0x78, 0x56} is 0x7856.
        CV_CHECK_ALL(TestOneBESInt16, 16, 0, 0xffff, 0x0100, 0x0002, 0x0201, 0x7856, 0x0080, 0xfcfe, 0xeedd);
        CV_CHECK_ALL(TestOneBEUInt16, 16, 0, 0xffff, 0x0100, 0x0002, 0x0201, 0x7856, 0x0080, 0xfcfe, 0xeedd);
        // Little-endian results read from right to left: {0x00, 0x80} is 0x8000, which is the
        // lowest SInt16.
        CV_CHECK_ALL(TestOneLESInt16, 16, 0, 0xffff, 0x0001, 0x0200, 0x0102, 0x5678, 0x8000, 0xfefc,
                     static_cast<Ulvo::UInt16>(0xddee));
        CV_CHECK_ALL(TestOneLEUInt16, 16, 0, 0xffff, 0x0001, 0x0200, 0x0102, 0x5678, 0x8000, 0xfefc, 0xddee);
        CV_CHECK_ALL(TestOneBESInt32, 32, 0, ~Ulvo::UInt32(0), 0x01000000, 0x00000002, 0x04030201, 0x34127856,
                     0x00000080, 0xfafbfcfe, 0xbbcceedd);
        CV_CHECK_ALL(TestOneBEUInt32, 32, 0, ~Ulvo::UInt32(0), 0x01000000, 0x00000002, 0x04030201, 0x34127856,
                     0x00000080, 0xfafbfcfe, 0xbbcceedd);
        // Here too a row reaches the sign bit: {0x00, 0x00, 0x00, 0x80} becomes 0x80000000, the
        // lowest SInt32.
        CV_CHECK_ALL(TestOneLESInt32, 32, 0, ~Ulvo::UInt32(0), 0x00000001, 0x02000000, 0x01020304, 0x56781234,
                     0x80000000, 0xfefcfbfa, 0xddeeccbb);
        CV_CHECK_ALL(TestOneLEUInt32, 32, 0, ~Ulvo::UInt32(0), 0x00000001, 0x02000000, 0x01020304, 0x56781234,
                     0x80000000, 0xfefcfbfa, 0xddeeccbb);
    });
    // This and the next one are there to be timed. What they work out is stored, or there would be nothing to time.
    AddTest(*suite, "TimeToFramePerformance", [](Ulvo::TestContext&) {
        // Being volatile, the variable forces a real store on each pass, though nothing reads it.
        [[maybe_unused]] volatile Ulvo::SInt64 frame = 0;
        // Ten thousand steps of 0.3 lead from -1000 to about 2000, so both negative and positive
        // times are converted.
        qelmediatypes::TickTime time(-1000.0);
        const qelmediatypes::TickTime step(0.3);
        for (int i = 0; i < 10000; ++i) {
            frame = time.ToFrame64(qelmediatypes::kFrameRate_VideoNTSC);
            time += step;
        }
    });
    AddTest(*suite, "TimeAddFramesPerformance", [](Ulvo::TestContext&) {
        [[maybe_unused]] volatile Ulvo::SInt64 ticks = 0;
        qelmediatypes::TickTime time(-1000.0);
        for (Ulvo::SInt64 i = 0; i < 10000; ++i) {
            // The frames add up, as each pass starts from the last result: 0, then 1, then 2, up
            // to 9999, which is 49,995,000 frames in all. No pass can be worked out without the
            // one before.
            time = time.AddFrames(i, qelmediatypes::kFrameRate_VideoNTSC);
            ticks = time.GetTicks();
        }
    });
    return suite;
}

#undef CV_CHECK_ALL

}
