#include "SelfTests.h"
#include <Core/InputValue.h>

#define CV_KEY(text) ImmutableString::CreateStatic(text)

namespace CV {

class XMLTests {
public:
    static Ulvo::TestPtr CreateSuite();

    void Test_KeyNotFound(Ulvo::TestContext&)
    {
        const CompositeInputValue valueMap;
        ULVO_CHECK(valueMap.FindValue(CV_KEY("godzilla")) == NULL);
    }

    void Test_XMLSerializer(Ulvo::TestContext&) {}
};

Ulvo::TestPtr XMLTests::CreateSuite()
{
    auto suite = std::make_unique<Ulvo::TestSuite>("xml");
    suite->AddTest("KeyNotFound", &XMLTests::Test_KeyNotFound);
    suite->AddTest("XMLSerializer", &XMLTests::Test_XMLSerializer);
    return suite;
}

Ulvo::TestPtr CreateXMLTests() { return XMLTests::CreateSuite(); }

}
