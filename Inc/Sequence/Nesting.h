#pragma once
#include <CV/Core/Types.h>
#include <set>

/// No sequence may be inside itself: nothing could hash, render or free it. A sequence holds another one through the
/// content of a clip, through that of one of its audio channels, and through the clip's master clip. Every edit that
/// makes such a tie asks here first. A search looks at each clip of the nested sequences once.
namespace CV {
class Node;

/// Whether inPlace lies somewhere in inNewPart, so that it can't take that in. Each is a sequence, a track group, a
/// clip track, an item, a child clip, a master clip, a clip or a content; inNewPart may also be a group of items, or
/// empty.
bool WouldHoldItself(const Node& inPlace, const UlvoUnknownRef& inNewPart);

/// Sequences in ioVisited are not searched, and those that are searched are added to it.
bool WouldHoldItself(const Node& inPlace, const UlvoUnknownRef& inNewPart, std::set<ISequenceRef>& ioVisited);

/// For the commit of an edit: breaks a contract if WouldHoldItself.
void RequireNoCircle(const Node& inPlace, const UlvoUnknownRef& inNewPart);

}
