/*
 * Creates links and copies them, running each copy's items through the exchange handed in.
 */
#include <Core/CreatableClass.h>
#include <Sequence/TrackItemGroup/Link.h>
#include <Utils/MakeCopy.h>

namespace CV {

CV_CREATABLE_CLASS(Link)

LinkRef Link::Create() { return MakeObject<Link>(); }

LinkRef Link::Clone(const TrackItemExchange& inExchange) const { return MakeCopy(*this, inExchange); }

}
