/*
 * Checks that pooling sequence changes widens picture and sound ranges separately, and that a
 * change without ranges adds nothing.
 */
#include <Sequence/SequenceMessagePoolers.h>
#include <gtest/gtest.h>

TEST(SequenceMessagePoolers, WidenEachRange)
{
    using CV::TickTime;
    CV::SequenceChange change, sound, picture;
    CV::SequencePooler::MergeChanges(change, {});
    EXPECT_EQ(change.mAudioStart, CV::kTime_Max); // still nothing
    EXPECT_EQ(change.mAudioEnd, -CV::kTime_Max);

    sound.mAudioStart = TickTime(0);
    sound.mAudioEnd = TickTime(100);
    picture.mVideoStart = TickTime(50);
    picture.mVideoEnd = TickTime(60);
    const auto message = std::make_shared<CV::SequenceChangedMessage>(sound);
    // Picture fills the video range that is still unset. The empty change starts at the maximum
    // and ends at its negative, so taking the smaller start and larger end alters nothing.
    for (const auto& later : {picture, change})
        CV::SequenceChangedMessagePooler().PoolMessages(message, std::make_shared<CV::SequenceChangedMessage>(later));
    EXPECT_EQ(message->mAudioStart, TickTime(0));
    EXPECT_EQ(message->mAudioEnd, TickTime(100));
    EXPECT_EQ(message->mVideoStart, TickTime(50));
    EXPECT_EQ(message->mVideoEnd, TickTime(60));
}
