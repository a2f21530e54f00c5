/*
 * Merges pooled messages about changed layout trees into one, so that a receiver gets the menus of
 * both.
 */
#pragma once
#include <CV/DVD/IDVDLayoutTree.h>
#include <Core/MessagePoolers.h>

namespace CV {
/// Unites the sets of menus.
class DVDLayoutTreeChangedMessagePooler : public TypedMessagePooler<DVDLayoutTreeChangedMessage> {
public:
    DVDLayoutTreeChangedMessagePooler() : TypedMessagePooler("DVDLayoutTreeChangedMessage") {}

protected:
    void Merge(DVDLayoutTreeChangedMessage& ioOneMessage,
               const DVDLayoutTreeChangedMessage& inAnotherMessage) const override
    {
        // A menu named in both messages is kept once: {1, 2} and {2, 3} give {1, 2, 3}.
        ioOneMessage.mParam1.insert(inAnotherMessage.mParam1.begin(), inAnotherMessage.mParam1.end());
    }
};
}
