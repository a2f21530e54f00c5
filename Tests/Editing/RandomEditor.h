#pragma once
#include "TimelineState.h"
#include <CV/Clip/IMasterClip.h>
#include <CV/Sequence/EditOptions.h>
#include <Sequence/Audio/AudioTrackGroup.h>
#include <array>
#include <functional>
#include <optional>
#include <random>

namespace TestEditing {

/// Gives the same numbers for one seed with every standard library.
class Dice {
public:
    explicit Dice(UInt64 inSeed) : mEngine(inSeed) {}
    SInt64 Between(SInt64 inLowest, SInt64 inHighest) { return inLowest + mEngine() % (inHighest - inLowest + 1); }
    bool OneIn(SInt64 inCount) { return Between(1, inCount) == 1; }
    template <class List> auto Pick(const List& inList) { return inList[Between(0, std::ssize(inList) - 1)]; }
    template <class T> T Pick(std::initializer_list<T> inList) { return Pick(std::vector<T>(inList)); }

private:
    std::mt19937_64 mEngine;
};

/// How closely an edit keeps to the feedback of its query.
enum class Match {
    kExactly,
    /// Transitions are cut short, or go, where they crowd each other.
    kClipsExactly,
    /// Adding puts the edges of sound that lies between frames onto the nearest one.
    kToTheFrame,
    /// A ripple moves the items too.
    kInLength
};

inline constexpr ChangedTimes kNoTimes;

/// An action that is ready to run, and what has to hold afterwards.
struct RandomEdit {
    IActionRef mAction;
    const char* mName = "";
    std::string mArguments;

    /// Empty for an edit without a query.
    ITrackItemGroupRef mFeedback;
    Match mMatch = Match::kExactly;
    /// Outside of it the tracks go on playing the same media.
    ChangedTimes mReach = kAllTimes;
    /// The edit cuts and moves clips, but neither adds nor takes away any part of one.
    bool mKeepsFootage = false;
    /// It may change the items of a locked track.
    bool mIgnoresLocks = false;
    bool mSetsLocks = false;
    /// It may take clips that stay on their tracks out of a link or a group.
    bool mUnties = false;
    /// The timeline stays as it is.
    bool mLeadsNowhere = false;
    /// The action knows what it has to change back from when it is made.
    bool mRunsOnce = false;
    /// It has to throw.
    bool mIsRefused = false;
    /// It may throw, if everything stays as it was.
    bool mMayBeRefused = false;
    /// It may leave clips that last longer than their media. It is undone at once, or it would hide later faults.
    bool mIsTrial = false;
};

/// Edits a sequence as a host would whose user picks tools, items and times at random. It asks each query, and
/// builds the action with the answer; now and then it is careless with that, and with what it selects. The timeline
/// stays small, so that the edits keep running into each other.
class RandomEditor {
public:
    struct Habits {
        /// Without it every time that it asks for lies on a video frame.
        bool mLeavesFrames;
        /// Now and then it edits at the end of time. A clip that plays such a sequence backwards has no room for
        /// keyframes.
        bool mTravels;
    };
    RandomEditor(Dice& ioDice, const SequenceRef& inSequence, std::vector<IMasterClipRef> inSources,
                 const Habits& inHabits);

    /// inState is that of the sequence now. The edit has no action if its query refused it, or it found nothing to do.
    RandomEdit MakeEdit(const TimelineState& inState);

    /// The match names of the effects that it applies.
    static constexpr const char *kVideoEffect = "UW.Blur", *kAudioEffect = "Echo";
    static constexpr SInt32 kEffectDelay = 64; // samples

private:
    struct Range {
        TickTime mStart, mEnd;
    };

    // The edits. Each answers its action, and notes in mEdit what is to be expected of it.
    IActionRef Add();
    IActionRef Paste();
    IActionRef PutBack();
    IActionRef Move();
    IActionRef Remove();
    IActionRef RemoveSource();
    IActionRef Razor();
    IActionRef Lift();
    IActionRef Extract();
    IActionRef Insert();
    IActionRef Shift();
    IActionRef Trim();
    IActionRef RippleTrim();
    IActionRef Roll();
    IActionRef Slip();
    IActionRef Slide();
    IActionRef SlipAndTrimTail();
    IActionRef AddTransition();
    IActionRef TrimTransition();
    IActionRef SlideTransition();
    IActionRef RemoveTransition();
    IActionRef Link();
    IActionRef Unlink();
    IActionRef Group();
    IActionRef Ungroup();
    IActionRef Lock();
    IActionRef AddTrack();
    IActionRef RemoveTrack();
    IActionRef Mute();
    IActionRef ChangeSubmixes();
    IActionRef Route();
    IActionRef ChangeStrip();
    IActionRef ChangeEffects();
    IActionRef ChangeKeyframes();
    IActionRef ChangeSpeedCurve();
    IActionRef ChangeCamera();
    IActionRef ChangeMarkers();
    IActionRef ChangePlayback();
    IActionRef ChangeChannels();
    IActionRef ReplaceClip();
    IActionRef ReplaceContent();
    IActionRef ChangeFormat();
    IActionRef Travel();
    IActionRef AskTheImpossible();
    IActionRef MakeRoom();

    IActionRef Place(const ITrackItemSelectionRef& inItems, const TickTime& inOffset);
    ITrackItemSelectionRef MakeItems();
    /// Now and then it is careless with what a query finds too long.
    bool GoesOnAfter(SequenceResult inAnswer);
    /// What goes into the action: the query's answer, or now and then the offset that it was asked about.
    TickTime PassOn(const TickTime& inAsked, const TickTime& inAnswer);
    ZB::KeyframePtr MakeKeyframe(const IComponentParamRef& inParam, const TickTime& inTime);
    AudioTrackGroupRef GetMixer() const;
    bool CanStretch(const ITrackItemSelectionRef& inSelection);
    ChangedTimes GetFramesOf(const Range& inRange) const;

    // The user's choices. All but PickClip and PickTime go into the arguments of mEdit.
    void Note(const std::string& inText);
    bool Choose(const char* inOption, SInt64 inOneIn = 2);
    SequenceTrimType ChooseSide();
    Guid ChooseGrid();
    TickTime PickTime(const TickTime& inLatest);
    TickTime ChoosePosition();
    Range ChooseRange();
    TickTime ChooseOffset();
    PlaceOptions ChoosePlacement();
    ClipTrackRef ChooseTrack(const Guid& inMediaType = kMediaType_Any);
    TrackFlagList ChooseTracks();
    ZB::AudioChannelType ChooseChannels();
    /// Any track of the mixer, for an edit that changes no item.
    IAudioTrackRef ChooseStrip();
    ClipTrackItemRef PickClip();
    ClipTrackItemRef ChooseClip();
    /// For an edit of that clip alone, which no lock prevents.
    ClipTrackItemRef ChooseClipToChange(const std::function<bool(const ClipTrackItem&)>& inIsPreferred = {});
    ClipTrackItemRef ChooseClipWithEffects();
    ITransitionTrackItemRef ChooseTransition();
    ITrackItemSelectionRef ChooseClips();
    /// Clips with their transitions, or transitions alone.
    ITrackItemSelectionRef ChooseItems();
    /// A selection that was used before, with clips that have moved or gone since, and maybe some more.
    ITrackItemSelectionRef ChooseKeptClips();
    void Select(const ClipTrackItemRef& inClip, bool inWithTies, const ITrackItemSelectionRef& ioSelection) const;

    Dice& mDice;
    const SequenceRef mSequence;
    const ISequenceEditorRef mEditor;
    const std::vector<IMasterClipRef> mSources;
    const Habits mHabits;

    RandomEdit mEdit;
    std::vector<TrackItemRef> mClips, mTransitions;
    std::vector<TrackItemRef> mRemoved; // the latest clips; an undo may have brought them back
    TickTime mOrigin;                   // zero, unless all clips have gone far away from there
    std::array<ITrackItemSelectionRef, 2> mKeptSelections;
};
}
