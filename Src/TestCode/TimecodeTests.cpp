#include "SelfTests.h"

namespace CV {

// The suite has no tests. Hosts know it by its name, so it keeps its place in the tree.
class TimecodeTests {
public:
    static Ulvo::TestPtr CreateSuite() { return std::make_unique<Ulvo::TestSuite>("timecode"); }
};

Ulvo::TestPtr CreateTimecodeTests() { return TimecodeTests::CreateSuite(); }

}
