#pragma once
#include <CV/Core/Types.h>
#include <qeltemporalxmp/Marker.h>

// The text in which project files hold the record of a marker.
namespace CV {

UTF16String MarkerToJSON(const qeltemporalxmp::Marker& inRecord);

/// Throws exIllegalData for a text that is no such record. Missing texts and times are reported, and stay empty.
qeltemporalxmp::MarkerRef MarkerFromJSON(const UTF16String& inText);
}
