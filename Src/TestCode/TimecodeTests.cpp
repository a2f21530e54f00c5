#include "SelfTests.h"

namespace CV {

class TimecodeTests { // none yet: the suite keeps its place in the tree
public:
    static Ulvo::TestPtr CreateSuite() { return std::make_unique<Ulvo::TestSuite>("timecode"); }
};

Ulvo::TestPtr CreateTimecodeTests() { return TimecodeTests::CreateSuite(); }

}
