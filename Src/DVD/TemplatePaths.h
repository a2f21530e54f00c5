#pragma once
#include <CV/Core/Types.h>
#include <CV/DVD/IDVDLayoutTree.h>

/// How documents name the files of DVD templates, which lie in "DVD Templates" below the application's folder.
/// Older documents name files that later installations have under other names: those are looked for again by the ending
/// of their name. The search never leaves "DVD Templates", and a file that it doesn't find keeps its name.
namespace CV::TemplatePaths {

/// Without the application's folder if the path lies below that; any other path as it is.
UTF16String ToStored(const UTF16String& inPath);

/// A relative path gets the application's folder in front. An absolute or an empty one stays as it is.
UTF16String FromStored(const UTF16String& inStoredPath);

/// The full path of a menu's file, from what a menu stored in an older version.
UTF16String FindMenuFile(const UTF16String& inStoredPath, UInt32 inMenuVersion);

/// Replaces the paths that a layout tree stored in an older version by those that it would store now.
void FindTemplateFiles(DVDTemplateInfo& ioStored, UInt32 inTreeVersion);

}
