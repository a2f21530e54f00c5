/*
 * Checks when an object gives up a GUID that it shares: the one that asks gets a new ID while
 * another live object holds the same, and a sole holder keeps its own.
 */
#include <Core/UniqueSerializeableMixin.h>
#include <gtest/gtest.h>

namespace {
struct Unique : CV::UniqueSerializeableMixin {
    ULVO_WEAK_OBJECT(Unique, CV::UniqueSerializeableMixin)
};
}

TEST(UniqueSerializeable, SharesItsGuidWithNoOtherLiveObject)
{
    const auto first = Ulvo::MakeObject<Unique>();
    const CV::Guid id = first->GetUniqueID();
    EXPECT_NE(id, CV::Guid());
    EXPECT_EQ(first->GetUniqueID(), id);
    first->MakeIDUnique();
    EXPECT_EQ(first->GetUniqueID(), id);

    auto loaded = Ulvo::MakeObject<Unique>(), another = Ulvo::MakeObject<Unique>();
    loaded->SetUniqueID(id); // from a document that is open already
    another->SetUniqueID(id);
    loaded->MakeIDUnique();
    EXPECT_NE(loaded->GetUniqueID(), id);
    another.Clear();
    // loaded has a new ID and another is gone.
    first->MakeIDUnique(); // alone with it again
    EXPECT_EQ(first->GetUniqueID(), id);
}
