#pragma once
#include <CV/Core/Types.h>

// Every result that a host can get from the library. Test one with ResultSucceeded: failures are negative, and there
// is more than one success.
//
// The layers below have a few of their own, which reach a host unchanged: those of the audio renderer are in
// <Sonarium/Sonarium.h>, and ZB::kResult_NoCutlistFactory is in <Zephyrbase/Cutlist.h>.
namespace CV {

/// The plain success, 0.
using Ulvo::kResult_Success;
/// -1: a failure of which nothing more is known. A current project that is cut off or damaged gives it.
using Ulvo::kResult_Unspecified;
/// A failure that has no code of its own, such as a full disk.
using Ulvo::kResult_Failure;
/// Memory ran out. An edit is then wholly undone, unless only its messages were lost: IExecutor::GetChangeIndex tells.
using Ulvo::kResult_OutOfMemory;
/// The object is of another kind than was asked for, such as a document that holds no project.
using Ulvo::kResult_InterfaceNotSupported;

/// What the file system has answered.
using Ulvo::kResult_AccessDenied;
using Ulvo::kResult_AlreadyExists;
using Ulvo::kResult_FileNotFound;
using Ulvo::kResult_PathNotFound;

/// A success: the document was read or written, or the folder is ready.
inline constexpr Result kResult_DocumentDone = 0x200C0000;
/// A success: the file was deleted, or was gone already.
inline constexpr Result kResult_FileDeleted = 0x200C0000;
/// The host's IProgress has asked to cancel.
inline constexpr Result kResult_Canceled = static_cast<Result>(0xA00C0001u);

/// The file is no well-formed XML, or no document of this library.
inline constexpr Result kResult_DocumentMalformed = static_cast<Result>(0xA00C0064u);
/// The document has no format version, or one below 2.
inline constexpr Result kResult_DocumentVersion = static_cast<Result>(0xA00C0065u);
/// A binary value is stored in an encoding that the library doesn't know.
inline constexpr Result kResult_EncodingUnknown = static_cast<Result>(0xA00C0067u);
/// A binary value has no checksum.
inline constexpr Result kResult_ChecksumMissing = static_cast<Result>(0xA00C0068u);
/// A binary value doesn't match its checksum.
inline constexpr Result kResult_ChecksumMismatch = static_cast<Result>(0xA00C0069u);
/// A DataReader has no value under the key.
inline constexpr Result kResult_KeyNotFound = static_cast<Result>(0xA00C006Bu);

/// The document holds an object in a version that is no longer read.
inline constexpr Result kResult_ObjectVersionTooOld = static_cast<Result>(0xA00C00C9u);
/// The text is no valid path.
inline constexpr Result kResult_InvalidPath = static_cast<Result>(0xA00C00CAu);
/// There is no document at the path.
inline constexpr Result kResult_PathNotNormalized = static_cast<Result>(0xA00C00CBu);
/// The document is XML, but what it holds is damaged.
inline constexpr Result kResult_DocumentUnreadable = static_cast<Result>(0xA00C00CCu);
/// The file for a save could not be made.
inline constexpr Result kResult_FileNotCreated = static_cast<Result>(0xA00C00CDu);
/// The document holds an object in a version that can't be converted.
inline constexpr Result kResult_ObjectVersionUnsupported = static_cast<Result>(0xA00C00CFu);
/// The document was written by a later version of the library.
inline constexpr Result kResult_ObjectVersionTooNew = static_cast<Result>(0xA00C00D0u);

/// The same document is being saved already: the call came from the progress of that save, which goes on.
inline constexpr Result kResult_SaveUnderWay = static_cast<Result>(0xA00C00D1u);

/// What an IMediaInfoProvider answers for a file that no importer takes. It gives kMediaOffline_NotSupported.
inline constexpr Result kResult_MediaNotSupported = static_cast<Result>(0xA00C012Cu);
/// What a provider answers for a file that it can't find. It gives kMediaOffline_FileNotFound.
inline constexpr Result kResult_MediaFileNotFound = static_cast<Result>(0xA00C012Du);
/// The file is there but can't be read. It gives kMediaOffline_Unreadable, as any other failure of a provider does.
inline constexpr Result kResult_FileUnreadable = static_cast<Result>(0xA00C012Eu);
/// A second answer for a file that is not found. It gives kMediaOffline_FileNotFound too.
inline constexpr Result kResult_MediaFileMissing = static_cast<Result>(0xA00C0130u);
/// What a provider answers for a file that it can't offer now. It gives kMediaOffline_Unavailable.
inline constexpr Result kResult_MediaUnavailable = static_cast<Result>(0xA00C0131u);
/// What a provider answers when it has not looked. The media stays offline for the reason that it had.
inline constexpr Result kResult_MediaNotLookedUp = static_cast<Result>(0xA00F0007u);
/// A new media would have no stream.
inline constexpr Result kResult_NothingToPlay = static_cast<Result>(0xA00C01F4u);

/// A scratch or cache folder can't be written.
inline constexpr Result kResult_FolderNotWriteable = static_cast<Result>(0xA00C01C2u);
/// A scratch or cache folder could not be made.
inline constexpr Result kResult_FolderNotCreated = static_cast<Result>(0xA00C01C3u);
/// The path of a scratch or cache folder is empty, or something else is there.
inline constexpr Result kResult_NotAFolder = static_cast<Result>(0xA00C01C4u);

/// In a ProjectLoadLogEntry: the effect is not installed. The project keeps its values.
inline constexpr Result kMissingTransition = 0x200C015E;
inline constexpr Result kMissingVideoFilter = 0x200C0160;
inline constexpr Result kMissingAudioFilter = 0x200C0161;
/// In a ProjectLoadLogEntry: the video effect is one that is no longer made.
inline constexpr Result kMissingRetiredVideoFilter = 0x200C0166;

}
