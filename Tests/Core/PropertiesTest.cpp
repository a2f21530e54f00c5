/*
 * Exercises the property store on its own, then the same store as edited by undoable actions. The
 * first tests drive a property map directly: values, binary data and objects go in persistent or
 * transient, and come out by reading, copying or a round trip through an output tree. The key
 * tests check how a property key becomes an element name and back. The fixture tests put a node
 * below a root, execute actions on it and watch the value, the history and the change messages the
 * root receives. Where a call should complain, a TestReports object gathers the reports, and Take
 * is compared with the expected texts in order.
 */
#include <CV/Core/ChangeMessage.h>
#include <CV/Core/SerializationErrors.h>
#include <CV/Corvel/PreferenceKeys.h>
#include <Core/CreatableClass.h>
#include <Core/OutputValue.h>
#include <Core/PropertyMap.h>
#include <Core/PropertyProxies.h>
#include <Core/TestMemory.h>
#include <Core/TestRoot.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>
#include <thread>

using CV::ImmutableString;
using CV::SInt32;
using Ulvo::MakeObject;
using PropertyMapRef = Ulvo::InterfaceRef<CV::PropertyMap>;
using Reports = std::vector<std::string>;

namespace CV {
// Declared but not defined here, because CreateForFactory only needs the name. It is a different
// type from the test fixture of the same name in the global namespace.
class PropertyActions;
}

namespace {

const ImmutableString kKey = ImmutableString::CreateStatic("key"), kOther = ImmutableString::CreateStatic("other");

// Serialize handles both directions, so the same member writes the text and reads it back. This
// lets tests tell a stored state from the live object.
struct Note : CV::ISerializeable { // something that properties can hold
    ULVO_OBJECT(Note, CV::ISerializeable)
public:
    explicit Note(const CV::UTF16String& inText = {}) : mText(inText) {}
    static constexpr CV::StoredClass kStored{"Note", CV::Guid("d3b4c4a3-5a42-4f4c-9d0a-3b0b1f5f9a01"), 1};
    const CV::StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(CV::StoredPart& ioPart) override
    {
        // The check runs before the text is replaced, so it looks at what the receiving object
        // holds, not at the stored text. A test makes reading fail by setting this on the target;
        // writing such a note still works.
        if (ioPart.IsReading() && mText == u"unreadable") throw CV::exIllegalData(mText);
        ioPart.Value("Text", mText);
    }
    CV::UTF16String mText;
};
using NoteRef = Ulvo::InterfaceRef<Note>;

// Both bases have a SetTarget and each keeps a target of its own, so callers must qualify the call
// and set both.
struct Proxy : CV::PropertyActionsProxy, CV::NotificationProxy {
    ULVO_OBJECT(Proxy, CV::PropertyActionsProxy, CV::NotificationProxy)
};

// Carries a type number that the map's switch over types does not handle, to reach its error path.
// The overrides exist only so that the class can be instantiated.
struct UnknownValue : CV::SerializeableValueBase {
    UnknownValue() : SerializeableValueBase(99) {}
    void FromText(const char*) override {}
    std::string ToUTF8Text() const override { return "text"; }
    void Assign(const SerializeableValueBase&) override {}
    SerializeableValueBase* Clone() const override { return new UnknownValue; }
    const CV::ConstString& GetTypeString() const override { return mTypeString; }
    // A member, because GetTypeString returns a reference that has to outlive the call.
    const CV::ConstString mTypeString;
};

}

TEST(Properties, KeepValuesAsTextForAnyType)
{
    const PropertyMapRef map = MakeObject<CV::PropertyMap>();
    // Preset, so that the check below shows that a miss leaves the caller's variable alone.
    SInt32 number = 7;
    EXPECT_FALSE(map->GetValue(kKey, number));
    EXPECT_EQ(number, 7);
    map->SetValue(kKey, SInt32(42), true);
    double real = 0;
    // Starts as true, so that false afterwards proves the value was written: the property is
    // found, but its text 42 does not read as true.
    bool flag = true;
    EXPECT_TRUE(map->GetValue(kKey, real));
    EXPECT_EQ(real, 42.0);
    EXPECT_TRUE(map->GetValue(kKey, flag));
    EXPECT_FALSE(flag); // only "true" is
    map->SetValue(kKey, CV::UTF16String(u"Größe"), false);
    CV::UTF16String text;
    EXPECT_TRUE(map->GetValue(kKey, text));
    EXPECT_EQ(text, u"Größe");

    const CV::BinaryData block("abc", 3);
    CV::BinaryData data;
    map->SetBinaryData(kOther, block, true);
    EXPECT_TRUE(map->GetBinaryData(kOther, data));
    // Compares the pointers, not the bytes: the map must hand back the same buffer without copying
    // it.
    EXPECT_EQ(data.GetData(), block.GetData()); // shared
    TestReports reports;
    // The key holds text and the other key holds a block. Asking for the wrong kind yields false
    // plus a report, not an exception.
    EXPECT_FALSE(map->GetBinaryData(kKey, data));
    EXPECT_FALSE(map->GetValue(kOther, number));
    EXPECT_EQ(reports.Take(), (Reports{"assertion property->GetType() == kPropertyType_Binary: ",
                                       "assertion property->GetType() == kPropertyType_Atomic: "}));

    EXPECT_THROW(map->SetSerializeableValue(kKey, UnknownValue(), true), CV::exUnrecognizedSerializeableType);
    EXPECT_EQ(reports.Take(), Reports{"assertion false: SwitchOnType(): unrecognized type.\r\n"});

    EXPECT_TRUE(map->PropertyExists(kKey));
    map->ClearValue(kKey);
    // The second call finds nothing to remove and must pass quietly.
    map->ClearValue(kKey);
    EXPECT_FALSE(map->PropertyExists(kKey));
}

TEST(Properties, KeepObjects)
{
    const PropertyMapRef map = MakeObject<CV::PropertyMap>();
    const NoteRef note = MakeObject<Note>(u"first");
    map->SetOpaqueUnknown(kKey, note, false); // the object itself
    CV::UlvoUnknownRef found;
    EXPECT_TRUE(map->GetOpaqueUnknown(kKey, found));
    EXPECT_EQ(found, note);

    map->SetOpaqueUnknown(kKey, note, true); // what it is now
    note->mText = u"second";
    const NoteRef copy = MakeObject<Note>();
    // A persistent object is kept as its written state, so reading needs an existing object to
    // fill. The reference passed in supplies it.
    CV::ISerializeableRef target(copy);
    EXPECT_TRUE(map->GetOpaque(kKey, target));
    EXPECT_EQ(copy->mText, u"first");
    // Makes Note::Serialize throw while reading. GetOpaque must turn that into false and not let
    // the exception through.
    copy->mText = u"unreadable";
    EXPECT_FALSE(map->GetOpaque(kKey, target));

    TestReports reports;
    // An empty reference breaks the contract in both directions: there is no object to read the
    // stored state into, and none to store.
    CV::UlvoUnknownRef nothing;
    EXPECT_THROW(map->GetOpaqueUnknown(kKey, nothing), qelcore::config::Error);
    EXPECT_THROW(map->SetOpaqueUnknown(kKey, nothing, false), qelcore::config::Error);
    // A node does not offer ISerializeable, so it can't be stored persistently.
    EXPECT_THROW(map->SetOpaqueUnknown(kKey, MakeObject<TestNode>(), true), qelcore::config::Error);
    EXPECT_EQ(reports.Take(), (Reports{"contract inSerializeable != NULL: ", "contract inValue != NULL: ",
                                       "contract !inPersistent || ISerializeableRef(inValue) != NULL: "}));
    EXPECT_TRUE(map->PropertyExists(kKey)); // unchanged

    map->SetOpaqueUnknown(kOther, note, false);
    CV::INodeRef node;
    // The result only says that the property was found. The note is no node, so the reference
    // comes back empty and a report is made; callers must check the reference as well.
    EXPECT_TRUE(map->GetOpaque(kOther, node));
    EXPECT_FALSE(node);
    EXPECT_EQ(
        reports.Take(),
        Reports{"assertion outValue != NULL: Opaque property was found, but does not support requested interface."});
    map->SetValue(kOther, SInt32(1), false);
    EXPECT_FALSE(map->GetOpaqueUnknown(kOther, found));
}

TEST(Properties, AreCopied)
{
    const PropertyMapRef source = MakeObject<CV::PropertyMap>(), copy = MakeObject<CV::PropertyMap>();
    source->SetValue(kKey, SInt32(1), true);
    source->SetValue(kOther, SInt32(2), false);
    copy->CopyInit(*source.Get()); // the persistent ones
    EXPECT_TRUE(copy->PropertyExists(kKey));
    EXPECT_FALSE(copy->PropertyExists(kOther));
    TestReports reports;
    // The copy already holds a property from the first call, and CopyInit expects an empty map.
    copy->CopyInit(*source.Get());
    EXPECT_EQ(reports.Take(), Reports{"assertion mImpl->mProperties.empty(): "});

    CV::IPropertiesRef clone;
    // Unlike CopyInit, cloning takes the transient property along. The clone is independent: it
    // still reads 1 after the source changes to 3.
    source->CloneProperties(clone);
    source->SetValue(kKey, SInt32(3), true);
    SInt32 number = 0;
    EXPECT_TRUE(clone->GetValue(kKey, number));
    EXPECT_EQ(number, 1);
    EXPECT_TRUE(clone->PropertyExists(kOther));

    EXPECT_TRUE(copy->CopyProperty(source, kKey));
    EXPECT_TRUE(copy->GetValue(kKey, number));
    EXPECT_EQ(number, 3);
    EXPECT_FALSE(copy->CopyProperty(source, ImmutableString::CreateStatic("missing")));
    // A note has no properties to copy from, which counts as a failure, not as an error.
    EXPECT_FALSE(copy->CopyProperty(MakeObject<Note>(), kKey));
}

TEST(Properties, AreTakenOverByAStoreThatWasCleared)
{
    const TestReports reports;
    const PropertyMapRef source = MakeObject<CV::PropertyMap>();
    source->SetValue(kKey, SInt32(5), true);
    const std::function<void(CV::PropertyMap&)> kWays[] = {
        [&](CV::PropertyMap& ioStore) { ioStore.CopyInit(*source.Get()); },
        [&](CV::PropertyMap& ioStore) { CV::OutputValueTree(*source.Get()).Restore(ioStore); }};
    for (const auto& takeOver : kWays) {
        const PropertyMapRef store = MakeObject<CV::PropertyMap>();
        // Set and cleared again, so the store has been used but must count as empty. An entry left
        // behind by ClearValue would get in the way of taking over the value 5.
        store->SetValue(kKey, SInt32(1), true);
        store->ClearValue(kKey);
        takeOver(*store.Get());
        SInt32 value = 0;
        EXPECT_TRUE(store->GetValue(kKey, value));
        EXPECT_EQ(value, 5);
    }
}

TEST(Properties, ServeManyThreads)
{
    const PropertyMapRef store = MakeObject<CV::PropertyMap>();
    const auto replace = [&] {
        for (SInt32 round = 0; round < 2000; ++round) {
            store->SetValue(kKey, round, true);
            // Alternates between keeping the written state and keeping the object itself, so the
            // reader meets both kinds.
            store->SetOpaqueUnknown(kOther, MakeObject<Note>(u"text"), round % 2 == 0);
            if (round % 5 == 0) store->ClearValue(kKey);
        }
    };
    std::thread first(replace), second(replace);
    for (int round = 0; round < 2000; ++round) {
        SInt32 number = 0;
        // The result is ignored because the writers may have cleared this key at any moment.
        store->GetValue(kKey, number);
        // Must hold a note beforehand, since the property may be persistent just then and an empty
        // target would break the contract. The other key is never cleared, so once it exists the
        // read has to succeed.
        CV::UlvoUnknownRef note = MakeObject<Note>();
        EXPECT_TRUE(!store->PropertyExists(kOther) || store->GetOpaqueUnknown(kOther, note));
        const PropertyMapRef copy = MakeObject<CV::PropertyMap>();
        copy->CopyFrom(*store.Get());
    }
    // The threads work on the store through a reference, so they must end before it goes out of
    // scope; destroying an unjoined std::thread would also terminate the program.
    first.join();
    second.join();
}

TEST(Properties, AreStoredUnderTheirKeys)
{
    const PropertyMapRef map = MakeObject<CV::PropertyMap>(), loaded = MakeObject<CV::PropertyMap>();
    const char* const keys[] = {"opaque.prop", "My Key",           "a_b", "3D.Label", ".hidden",
                                "\xC3\xA9",    "\xF0\x9F\x8E\xAC", ""};
    for (const char* key : keys)
        map->SetValue(ImmutableString::CreateDynamic(key), CV::UTF16String(u"a < b & \"c\""), true);
    // The length is given explicitly because the block begins with a zero byte, which would end a
    // C string at once.
    map->SetBinaryData(kKey, CV::BinaryData("\0\1\2", 3), true);
    map->SetOpaqueUnknown(kOther, MakeObject<Note>(u"inside"), true);
    map->SetValue(ImmutableString::CreateStatic("transient"), SInt32(1), false);

    const CV::OutputValueTree tree(*map.Get());
    tree.Restore(*loaded.Get());
    for (const char* key : keys) {
        CV::UTF16String text;
        EXPECT_TRUE(loaded->GetValue(ImmutableString::CreateDynamic(key), text)) << key;
        EXPECT_EQ(text, u"a < b & \"c\"");
    }
    CV::BinaryData data;
    EXPECT_TRUE(loaded->GetBinaryData(kKey, data));
    EXPECT_EQ(data, CV::BinaryData("\0\1\2", 3));
    const NoteRef note = MakeObject<Note>();
    CV::UlvoUnknownRef target = note;
    EXPECT_TRUE(loaded->GetOpaqueUnknown(kOther, target));
    EXPECT_EQ(note->mText, u"inside");
    EXPECT_FALSE(loaded->PropertyExists(ImmutableString::CreateStatic("transient")));

    const PropertyMapRef transient = MakeObject<CV::PropertyMap>();
    transient->SetValue(kKey, SInt32(1), false);
    // With nothing persistent to write, the tree gets no Properties entry at all, not an empty
    // one.
    EXPECT_FALSE(CV::OutputValueTree(*transient.Get()).mRoot.FindValue("Properties"));
}

TEST(PropertyKeys, AreEncodedAsElementNames)
{
    // A character that can't stand in a name becomes its decimal code between underscores: a space
    // is 32, so "My Key" gives "My_32_Key". The underscore itself is encoded as 95 to keep
    // decoding unambiguous. The two bytes C3 A9 are one character, code 233. A digit or a dot is
    // encoded at the start, while the dot in "opaque.prop" stays.
    const std::pair<const char*, const char*> names[] = {{"opaque.prop", "opaque.prop"},
                                                         {"My Key", "My_32_Key"},
                                                         {"a_b", "a_95_b"},
                                                         {"\xC3\xA9", "_233_"},
                                                         {"3D", "_51_D"},
                                                         {".x", "_46_x"},
                                                         {"", "_0_"}};
    for (const auto& [key, name] : names) {
        EXPECT_EQ(CV::PropertiesImpl::EncodeKey(key), name);
        EXPECT_STREQ(CV::PropertiesImpl::DecodeKey(name).c_str(), key);
    }
    EXPECT_STREQ(CV::PropertiesImpl::DecodeKey("3D").c_str(), "3D"); // as other programs write it
    // EXPECT_STREQ stops at the first zero character, so whatever follows the encoded 0 is not
    // compared.
    EXPECT_STREQ(CV::PropertiesImpl::DecodeKey("ab_0_cd").c_str(), "ab");

    // In turn: no number between the underscores, no closing underscore, a letter inside the
    // number, nothing after the underscore, a number above 65535, and a character that should have
    // been encoded.
    const std::pair<const char*, const char*> damaged[] = {{"a__b", "false: No encoding found."},
                                                           {"a_12", "false: Unexpected end of encoding."},
                                                           {"a_1x_", "false: Unexpected end of encoding."},
                                                           {"a_", "false: Unexpected end of encoding."},
                                                           {"a_70000_", "!\"Unexpected encoding out of range.\": "},
                                                           {"a-b", "false: Invalid character in encoded key."}};
    TestReports reports;
    for (const auto& [name, report] : damaged) {
        EXPECT_THROW(CV::PropertiesImpl::DecodeKey(name), CV::exInvalidKey) << name;
        EXPECT_EQ(reports.Take(), Reports{std::string("assertion ") + report});
    }
}

TEST(PropertyKeys, AreBuilt)
{
    EXPECT_EQ(CV::CreateKeyWithIndex(CV::kPrefsLabelColorBase, 7), CV::kPrefsLabelColor7);
    // The largest 32-bit unsigned index; a signed conversion on the way would produce a minus
    // sign.
    EXPECT_STREQ(CV::CreateKeyWithIndex(kKey, 4294967295u).c_str(), "key4294967295");
    EXPECT_EQ(CV::CreateKeyWithSuffix(kKey, ""), kKey);
    EXPECT_EQ(CV::CreateKey(u"key"), kKey);
}

class PropertyActions : public testing::Test {
protected:
    PropertyActions() { mRoot->AddChild(mNode); }
    // GetValue leaves the text alone when the property is missing, so the preset dash remains.
    // Tests must therefore not store a dash as a value.
    std::string GetText() // "-": none
    {
        CV::UTF16String text = u"-";
        mNode->GetValue(kKey, text);
        return Ulvo::MakeStdString(text);
    }
    // Gives the number of entries in the message, but only if exactly one message arrived; none or
    // several give 0. Taking the messages empties the list, so earlier ones must be taken before
    // the action that is to be counted.
    std::size_t CountChanges() // of the last action
    {
        const auto messages = mRoot->TakeMessages<CV::PropertiesChangedMessage>();
        return messages.size() == 1 ? messages[0].mParam1.size() : 0;
    }
    const Ulvo::InterfaceRef<TestRoot> mRoot = MakeObject<TestRoot>();
    const Ulvo::InterfaceRef<TestNode> mNode = MakeObject<TestNode>();
};

TEST_F(PropertyActions, SetAndClearWithUndo)
{
    // Both actions are made while the property is missing, yet undoing the second one must bring
    // back "first". The old value therefore has to be taken when the action is executed, not when
    // it is made.
    const CV::IActionRef first = mNode->CreateSetValueAction(kKey, CV::UTF16String(u"first")),
                         second = mNode->CreateSetValueAction(kKey, CV::UTF16String(u"second"));
    EXPECT_TRUE(first->NeedsNoDataLock());
    EXPECT_EQ(GetText(), "-");
    mNode->Execute(first);
    EXPECT_EQ(CountChanges(), 1u);
    mNode->Execute(second);
    mNode->Execute(mNode->CreateClearValueAction(kKey));
    EXPECT_EQ(GetText(), "-");
    // Undoing the clear restores "second", undoing the second set restores "first", and undoing
    // the first set removes the property again.
    for (const char* const text : {"second", "first", "-"}) {
        mRoot->TakeMessages<CV::PropertiesChangedMessage>();
        mNode->Undo();
        EXPECT_EQ(GetText(), text);
        EXPECT_EQ(CountChanges(), 1u);
    }
    mNode->Redo(2);
    EXPECT_EQ(GetText(), "second");
    // Both redone steps arrive in a single message with an entry for each, although they concern
    // the same key.
    EXPECT_EQ(CountChanges(), 2u);

    mNode->Execute(mNode->CreateClearValueAction(kOther)); // nothing there; listeners hear it all the same
    EXPECT_EQ(CountChanges(), 1u);
}

TEST_F(PropertyActions, AreTakenBackWithoutMemory)
{
    const auto set = [&] { return mNode->CreateSetValueAction(kKey, CV::UTF16String(u"value")); };
    const auto clear = [&] { return mNode->CreateClearValueAction(kKey); };
    // The order matters: the helper leaves its edit done, so the value set in the first round is
    // there for the second to clear. Clearing a missing property would not change the text, and
    // the helper demands a visible change.
    for (const std::function<CV::IActionRef()>& edit : {std::function<CV::IActionRef()>(set), {clear}})
        ExpectWholeOrNotAtAll(
            CV::IExecutorRef(mNode), edit, [&] { return GetText(); }, Shortage::kLasting);
}

TEST_F(PropertyActions, StoreObjectsAsTheyAreWhenTheActionIsMade)
{
    const NoteRef note = MakeObject<Note>(u"first");
    // Making the action records the note's state, so the change in the next line must not reach
    // the property.
    const CV::IActionRef action = mNode->CreateSetOpaqueAction(kKey, note);
    note->mText = u"second";
    mNode->Execute(action);
    // Reads into the same note, so "first" replaces the "second" it holds now.
    CV::UlvoUnknownRef target = note;
    EXPECT_TRUE(mNode->GetOpaqueUnknown(kKey, target));
    EXPECT_EQ(note->mText, u"first");
    mNode->Undo();
    EXPECT_FALSE(mNode->PropertyExists(kKey));

    TestReports reports;
    // A missing object is refused when the action is made, before anything could reach the
    // history.
    EXPECT_THROW(mNode->CreateSetOpaqueAction(kKey, {}), qelcore::config::Error);
}

TEST_F(PropertyActions, DoNotKeepARootAlive)
{
    // The root owns its executor, whose history holds the step even after the undo. If the step
    // owned the root in turn, the cycle would keep both alive and this reference would still find
    // the root after the block.
    Ulvo::WeakReference root;
    {
        const auto other = MakeObject<TestRoot>();
        root = Ulvo::WeakReference(other);
        other->Execute(other->CreateSetValueAction(kKey, SInt32(1))); // its history holds the step
        other->Undo();
        EXPECT_FALSE(other->PropertyExists(kKey));
    }
    EXPECT_FALSE(root.Get());
}

TEST_F(PropertyActions, WorkOnAStoreOfItsOwn)
{
    // One object seen through several interfaces: it makes actions, holds the properties they
    // change and can be serialized.
    const CV::UlvoUnknownRef object = CV::CreateForFactory<CV::PropertyActions>();
    const CV::IPropertyActionsRef actions(object);
    const CV::IPropertiesRef properties(object);
    mNode->Execute(actions->CreateSetValueAction(kKey, SInt32(5)));
    EXPECT_TRUE(properties->PropertyExists(kKey));
    // The node only lends its executor. The object is not below the root, so the root hears
    // nothing of the change.
    EXPECT_EQ(CountChanges(), 0u);

    const CV::UlvoUnknownRef copy = CV::CreateForFactory<CV::PropertyActions>();
    CV::OutputValueTree(*CV::ISerializeableRef(object).Get()).Restore(*CV::ISerializeableRef(copy).Get());
    EXPECT_TRUE(CV::IPropertiesRef(copy)->PropertyExists(kKey));
}

TEST_F(PropertyActions, GoThroughAProxy)
{
    const auto proxy = MakeObject<Proxy>();
    TestReports reports;
    // Without a target, a forwarded call must throw, not crash.
    EXPECT_THROW(proxy->PropertyExists(kKey), Ulvo::NullInterfaceException);
    EXPECT_EQ(reports.Take().front(), "assertion mTarget != NULL: ");
    EXPECT_THROW(proxy->PropertyActionsProxy::SetTarget({}), qelcore::config::Error);
    // Has no actions.
    EXPECT_THROW(proxy->PropertyActionsProxy::SetTarget(MakeObject<CV::PropertyMap>()), qelcore::config::Error);
    proxy->PropertyActionsProxy::SetTarget(mNode);
    proxy->NotificationProxy::SetTarget(CV::INotificationRef(mNode));
    EXPECT_EQ(proxy->GetStationID(), mNode->GetStationID());
    // The action made through the proxy changes the node, and so does the direct ClearValue
    // further down, which works without an action.
    mNode->Execute(proxy->CreateSetValueAction(kKey, CV::UTF16String(u"text")));
    EXPECT_EQ(GetText(), "text");
    EXPECT_TRUE(proxy->PropertyExists(kKey));
    proxy->ClearValue(kKey);
    EXPECT_EQ(GetText(), "-");
}
