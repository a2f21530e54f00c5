#pragma once
#include <UlvoFoundation/Types.h>
#include <compare>
#include <exception>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

using XMP_StringLen = Ulvo::UInt32;

/// An argument is null or empty.
inline constexpr Ulvo::SInt32 kXMPErr_BadParam = 4;

/// The bytes are no XMP, or more than a packet may be.
inline constexpr Ulvo::SInt32 kXMPErr_BadPacket = 5;

class XMP_Error : public std::exception {
public:
    XMP_Error(Ulvo::SInt32 inID, std::string inMessage) : mID(inID), mMessage(std::move(inMessage)) {}
    Ulvo::SInt32 GetID() const noexcept { return mID; }
    const char* GetErrMsg() const noexcept { return mMessage.c_str(); }
    const char* what() const noexcept override { return GetErrMsg(); }

private:
    Ulvo::SInt32 mID;
    std::string mMessage;
};

/// A text as a packet holds it: with U+FFFD for each character that XML has not.
std::u16string ToXMPText(std::string_view inText);

struct XMPField;

/// The value of a property: a text, an ordered array or a structure. Texts and names are UTF-8.
struct XMPValue {
    std::string mText;
    std::vector<XMPValue> mItems;
    std::vector<XMPField> mFields;

    /// Null when there is no such field.
    const XMPValue* Find(std::string_view inField) const;

    bool operator==(const XMPValue& inOther) const;
};

/// A field of a structure. Its name has no prefix, and is in the namespace of the property.
struct XMPField {
    std::string mName;
    XMPValue mValue;
    bool operator==(const XMPField&) const = default;
};

/// One XMP packet (ISO 16684-1), of which single properties are changed while everything else is kept. Copies share the
/// packet. It has no lock: different packets may be used on different threads. A property is named by the URI of its
/// namespace and its name without prefix.
class TXMPMeta {
public:
    /// A packet without properties.
    TXMPMeta();

    TXMPMeta(const TXMPMeta&) = default;
    TXMPMeta& operator=(const TXMPMeta&) = default;

    /// Replaces the packet by one in UTF-8 or UTF-16. Throws XMP_Error, and stays as it was, for bytes that are
    /// damaged, have a document type declaration, or are far larger or deeper than packets are. The options change
    /// nothing.
    void ParseFromBuffer(const char* inBuffer, XMP_StringLen inSize, Ulvo::UInt32 inOptions = 0);

    /// Writes the whole packet as UTF-8. The arguments after the first change nothing.
    void SerializeToBuffer(std::string* outPacket, Ulvo::UInt32 inOptions = 0, Ulvo::UInt32 inPadding = 0,
                           const char* inNewline = "", const char* inIndent = "", Ulvo::SInt32 inBaseIndent = 0) const;

    /// Reads a property in whichever form of RDF it stands. Answers false, and leaves outValue alone, when there is
    /// none. Throws XMP_Error for a value that refers to itself.
    bool GetProperty(std::string_view inNamespace, std::string_view inName, XMPValue& outValue) const;

    /// Characters that XML can't hold become U+FFFD.
    void SetProperty(std::string_view inNamespace, std::string_view inPrefix, std::string_view inName,
                     const XMPValue& inValue);

    void DeleteProperty(std::string_view inNamespace, std::string_view inName);

private:
    struct Packet;
    std::shared_ptr<Packet> mPacket;
};
