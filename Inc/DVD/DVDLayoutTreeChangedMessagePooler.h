#pragma once
#include <CV/DVD/IDVDLayoutTree.h>
#include <Core/MessagePoolers.h>

namespace CV {
class DVDLayoutTreeChangedMessagePooler : public TypedMessagePooler<DVDLayoutTreeChangedMessage> { // unites the sets
public:
    DVDLayoutTreeChangedMessagePooler() : TypedMessagePooler("DVDLayoutTreeChangedMessage") {}

protected:
    void Merge(DVDLayoutTreeChangedMessage& ioOneMessage,
               const DVDLayoutTreeChangedMessage& inAnotherMessage) const override;
};
}
