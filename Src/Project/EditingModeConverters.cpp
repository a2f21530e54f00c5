/*
 * Translates editing modes with the help of XML tables in a plugin folder. Both public functions
 * hand SearchTables a key and a callback, and it reads file after file until the callback returns
 * true. The legacy lookup compares codes and frame size, and goes on to the next file if a table
 * yields nothing. The lookup across platforms exchanges the Windows and Mac IDs and stops at the
 * first complete table. Without a match the first returns an empty ID and the second the ID it was
 * given, and the IDs passed by reference stay unchanged.
 */
#include "EditingModeConverters.h"
#include <CV/Core/ClassIDs.h>
#include <CV/Core/DataReader.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/XMLFiles.h>
#include <UlvoFoundation/ClassFactory.h>
#include <UlvoFoundation/Exception.h>
#include <UlvoFoundation/Path.h>
#include <algorithm>
#include <functional>
#include <string>
#include <tuple>
#include <vector>

namespace CV {

namespace {

// The converters of one definition file.
struct Table {
    std::vector<DataReader> mConverters;
    bool mIsComplete = true; // it holds as many as it promises
};

template <class T> T Get(const DataReader& inReader, std::string_view inKey)
{
    // A key that ReadValue does not fill thus gives 0, an empty string or an empty Guid. The
    // lookups below take this to mean that the table makes no demand.
    T value{};
    inReader.ReadValue(inKey, value);
    return value;
}

UInt32 GetFourCC(const DataReader& inReader, std::string_view inKey)
{
    auto text = Get<std::string>(inReader, inKey);
    // Cuts or pads the text to four bytes, the first of which ends up highest: "ABCD" becomes
    // 0x41424344, "AB" becomes 0x41420000 and a missing text 0. The cast to UInt8 keeps characters
    // above 127 from setting the higher bits through their sign.
    text.resize(4);
    UInt32 code = 0;
    for (const char c : text) code = code << 8 | static_cast<UInt8>(c);
    return code;
}

// Some projects have their codes with the bytes reversed.
bool IsCode(UInt32 inCode, UInt32 inWanted) { return inCode == inWanted || inCode == __builtin_bswap32(inWanted); }

Table ReadTable(const DataReader& inReader, const std::string& inTableKey, const char* inConverterKey)
{
    Table table;
    const auto count = Get<UInt32>(inReader, inTableKey + ".Count");
    // Entries are numbered from 1. If three are promised and the second is missing, the loop ends
    // with one converter and the table marked incomplete.
    for (UInt32 number = 1; number <= count && table.mIsComplete; ++number) {
        const DataReader converter = inReader.GetNestedData(NumberedKey(inConverterKey, number));
        if (converter) table.mConverters.push_back(converter);
        else table.mIsComplete = false;
    }
    return table;
}

void SearchTables(const std::string& inTableKey, const char* inConverterKey,
                  const std::function<bool(const Table&)>& inIsDone)
{
    const UTF16String folder =
        Ulvo::PathUtils::AddTrailingSlash(Ulvo::DirectoryRegistry::FindDirectory("plugins.localized")) +
        u"Editing Modes";
    for (const UTF16String& path : Ulvo::Directory::GetContainedFilePaths(folder, u".xml")) {
        const IXMLFileReaderRef file(Ulvo::CreateClassInstanceRef(kXMLFileReaderClassID));
        // A file that can't be read is skipped, and the search goes on with the next.
        if (!ResultSucceeded(file->ReadFromFile(Ulvo::PathUtils::ToNormalizedPath(path)))) continue;
        // The callback runs inside this block too, so an exception while it reads a converter also
        // just leads on to the next file.
        try {
            const ObjectPtr<DataReader> document = file->GetDataReader();
            const DataReader table = document->GetNestedData(inTableKey);
            if (table && inIsDone(ReadTable(table, inTableKey, inConverterKey))) return;
        } catch (const Ulvo::Exception&) { // a damaged table must not keep projects from loading
        }
    }
}

}

Guid ConvertLegacyEditingMode(const LegacyEditingMode& inMode, Guid& ioFileFormatID, Guid& ioRecorderID)
{
    const auto fits = [&inMode](const DataReader& inConverter) {
        const UInt32 compressor = GetFourCC(inConverter, "Converter.Subtype");
        const auto width = Get<UInt32>(inConverter, "Converter.Width"),
                   height = Get<UInt32>(inConverter, "Converter.Height");
        // Class ID and file type always have to match, whereas a compressor, width or height of 0
        // fits everything. A converter with a width of 720 and no height fits both 720x480 and
        // 720x576, but not 1440x1080.
        return IsCode(GetFourCC(inConverter, "Converter.ClassID"), inMode.mCompilerClassID) &&
               IsCode(GetFourCC(inConverter, "Converter.Filetype"), inMode.mFileType) &&
               (compressor == 0 || IsCode(compressor, inMode.mCompressor)) && (width == 0 || width == inMode.mWidth) &&
               (height == 0 || height == inMode.mHeight);
    };
    Guid editingModeID;
    SearchTables("LegacyEditingModeConverters", "Converter", [&](const Table& inTable) {
        const auto found = std::find_if(inTable.mConverters.begin(), inTable.mConverters.end(), fits);
        if (found == inTable.mConverters.end()) return false;
        // All three IDs are read before one is handed out. Should a read throw, the caller's IDs
        // are untouched when the search moves on.
        const auto foundID = Get<Guid>(*found, "Converter.ID"),
                   fileFormatID = Get<Guid>(*found, "Converter.FileFormatID");
        const auto recorderID = Get<Guid>(*found, "Converter.RecorderID");
        // Only the first converter that fits is considered. If it has no ID, the search continues
        // with the next file and not with the rest of this table.
        if (foundID == Guid()) return false;
        editingModeID = foundID;
        ioFileFormatID = fileFormatID;
        ioRecorderID = recorderID;
        return true;
    });
    return editingModeID;
}

Guid ConvertCrossPlatformEditingMode(const Guid& inEditingModeID, Guid& ioFileFormatID)
{
    struct Side {
        Guid mEditingModeID, mFileFormatID;
    };
    Guid editingModeID = inEditingModeID;
    SearchTables("CrossPlatformConverters", "CrossPlatformConverter", [&](const Table& inTable) {
        for (const DataReader& converter : inTable.mConverters) {
            const Side win{Get<Guid>(converter, "CrossPlatformConverter.WinEditingModeID"),
                           Get<Guid>(converter, "CrossPlatformConverter.WinFileFormatID")};
            const Side mac{Get<Guid>(converter, "CrossPlatformConverter.MacEditingModeID"),
                           Get<Guid>(converter, "CrossPlatformConverter.MacFileFormatID")};
            // The Windows side is tested first, so a converter with the same ID on both sides is
            // applied from Windows to Mac.
            const bool isWin = win.mEditingModeID == inEditingModeID;
            if (!isWin && mac.mEditingModeID != inEditingModeID) continue;
            // std::tie makes a tuple of references, so from and to name the two sides themselves,
            // in the direction of the conversion.
            const auto& [from, to] = isWin ? std::tie(win, mac) : std::tie(mac, win);
            // One mode may have several converters that differ in file format. If the caller has
            // format F2, an entry for F1 is skipped and one for F2, or one that names no format,
            // is taken.
            if (from.mFileFormatID != ioFileFormatID && from.mFileFormatID != Guid()) continue;
            editingModeID = to.mEditingModeID;
            ioFileFormatID = to.mFileFormatID;
            return true;
        }
        return inTable.mIsComplete; // the first whole table has the last word
    });
    return editingModeID;
}

}
