#pragma once
#include <Core/Action.h>

// An action whose Commit calls inCommit with the transaction.
template <class F> CV::IActionRef MakeAction(F inCommit, bool inNeedsNoDataLock = false)
{
    struct Record {
        F mCommit;
        void Commit(const CV::ITransactionRef& inTransaction) { mCommit(inTransaction); }
    };
    return CV::CreateAction(Record{std::move(inCommit)}, inNeedsNoDataLock);
}
