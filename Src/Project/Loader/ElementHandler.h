/*
 * Passes on what the scanner finds in one element, along with the object that collects it, to the
 * structure of that element. It holds references only, so both must outlive the scan.
 */
#pragma once
#include "Handler.h"
#include "Structure.h"

namespace CV::ProjectLoader {

class ElementHandler : public Handler { // hands what is in an element to its structure
public:
    ElementHandler(Structure& ioStructure, Object& ioObject) : mStructure(ioStructure), mObject(ioObject) {}
    Result OnStart(const Tag& inTag) override { return mStructure.OnStart(inTag, mObject); }
    Result OnText(std::string_view inText) override { return mStructure.OnText(inText, mObject); }
    Result OnCData(std::string_view inText) override { return mStructure.OnCData(inText, mObject); }
    Result OnClose(std::string_view inName) override { return mStructure.OnEnd(inName, mObject); }

private:
    Structure& mStructure;
    Object& mObject;
};

}
