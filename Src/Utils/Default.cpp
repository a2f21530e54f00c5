/*
 * Keeps default values for named, versioned settings, so that a value equal to its default need
 * not be stored. Each Default registers itself on construction; those with the same class and key
 * name form a chain in order of registration, whose head is in a map for their type. Lookups start
 * from the head and pick by version, either through a Default object or by name through
 * DefaultRegistry. Reading and writing must agree on the version, since a value left out can be
 * restored only from the same default.
 */
#include <UlvoFoundation/CriticalSection.h>
#include <Utils/Default.h>
#include <map>
#include <qelcore/Debug.h>

namespace CV {
namespace {

// Defaults register themselves before main, in any order. So neither of these is destroyed.
Ulvo::CriticalSection& GetLock()
{
    static Ulvo::CriticalSection& sLock = *new Ulvo::CriticalSection;
    return sLock;
}

// There is one map for each T, so the same key may exist for several types without clashing. A map
// entry is the head of a chain; later versions hang from it by mNext.
template <class T> std::map<UTF16String, const Default<T>*>& GetFirstDefaults()
{
    static auto& sDefaults = *new std::map<UTF16String, const Default<T>*>;
    return sDefaults;
}

}

// Registration and lookup both have to build their keys here: "Clip" and "Speed" give "ClipSpeed".
UTF16String MakeDefaultKey(const ConstString& inClassName, const ImmutableString& inKeyName)
{
    return inClassName + Ulvo::MakeString(inKeyName);
}

// The registry keeps the address of this object, not a copy, so it must live as long as anything
// may look defaults up.
template <class T>
Default<T>::Default(const char* inClassName, const char* inKeyName, T inValue, UInt32 inVersion)
    : mKeyName(ImmutableString::CreateStatic(inKeyName)), mValue(inValue)
{
    DefaultRegistry<T>::Register(Ulvo::MakeString(inClassName), inVersion, *this);
}

// Picks the highest version not above inVersion, whichever member of the chain is asked. With
// versions 1, 3 and 5, asking for 4 finds 3. Of equal versions the first registered wins, version
// 0 is never found, and null means that nothing fits.
template <class T> const Default<T>* Default<T>::Find(UInt32 inVersion) const
{
    const Default* found = nullptr;
    for (const Default* each = mFirst; each; each = each->mNext) {
        if (each->mVersion > (found ? found->mVersion : 0) && each->mVersion <= inVersion) found = each;
    }
    return found;
}

// When no version fits, the head's value is used, which is the first registered and not
// necessarily the oldest version.
template <class T> const T& Default<T>::GetValue(UInt32 inVersion) const
{
    const Default* const found = Find(inVersion);
    return found ? found->mValue : mFirst->mValue;
}

template <class T> void Default<T>::Read(UInt32 inVersion, DataReader& inReader, T& ioValue) const
{
    // A failed read, for whatever reason, replaces what the caller had in ioValue.
    if (!ResultSucceeded(inReader.ReadValue(mKeyName, ioValue))) ioValue = GetValue(inVersion);
}

template <class T> void Default<T>::Write(UInt32 inVersion, DataWriter& inWriter, const T& inValue) const
{
    // With defaults of 10 for version 1 and 20 for version 3, writing 20 at version 3 stores
    // nothing. Read gives 20 back at version 3, but would give 10 at version 2.
    if (inValue != GetValue(inVersion)) inWriter.WriteValue(mKeyName, inValue);
}

template <class T>
void DefaultRegistry<T>::Register(const ConstString& inClassName, UInt32 inVersion, const Default<T>& inDefault)
{
    const Ulvo::CriticalSectionLock lock(GetLock());
    // An object already in a chain is left alone. Appending the tail a second time would link it
    // to itself, and walks along the chain would not end.
    if (inDefault.mFirst) return;
    inDefault.mVersion = inVersion;
    // emplace keeps an entry that is already there, so this yields the existing head, or the new
    // object if the key is new.
    const Default<T>* last =
        GetFirstDefaults<T>().emplace(MakeDefaultKey(inClassName, inDefault.mKeyName), &inDefault).first->second;
    inDefault.mFirst = last;
    if (last == &inDefault) return;
    while (last->mNext) last = last->mNext;
    // Adding at the tail leaves the head in place, so the mFirst of earlier members stays right.
    last->mNext = &inDefault;
}

template <class T> const Default<T>* DefaultRegistry<T>::FindFirst(const UTF16String& inRegistryKey)
{
    const Ulvo::CriticalSectionLock lock(GetLock());
    const auto& mRegistryMap = GetFirstDefaults<T>();
    const auto iter = mRegistryMap.find(inRegistryKey);
    QELCORE_ASSERT(iter != mRegistryMap.end(),
                   "We tried to serialize out to a default value that is not registered.\r\n");
    // The lock ends here, but the pointer stays good because entries are not taken out of the map.
    return iter == mRegistryMap.end() ? nullptr : iter->second;
}

// Null has two causes: the key is unknown, or each of its versions is unfit for inVersion. There
// is no falling back to the head as in Default::GetValue.
template <class T> const Default<T>* DefaultRegistry<T>::GetDefault(const UTF16String& inRegistryKey, UInt32 inVersion)
{
    const Default<T>* const first = FindFirst(inRegistryKey);
    if (!first) return nullptr;
    const Default<T>* const defaultClass = first->Find(inVersion);
    QELCORE_ASSERT(defaultClass != NULL);
    return defaultClass;
}

template <class T>
T DefaultRegistry<T>::GetDefaultValue(const ConstString& inClassName, const ImmutableString& inKeyName,
                                      UInt32 inVersion)
{
    const Default<T>* const found = GetDefault(MakeDefaultKey(inClassName, inKeyName), inVersion);
    return found ? found->mValue : T();
}

template <class T>
T DefaultRegistry<T>::GetLatestVersionDefaultValue(const ConstString& inClassName, const ImmutableString& inKeyName)
{
    const Default<T>* const first = FindFirst(MakeDefaultKey(inClassName, inKeyName));
    const Default<T>* latest = first;
    for (const Default<T>* each = first; each; each = each->mNext) {
        // Of equal versions the last registered wins, the reverse of Find.
        if (each->mVersion >= latest->mVersion) latest = each;
    }
    return latest ? latest->mValue : T();
}

// What no default is known for is written, and keeps its value on reading.
template <class T>
void ReadWithDefault(const ConstString& inClassName, const ImmutableString& inKeyName, UInt32 inVersion,
                     DataReader& inReader, T& ioValue)
{
    QELCORE_REQUIRE(!inClassName.empty());
    QELCORE_REQUIRE(!inKeyName.empty());
    if (ResultSucceeded(inReader.ReadValue(inKeyName, ioValue))) return;
    if (const Default<T>* const found =
            DefaultRegistry<T>::GetDefault(MakeDefaultKey(inClassName, inKeyName), inVersion))
        ioValue = found->GetValue();
}

template <class T>
void WriteWithDefault(const ConstString& inClassName, const ImmutableString& inKeyName, UInt32 inVersion,
                      DataWriter& inWriter, const T& inValue)
{
    QELCORE_REQUIRE(!inClassName.empty());
    QELCORE_REQUIRE(!inKeyName.empty());
    const Default<T>* const found = DefaultRegistry<T>::GetDefault(MakeDefaultKey(inClassName, inKeyName), inVersion);
    // Without a known default the value must be stored, as a reader would have nothing to restore
    // it from.
    if (!found || inValue != found->GetValue()) inWriter.WriteValue(inKeyName, inValue);
}

// The templates are defined in this source file, so other files can link only against the types
// listed below. A new type of setting needs its own line.
#define CV_DEFAULT_TYPE(T)                                                                                             \
    template class Default<T>;                                                                                         \
    template class DefaultRegistry<T>;                                                                                 \
    template void ReadWithDefault(const ConstString&, const ImmutableString&, UInt32, DataReader&, T&);                \
    template void WriteWithDefault(const ConstString&, const ImmutableString&, UInt32, DataWriter&, const T&);
CV_DEFAULT_TYPE(bool)
CV_DEFAULT_TYPE(SInt32)
CV_DEFAULT_TYPE(UInt32)
CV_DEFAULT_TYPE(float)
CV_DEFAULT_TYPE(double)
CV_DEFAULT_TYPE(TickTime)

}
