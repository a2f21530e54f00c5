/*
 * Builds the "core" test suite for property maps: plain and string values, frame rates, opaque
 * objects, binary data, undo and redo, saving and loading, and cloning. Three small classes serve
 * as opaque values, two of which can be serialized. Each test starts from a new, empty set of
 * properties made by CreateProperties. The save tests send it through SaveAndLoad, which turns it
 * into text and back, and then read from the loaded copy, so only what reached the text can be
 * found.
 */
#include "SelfTests.h"
#include <CV/Core/ClassIDs.h>
#include <CV/Core/IExecutor.h>
#include <CV/Core/IProgress.h>
#include <CV/Core/IProperties.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <Core/Executor.h>
#include <Core/PropertyMap.h>
#include <Core/Serializer.h>
#include <UlvoFoundation/ClassFactory.h>
#include <iterator>

namespace CV {

// An opaque value without serialization, which is why it is stored only with inPersistent set to
// false.
class TestOpaqueProperty : public UlvoUnknown {
    ULVO_OBJECT(TestOpaqueProperty, TestOpaqueProperty)
public:
    // Identifies the concrete class, so that a test can turn an UlvoUnknownRef back into a
    // TestOpaqueProperty and read mValue.
    static constexpr Guid kInterfaceID{"8F90811F-B684-47BF-9448-EA9556217563"};
    SInt32 mValue = 0;
};

// An opaque value that can be saved, holding a single integer. It has no default constructor, so
// every place that makes one must choose a starting value.
class OpaquePersistentProperty : public ISerializeable {
    ULVO_OBJECT(OpaquePersistentProperty, ISerializeable, OpaquePersistentProperty)
public:
    static constexpr Guid kInterfaceID{"1E606350-67C2-4f38-9A22-325F70F81E62"};
    // The 2 has to agree with the version SerializeIn asserts; raising one without the other would
    // trip the assertion on loading.
    static constexpr StoredClass kStored{"OpaquePersistentProperty", kInterfaceID, 2};
    explicit OpaquePersistentProperty(SInt32 inValue) : mValue(inValue) {}
    const StoredClass& GetStoredClass() const override { return kStored; }
    // Checks the stored version and then leaves the actual reading to the base class.
    void SerializeIn(UInt32 inVersion, DataReader& inReader) override
    {
        QELCORE_ASSERT(inVersion == 2);
        ISerializeable::SerializeIn(inVersion, inReader);
    }
    // Serves both directions: mValue is written when the part is writing and filled when it is
    // reading, so the name and the field are stated just once.
    void Serialize(StoredPart& ioPart) override { ioPart.Value("mValue", mValue); }
    SInt32 mValue;
};

// An opaque value of variable length, used to test repeated sections.
class OpaqueVectorProperty : public ISerializeable {
    ULVO_OBJECT(OpaqueVectorProperty, ISerializeable, OpaqueVectorProperty)
public:
    static constexpr Guid kInterfaceID{"5A7D02C9-83E4-4B1F-96D0-C2F81B3E7A45"};
    static constexpr StoredClass kStored{"OpaqueVectorProperty", kInterfaceID, 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    // The layout is one "Values" section with an "Item" section per element, each holding a
    // "Value". The list {3, -1, 3, 1500} thus becomes four items in that order.
    void Serialize(StoredPart& ioPart) override
    {
        StoredPart list = ioPart.Section("Values");
        // Writing knows the length from the vector, while reading learns it by asking for items
        // until NextSection returns a part that tests false. Each item read appends an element and
        // fills it through the reference from emplace_back. Existing elements are not cleared, so
        // reading expects an empty vector.
        if (ioPart.IsWriting())
            for (SInt32& value : mValues) list.NextSection("Item").Value("Value", value);
        else
            while (StoredPart item = list.NextSection("Item")) item.Value("Value", mValues.emplace_back());
    }
    std::vector<SInt32> mValues;
};

class CoreTests {
public:
    // Registers the tests in one suite and passes it to the caller. Apart from the constant
    // kSavedKey the tests share no state.
    static Ulvo::TestPtr CreateSuite()
    {
        auto suite = std::make_unique<Ulvo::TestSuite>("core");
        AddTest(*suite, "SetATransientProperty", [](Ulvo::TestContext&) {
            const IPropertiesRef properties = CreateProperties();
            const ImmutableString key = ImmutableString::CreateStatic("long.property");
            const UInt64 value = 1500;
            properties->SetValue(key, value, /*inPersistent=*/false);

            // Starts at a value other than 1500, so equality afterwards shows that GetValue really
            // filled it.
            UInt64 value2 = 0;
            const bool found = properties->GetValue(key, value2);
            ULVO_CHECK(found);
            ULVO_CHECK(value == value2);
        });
        AddTest(*suite, "SetAPersistentProperty", [](Ulvo::TestContext&) {
            const IPropertiesRef properties = CreateProperties();
            // A second interface on the same object: actions created here change what properties
            // returns.
            const IPropertyActionsRef propertyActions(properties);
            ULVO_CHECK(propertyActions != NULL);
            const ImmutableString key = ImmutableString::CreateStatic("long.prop");
            const UInt32 value = 66;
            const IActionRef setItemPropertyAction = propertyActions->CreateSetValueAction(key, value);
            ULVO_CHECK(setItemPropertyAction != NULL);

            UInt64 value2 = 17; // any type reads it
            // Creating the action must not change anything yet, so the key is missing. A failed
            // lookup also has to leave the caller's variable alone, which is why 17 is checked
            // afterwards.
            bool found = properties->GetValue(key, value2);
            ULVO_CHECK(!found);
            ULVO_CHECK(value2 == 17);

            const IExecutorRef executor(Executor::Create());
            executor->Execute(setItemPropertyAction);
            // Each read gets a fresh variable with its own starting number, none of them 66, so a
            // value left over from an earlier read cannot pass for a result.
            UInt64 value3 = 33;
            found = properties->GetValue(key, value3);
            ULVO_CHECK(found);
            ULVO_CHECK(value3 == value);

            // Undoing the first set removes the key altogether; it does not leave a zero behind.
            // The lookup fails and 44 stays as it was.
            executor->Undo();
            UInt64 value4 = 44;
            found = properties->GetValue(key, value4);
            ULVO_CHECK(!found);
            ULVO_CHECK(value4 == 44);

            executor->Redo();
            UInt64 value5 = 55;
            found = properties->GetValue(key, value5);
            ULVO_CHECK(found);
            ULVO_CHECK(value5 == value);
        });
        AddTest(*suite, "SetATransientStringProperty", [](Ulvo::TestContext&) {
            const IPropertiesRef properties = CreateProperties();
            const ImmutableString key = ImmutableString::CreateStatic("string.property");
            const UTF16String value = u"Fish Stix";
            properties->SetValue(key, value, /*inPersistent=*/false);

            UTF16String value2;
            const bool found = properties->GetValue(key, value2);
            ULVO_CHECK(found);
            ULVO_CHECK(value == value2);
        });
        AddTest(*suite, "SetAPersistentStringProperty", [](Ulvo::TestContext&) {
            const IPropertiesRef properties = CreateProperties();
            const IPropertyActionsRef propertyActions(properties);
            ULVO_CHECK(propertyActions != NULL);
            const ImmutableString key = ImmutableString::CreateStatic("string.prop");
            const UTF16String value = u"unagi";
            const IActionRef setItemPropertyAction = propertyActions->CreateSetValueAction(key, value);
            ULVO_CHECK(setItemPropertyAction != NULL);

            // Same scheme as the numeric test: every read starts from a different word, so an
            // untouched string can be told from a filled one.
            UTF16String value2 = u"teka maki";
            bool found = properties->GetValue(key, value2);
            ULVO_CHECK(!found);
            ULVO_CHECK(value2 == u"teka maki");

            const IExecutorRef executor(Executor::Create());
            executor->Execute(setItemPropertyAction);
            UTF16String value3 = u"maguro";
            found = properties->GetValue(key, value3);
            ULVO_CHECK(found);
            ULVO_CHECK(value3 == value);

            // The key had no value before the action, so undo makes it missing again and the word
            // in value4 must survive.
            executor->Undo();
            UTF16String value4 = u"hamachi";
            found = properties->GetValue(key, value4);
            ULVO_CHECK(!found);
            ULVO_CHECK(value4 == u"hamachi");

            executor->Redo();
            UTF16String value5 = u"ebi";
            found = properties->GetValue(key, value5);
            ULVO_CHECK(found);
            ULVO_CHECK(value5 == value);
        });
        AddTest(*suite, "SetAnUlvoFrameRateProperty", [](Ulvo::TestContext&) {
            const IPropertiesRef properties = CreateProperties();
            using namespace qelmediatypes;
            // Covers video and audio rates and also kFrameRate_Zero, which must survive both
            // conversions like the others.
            const FrameRate testRates[] = {
                kFrameRate_Video10,    kFrameRate_Video12,     kFrameRate_Video12_5,    kFrameRate_Video15,
                kFrameRate_23976,      kFrameRate_Film24,      kFrameRate_VideoPAL,     kFrameRate_VideoNTSC,
                kFrameRate_Video30,    kFrameRate_VideoPAL_HD, kFrameRate_VideoNTSC_HD, kFrameRate_Video60,
                kFrameRate_Video100,   kFrameRate_Video1000,   kFrameRate_Audio8000,    kFrameRate_Audio11025,
                kFrameRate_Audio22050, kFrameRate_Audio32000,  kFrameRate_Audio44100,   kFrameRate_Audio48000,
                kFrameRate_Audio88200, kFrameRate_Audio96000,  kFrameRate_Audio192000,  kFrameRate_Zero};
            const ImmutableString key = ImmutableString::CreateDynamic("framerate.property");
            const ImmutableString floatKey = ImmutableString::CreateDynamic("framerate_as_float64.property");
            // Both keys are reused for every rate, so each pass has to clear them before the next
            // one begins.
            for (std::size_t ratesIndex = 0; ratesIndex < std::size(testRates); ++ratesIndex) {
                // First route: the rate is stored as a whole number of ticks per frame and rebuilt
                // with FrameRate::Create.
                properties->SetValue(key, testRates[ratesIndex].GetTicksPerFrame(), /*inPersistent=*/false);
                SInt64 ticksPerFrame = 0;
                bool foundProperty = properties->GetValue(key, ticksPerFrame);
                ULVO_CHECK(foundProperty);
                const FrameRate verifyRate = FrameRate::Create(ticksPerFrame);
                ULVO_CHECK(verifyRate == testRates[ratesIndex]);

                // Second route: the rate is stored as a floating-point number and rebuilt by the
                // constructor. Fractional rates such as kFrameRate_23976 must still compare equal
                // after the trip.
                properties->SetValue(floatKey, testRates[ratesIndex].GetValue(), /*inPersistent=*/false);
                double framesPerSecond = 0.0;
                foundProperty = properties->GetValue(floatKey, framesPerSecond);
                ULVO_CHECK(foundProperty);
                const FrameRate verifyFloatFrameRate(framesPerSecond);
                ULVO_CHECK(verifyFloatFrameRate == testRates[ratesIndex]);

                properties->ClearValue(key);
                // The variable still holds the number from the earlier read, so the returned flag
                // is what shows that the key is gone.
                foundProperty = properties->GetValue(key, ticksPerFrame);
                ULVO_CHECK(!foundProperty);
                properties->ClearValue(floatKey);
                foundProperty = properties->GetValue(floatKey, framesPerSecond);
                ULVO_CHECK(!foundProperty);
            }
        });
        AddTest(*suite, "SetAnOpaqueTransientProperty", [](Ulvo::TestContext&) {
            const IPropertiesRef properties = CreateProperties();
            const ImmutableString key = ImmutableString::CreateStatic("opaque.property");
            const auto opaqueProperty = MakeObject<TestOpaqueProperty>();
            opaqueProperty->mValue = 1570;
            properties->SetOpaqueUnknown(key, opaqueProperty, /*inPersistent=*/false);

            UlvoUnknownRef unknown;
            const bool found = properties->GetOpaque(key, unknown);
            ULVO_CHECK(found);
            // The property comes back as a general reference and must be converted before mValue
            // can be read.
            const InterfaceRef<TestOpaqueProperty> outOpaqueProperty(unknown);
            // The references themselves are compared: a transient opaque property gives back the
            // very object that was stored.
            ULVO_CHECK(outOpaqueProperty == opaqueProperty);
            ULVO_CHECK(outOpaqueProperty->mValue == opaqueProperty->mValue);
        });
        AddTest(*suite, "SetAnOpaquePersistentProperty", [](Ulvo::TestContext&) {
            const IPropertiesRef properties = CreateProperties();
            const IPropertyActionsRef propertyActions(properties);
            ULVO_CHECK(propertyActions != NULL);
            const ImmutableString key = ImmutableString::CreateStatic("opaque.prop");
            const auto opaqueProperty = MakeObject<OpaquePersistentProperty>(40809);
            const IActionRef setItemPropertyAction = propertyActions->CreateSetOpaqueAction(key, opaqueProperty);
            ULVO_CHECK(setItemPropertyAction != NULL);

            auto opaqueProperty2 = MakeObject<OpaquePersistentProperty>(11111);
            // Nothing has been executed, so the lookup fails and the object passed in keeps its
            // 11111.
            bool found = properties->GetOpaque(key, opaqueProperty2);
            ULVO_CHECK(!found);
            ULVO_CHECK(opaqueProperty2->mValue == 11111);

            const IExecutorRef executor(Executor::Create());
            executor->Execute(setItemPropertyAction);
            auto opaqueProperty3 = MakeObject<OpaquePersistentProperty>(22222);
            found = properties->GetOpaque(key, opaqueProperty3);
            ULVO_CHECK(found);
            // Here the values are compared, not the references as in the transient test: 22222
            // must have given way to 40809.
            ULVO_CHECK(opaqueProperty3->mValue == opaqueProperty->mValue);

            // Removes the property again, so the object made with 33333 must come through the
            // failed lookup unchanged.
            executor->Undo();
            auto opaqueProperty4 = MakeObject<OpaquePersistentProperty>(33333);
            found = properties->GetOpaque(key, opaqueProperty4);
            ULVO_CHECK(!found);
            ULVO_CHECK(opaqueProperty4->mValue == 33333);

            executor->Redo();
            auto opaqueProperty5 = MakeObject<OpaquePersistentProperty>(44444);
            found = properties->GetOpaque(key, opaqueProperty5);
            ULVO_CHECK(found);
            ULVO_CHECK(opaqueProperty5->mValue == opaqueProperty->mValue);
        });
        AddTest(*suite, "SetAnOpaquePropertyAcrossSave", [](Ulvo::TestContext&) {
            const IPropertiesRef properties = CreateProperties();
            // Marked persistent because the value has to be part of what is saved.
            properties->SetOpaqueUnknown(kSavedKey, MakeObject<OpaquePersistentProperty>(1500), /*inPersistent=*/true);
            ULVO_CHECK(GetOpaqueValue(SaveAndLoad(properties)) == 1500);
        });
        AddTest(*suite, "SetANestedOpaquePropertyAcrossSave", [](Ulvo::TestContext&) {
            // A property map is itself stored as an opaque value inside another. Both levels use
            // the same key, so the load must keep them apart: the outer key leads to a map, the
            // inner one to 66.
            const auto inner = MakeObject<PropertyMap>();
            inner->SetOpaqueUnknown(kSavedKey, MakeObject<OpaquePersistentProperty>(66), /*inPersistent=*/true);
            const IPropertiesRef properties = CreateProperties();
            properties->SetOpaqueUnknown(kSavedKey, inner, /*inPersistent=*/true);

            // Declared without const because GetOpaque takes it as its output argument.
            IPropertiesRef loadedInner = MakeObject<PropertyMap>();
            ULVO_CHECK(SaveAndLoad(properties)->GetOpaque(kSavedKey, loadedInner));
            ULVO_CHECK(GetOpaqueValue(loadedInner) == 66);
        });
        AddTest(*suite, "SetAnOpaqueVectorAcrossSave", [](Ulvo::TestContext&) {
            const auto vector = MakeObject<OpaqueVectorProperty>();
            // The repeated 3 and the negative number check that order, duplicates and sign survive
            // saving.
            vector->mValues = {3, -1, 3, 1500};
            const IPropertiesRef properties = CreateProperties();
            properties->SetOpaqueUnknown(kSavedKey, vector, /*inPersistent=*/true);

            // Must start empty, since reading appends to mValues.
            auto loadedVector = MakeObject<OpaqueVectorProperty>();
            ULVO_CHECK(SaveAndLoad(properties)->GetOpaque(kSavedKey, loadedVector));
            ULVO_CHECK(loadedVector->mValues == vector->mValues);
        });
        AddTest(*suite, "StoreBinary", [](Ulvo::TestContext&) {
            // Bytes that are awkward in text: a zero, a control character, a markup sign and two
            // values above 127. The save format is a string, so they have to be encoded in a way
            // that restores them exactly.
            const BinaryData data(std::vector<UInt8>{0, 1, '<', 0x80, 0xFF});
            const IPropertiesRef properties = CreateProperties();
            properties->SetBinaryData(kSavedKey, data, /*inPersistent=*/true);

            BinaryData loadedData;
            ULVO_CHECK(SaveAndLoad(properties)->GetBinaryData(kSavedKey, loadedData));
            ULVO_CHECK(loadedData == data);
        });
        AddTest(*suite, "CloneProperties", [](Ulvo::TestContext&) {
            const IPropertiesRef properties = CreateProperties();
            const ImmutableString key = ImmutableString::CreateStatic("string"),
                                  key2 = ImmutableString::CreateStatic("string2");
            properties->SetValue(key, UTF16String(u"value"), /*inPersistent=*/true);
            // One value is persistent and the other is not; a clone must carry both.
            properties->SetValue(key2, UTF16String(u"value2"), /*inPersistent=*/false);
            ULVO_CHECK(GetString(properties, key) == u"value");
            ULVO_CHECK(GetString(properties, key2) == u"value2");

            IPropertiesRef clonedProperties;
            properties->CloneProperties(clonedProperties);
            ULVO_CHECK(clonedProperties != NULL);
            ULVO_CHECK(GetString(clonedProperties, key) == u"value");
            ULVO_CHECK(GetString(clonedProperties, key2) == u"value2");
        });
        AddTest(*suite, "ClonedPropertiesAreDistinct", [](Ulvo::TestContext&) {
            const IPropertiesRef properties = CreateProperties();
            const ImmutableString key = ImmutableString::CreateStatic("string");
            properties->SetValue(key, UTF16String(u"value"), /*inPersistent=*/true);
            ULVO_CHECK(GetString(properties, key) == u"value");

            IPropertiesRef clonedProperties;
            properties->CloneProperties(clonedProperties);
            ULVO_CHECK(clonedProperties != NULL);
            ULVO_CHECK(GetString(clonedProperties, key) == u"value");

            // Changing the original after cloning must not reach the clone, which still answers
            // "value". Shared storage would show "new.value" in both.
            properties->SetValue(key, UTF16String(u"new.value"), /*inPersistent=*/true);
            ULVO_CHECK(GetString(properties, key) == u"new.value");
            ULVO_CHECK(GetString(clonedProperties, key) == u"value");
        });
        return suite;
    }

private:
    // Doubles as the property key in the save tests and as the name given to the Serializer for
    // the saved object.
    static inline const ImmutableString kSavedKey = ImmutableString::CreateStatic("saved.prop");

    // Saves to a string and loads from that string into an empty reference, so nothing but the
    // text links the result to the input. Both calls must use the same name, or the load would
    // look for an object that was never written.
    static IPropertiesRef SaveAndLoad(const IPropertiesRef& inProperties)
    {
        std::string text;
        ULVO_CHECK(ResultSucceeded(Serializer::SaveObject(inProperties, kSavedKey, {}, /*inStepCount=*/0, text)));
        IPropertiesRef loaded;
        ULVO_CHECK(ResultSucceeded(Serializer::LoadObject(text, kSavedKey, {}, loaded)));
        return loaded;
    }

    // Starts from 0, which differs from the 1500 and 66 the callers expect, and also checks that
    // the property is there.
    static SInt32 GetOpaqueValue(const IPropertiesRef& inProperties)
    {
        auto property = MakeObject<OpaquePersistentProperty>(0);
        ULVO_CHECK(inProperties->GetOpaque(kSavedKey, property));
        return property->mValue;
    }

    // Made through the class factory. The object must offer IProperties, checked here, and the
    // tests with undo also ask it for IPropertyActions.
    static IPropertiesRef CreateProperties() // which belong to no project
    {
        const UlvoUnknownRef propertyMap = Ulvo::CreateClassInstanceRef(kPropertyActionsClassID);
        ULVO_CHECK(propertyMap != NULL);
        const IPropertiesRef properties(propertyMap);
        ULVO_CHECK(properties != NULL);
        return properties;
    }

    // Ignores whether the key was found; a missing key gives an empty string. Callers compare with
    // non-empty text, so a missing value still fails their check.
    static UTF16String GetString(const IPropertiesRef& inProperties, const ImmutableString& inKey)
    {
        UTF16String value;
        inProperties->GetValue(inKey, value);
        return value;
    }
};

// Gives code elsewhere access to the suite, as CoreTests is defined in this source file.
Ulvo::TestPtr CreateCoreTests() { return CoreTests::CreateSuite(); }

}
