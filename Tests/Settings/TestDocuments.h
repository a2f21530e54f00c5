/*
 * Builds stored project text for the settings tests and takes it through loading and saving. A
 * test reads its text from an example on disk or wraps a few fields into a one-object document,
 * hands it to either of two loaders that share one signature, and can save the object again to
 * compare text with text.
 */
#pragma once
#include <CV/Core/IProgress.h>
#include <CV/Core/ISerializeable.h>
#include <Core/Serializer.h>
#include <Project/ProjectLoader.h>
#include <UlvoFoundation/TestFolder.h>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

namespace CV {

// Of those beside these tests, from wherever they are started.
inline std::filesystem::path FindExample(const std::string& inName)
{
    // The link names the running binary, so the climb starts there and not at the working
    // directory.
    std::filesystem::path folder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    while (folder.has_relative_path() && !exists(folder / "Tests/Settings/Examples")) folder = folder.parent_path();
    // If no parent has the examples, the climb ends at the root and this path names a file that
    // need not exist.
    return folder / "Tests/Settings/Examples" / inName;
}

inline std::string ReadExample(const std::string& inName)
{
    std::ostringstream text;
    text << std::ifstream(FindExample(inName)).rdbuf();
    return text.str();
}

// A document with one object, as that version of its class wrote it.
inline std::string MakeDocument(const StoredClass& inClass, UInt32 inVersion, const std::string& inFields,
                                const std::string& inKey = "Project")
{
    std::ostringstream text;
    // The entry under inKey refers to object 1, the ID that the object below it carries.
    text << "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<ArdentisData Version=\"3\">\n<" << inKey
         << " ObjectRef=\"1\"/>\n<" << inClass.mName << " ObjectID=\"1\" ClassID=\""
         << Ulvo::MakeStdString(inClass.mClassID.AsString()) << "\" Version=\"" << inVersion << "\">" << inFields
         << "</" << inClass.mName << ">\n</ArdentisData>\n";
    return text.str();
}

// The two ways in which a project is loaded.
inline Result LoadWithParser(const std::string& inText, UlvoUnknownRef& outObject)
{
    return Serializer::LoadObject(inText, ImmutableString::CreateStatic("Project"), {}, outObject);
}
inline Result LoadWithFastReader(const std::string& inText, UlvoUnknownRef& outObject)
{
    // The project loader takes a path, so the text has to be written to a file first.
    const TestFolder folder;
    return ProjectLoader::LoadProject(folder.Write("Film.vqproj", inText), {}, outObject);
}
inline constexpr Result (*kLoaders[])(const std::string&, UlvoUnknownRef&) = {LoadWithParser, LoadWithFastReader};

inline std::string Save(const UlvoUnknownRef& inObject)
{
    std::string text;
    // Uses the key that LoadWithParser asks for, so saved text can be loaded again.
    Serializer::SaveObject(inObject, ImmutableString::CreateStatic("Project"), {}, 0, text);
    return text;
}

}
