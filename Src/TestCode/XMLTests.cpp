/*
 * Builds the "xml" suite, which checks that a key missing from an empty map is reported as null,
 * and that a string property written to XML text reads back unchanged.
 */
#include "SelfTests.h"
#include <CV/Core/ClassIDs.h>
#include <CV/Core/IProperties.h>
#include <CV/Core/XMLFiles.h>
#include <Core/InputValue.h>
#include <UlvoFoundation/ClassFactory.h>

#define CV_KEY(text) ImmutableString::CreateStatic(text)

namespace CV {

Ulvo::TestPtr CreateXMLTests()
{
    auto suite = std::make_unique<Ulvo::TestSuite>("xml");
    AddTest(*suite, "KeyNotFound", [](Ulvo::TestContext&) {
        const CompositeInputValue valueMap;
        ULVO_CHECK(valueMap.FindValue(CV_KEY("godzilla")) == NULL);
    });
    AddTest(*suite, "XMLSerializer", [](Ulvo::TestContext&) {
        // The angle brackets, ampersand and quotes have to be escaped in XML, and the accented
        // letters have to survive the way through a narrow std::string.
        const UTF16String name = u"<Tom & \"J\u00e9r\u00f4me\">";
        const IPropertiesRef saved(Ulvo::CreateClassInstanceRef(kPropertyMapClassID));
        saved->SetValue(CV_KEY("name"), name, /*inPersistent=*/true);
        std::string text;
        const IXMLStringWriterRef writer(Ulvo::CreateClassInstanceRef(kXMLStringWriterClassID));
        ULVO_CHECK(ResultSucceeded(writer->WriteToString(saved, CV_KEY("Test"), text)));

        UlvoUnknownRef loaded;
        const IXMLStringReaderRef reader(Ulvo::CreateClassInstanceRef(kXMLStringReaderClassID));
        // Reading names the same element, "Test", that the text was written with.
        ULVO_CHECK(ResultSucceeded(reader->ReadFromString(text, CV_KEY("Test"), loaded)));
        UTF16String loadedName;
        ULVO_CHECK(IPropertiesRef(loaded)->GetValue(CV_KEY("name"), loadedName));
        ULVO_CHECK(loadedName == name);
    });
    return suite;
}

}
