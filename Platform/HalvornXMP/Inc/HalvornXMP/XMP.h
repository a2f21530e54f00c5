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

inline constexpr Ulvo::SInt32 kXMPErr_BadParam = 4;
inline constexpr Ulvo::SInt32 kXMPErr_BadPacket = 5;

class XMP_Error : public std::exception {
public:
    XMP_Error(Ulvo::SInt32 inID, std::string inMessage);
    Ulvo::SInt32 GetID() const noexcept;
    const char* GetErrMsg() const noexcept;
    const char* what() const noexcept override; // the same text
};

struct XMPValue {                 // UTF-8; one of the three is used
    std::string mText;            // a simple value
    std::vector<XMPValue> mItems; // an ordered array
    std::vector<std::pair<std::string, XMPValue>>
        mFields; // a structure; names without prefix, in the property's namespace
    const XMPValue* Find(std::string_view inField) const; // null when there is no such field
    bool operator==(const XMPValue&) const = default;
};

class TXMPMeta {
public:
    TXMPMeta();                          // a new packet without properties
    TXMPMeta(const TXMPMeta&) = default; // copies share one packet: a change shows in all of them
    TXMPMeta& operator=(const TXMPMeta&) = default;

    void ParseFromBuffer(const char* inBuffer, XMP_StringLen inSize, Ulvo::UInt32 inOptions = 0);
    void SerializeToBuffer(std::string* outPacket, Ulvo::UInt32 inOptions = 0, Ulvo::UInt32 inPadding = 0,
                           const char* inNewline = "", const char* inIndent = "", Ulvo::SInt32 inBaseIndent = 0) const;

    // a property is named by its namespace URI and its name without prefix
    bool GetProperty(std::string_view inNamespace, std::string_view inName,
                     XMPValue& outValue) const; // false: not there, output untouched
    void SetProperty(std::string_view inNamespace, std::string_view inPrefix, std::string_view inName,
                     const XMPValue& inValue);
    void DeleteProperty(std::string_view inNamespace, std::string_view inName);

private:
    struct Packet; // the XML document
    std::shared_ptr<Packet> mPacket;
};
