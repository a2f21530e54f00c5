#pragma once
#include "Tag.h"
#include <string_view>

namespace CV::ProjectLoader {

class Handler { // what scanning one element calls
public:
    virtual ~Handler() = default;
    virtual Result OnStart(const Tag& inTag) = 0;
    virtual Result OnText(std::string_view inText) = 0; // a long one comes in pieces
    virtual Result OnCData(std::string_view inText) = 0;
    virtual Result OnClose(std::string_view inName) = 0;
};

}
