#pragma once
#include <CV/Core/Types.h>

namespace CV {
class PreProcessContext;
}

/// The one rule by which the library deletes and overwrites files. A document is outside input and can name any file
/// of the user, so a file is the library's to change only if
///  - it was handed over in this process, and not deleted since then, or
///  - it is a regular file (or none yet) whose real folder is one that the library makes for a project below a
///    scratch folder: that of its proxies, its previews or its DVD encodings. The scratch folder itself proves
///    nothing, since a document chooses that too.
/// And once a clip plays it, by whichever path, it is the user's: whoever renders a film may import the result.
/// Code of the library calls these functions, never IFileCache::DeleteFile, IFileCache::RegisterDeletableFile,
/// IFileOwner::DeleteFile or Ulvo::File::Delete: those trust their caller. Any thread.
namespace CV::OwnFiles {

/// Hands over a file that the host or the library has just made to be thrown away later, such as a rendering.
/// Never for imported media, and never for a path that a document has given.
void Accept(const UTF16String& inFilePath);

/// Hands over the path at which the host is about to make such a file. A link that lies there is removed: the folder
/// may have come with somebody else's project, and writing would replace the file that the link leads to.
void AcceptPlaceToWrite(const UTF16String& inFilePath);

/// Takes that back, since the file is gone: what comes to lie there later may be the user's.
void Withdraw(const UTF16String& inFilePath);

/// Hands over the file of a proxy or a preview, unless the media was read from a document or a clip plays the file: then
/// it was the user's before.
void AcceptFileOf(const IMediaRef& inMedia);

/// Whether the file may be overwritten or moved. Ask before writing to a path that a document may have given.
bool MayChange(const UTF16String& inFilePath);

/// Whether the file may be deleted with its owner, a proxy or a preview: it may be changed, and no open project has it
/// in another way.
bool MayDelete(const UTF16String& inFilePath, const IFileOwnerRef& inOwner);

/// Deletes the file through the file cache. One that may not be deleted is left alone: kResult_AccessDenied.
Result Delete(const UTF16String& inFilePath, const IFileOwnerRef& inOwner);

/// What a deletion answers for a file that it has left alone: kResult_AccessDenied while that is there.
Result TellWhetherGone(const UTF16String& inFilePath);

/// Answers an object whose existence keeps the file. A step that brings a film back on undo holds it: the one who shows
/// that now no longer needs the file. Empty without a path. The file stays until the step's project is closed.
IFileOwnerRef KeepForUndo(const ConstString& inProjectKey, const UTF16String& inFilePath);

/// Deletes a regular file whose path no document has given, such as a recording that stayed empty. The path is not
/// handed over: a file that comes to lie there later may be the user's.
void Discard(const UTF16String& inFilePath);

/// Has the file deleted when the project is closed, unless a save has kept it (KeepFile), somebody else uses it or it
/// isn't the library's. Without a key it goes when the library stops, as what a thread has rendered after the project has
/// closed. Call it before the file is written anew: the name of one from an earlier run stays in use.
void DeleteWithProject(const ConstString& inProjectKey, const UTF16String& inFilePath, const IFileOwnerRef& inOwner);

/// Whether another project has just let go of the file, so that it goes though it has been registered again since.
bool IsBeingDeleted(const UTF16String& inFilePath);

/// For a save that has kept the file: a clip of the document plays it.
void KeepFootage(const PreProcessContext& inSave, const UTF16String& inFilePath);

/// Notes a project that plays a file which another one has rendered: the file then goes with the last of them. Files from
/// an earlier run stay.
void ShareWithProject(const ConstString& inProjectKey, const UTF16String& inFilePath);

/// Whether this is a regular file whose real path lies in the media cache, where importers put conformed sound.
bool IsInMediaCache(const UTF16String& inFilePath);

}
