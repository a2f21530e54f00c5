/*
 * Builds a project step by step out of edits, to give saving, loading and host queries something
 * rich to work on. Build makes the builder, whose members already create project, film and first
 * clip, then runs the chosen steps on it, settles the project and returns it. Most steps make
 * objects through factories and put them in with actions, which Do executes, throwing if one
 * fails; captions, menus and previews also use plain setters. Steps find the film's clips by media
 * type, start time and track, so the times and track numbers they use depend on one another.
 */
#pragma once
#include "TestHostUse.h"
#include "TestWholeHost.h"

namespace CV {

/// Builds a project through the interfaces that hosts have. It starts as a film of two linked clips, from 0 to 4 and
/// from 4 to 8 seconds, and each Add… gives it one kind of thing more.
class WholeProject {
public:
    using Step = void (WholeProject::*)();

    /// All of them, in an order that works. Each also works alone.
    static std::vector<Step> GetSteps()
    {
        // AddPreviews stands last, so that the sound files are built from the film as the other
        // steps left it. The clips of AddNestedSequences start at 8 and 12, and that of AddLinks
        // at 16, so they follow the first two without overlap.
        return {&WholeProject::AddBins,        &WholeProject::AddTracks,  &WholeProject::AddNestedSequences,
                &WholeProject::AddTransitions, &WholeProject::AddEffects, &WholeProject::AddSpeeds,
                &WholeProject::AddMixer,       &WholeProject::AddMarkers, &WholeProject::AddCaptions,
                &WholeProject::AddMenus,       &WholeProject::AddLinks,   &WholeProject::AddPreviews};
    }

    // An empty list of steps gives just the film of two clips. The builder is gone on return, and
    // the project lives on by its reference.
    static IProjectRef Build(const WholeHost& inHost, const std::vector<Step>& inSteps = GetSteps())
    {
        WholeProject builder(inHost);
        for (const Step step : inSteps) (builder.*step)();
        Settle(builder.mProject);
        return builder.mProject;
    }

private:
    static constexpr FrameRate kFrameRate = qelmediatypes::kFrameRate_VideoPAL;
    static constexpr ZB::AudioChannelType kStereo = ZB::kAudioChannelType_Stereo;

    // The members are ready by now, and File has given the film its first video and audio track.
    // Import marks seconds 1 to 5, so each placement is four seconds long and the second begins
    // where the first ends.
    explicit WholeProject(const WholeHost& inHost) : mHost(inHost)
    {
        Place(mFilm, mBeach, 0);
        Place(mFilm, mBeach, 4);
    }

    void AddBins()
    {
        // The name has a letter beyond ASCII and the signs & < >, which XML has to escape.
        const IProjectItemRef outer = MakeBin("Day 1"), inner = MakeBin("Küste & <Meer>");
        // The outer bin goes into the project before anything is put into it.
        Add(mProject, mProject->GetRootProjectItem(), {outer, MakeBin("Empty")});
        Add(mProject, outer, {inner, ProjectItemFactory::CreateFileProjectItem(mHost.GetPath("notes.txt"))});
        // Import has filed this clip in the root, so here it is moved and not added, which would
        // give it two places.
        Move(mProject, inner, {IProjectItemRef(mBeach->GetProjectItem())});

        // Describes media without a file: ten seconds of stereo sound and no video stream.
        MediaFactory::OfflineMediaInfo tape;
        tape.mTitle = tape.mTapeName = u"Tape 7";
        tape.mAudioStreams.push_back({kTestSampleRate, TickTime(10.0), kStereo});
        IMediaRef media;
        MediaFactory::CreateOfflineMedia(tape, kMediaOffline_FileNotFound, media);
        File(MasterClipFactory::CreateMasterClip({media}, qelmediatypes::kTimeDisplay_25Timecode));
    }

    void AddTracks()
    {
        // The film starts with one track of each kind, so this one gets index 1. The audio tracks
        // below become 1, 2 and 3 in the order of their calls.
        const UInt32 upper = AppendTrack(mFilm, TrackFactory::CreateVideoClipTrack(kFrameRate));
        Place(mFilm, Import("title.mov"), 2, upper);
        Place(mFilm, Import("voice.wav"), 2, AppendAudioTrack(mFilm, ZB::kAudioChannelType_Mono));
        Place(mFilm, Import("music.wav"), 3, AppendAudioTrack(mFilm, ZB::kAudioChannelType_51));
        // Nothing is placed on this track, so the film also has an empty one, which is muted and
        // locked below.
        const UInt32 adaptive = AppendAudioTrack(mFilm, ZB::kAudioChannelType_16Channel);

        const ITrackItemSelectionRef titleAndVoice = TrackItemSelectionFactory::CreateSelection();
        // The voice lies on audio track 1 and the music, below, on 2. These numbers are written
        // out and must change with the order of the appends above.
        titleAndVoice->AddItems({GetItem(kMediaType_Video, 2, upper), GetItem(kMediaType_Audio, 2, 1)});
        Do(mEditor->CreateGroupItemsAction(titleAndVoice));
        Do(IClipTrackItemRef(GetItem(kMediaType_Audio, 3, 2))->CreateSetMutedAction(true));
        Do(ITrackRef(GetTrack(kMediaType_Video, upper))->CreateSetSyncLockedAction(false));
        Do(ITrackRef(GetTrack(kMediaType_Audio, adaptive))->CreateSetMutedAction(true));
        Do(ITrackRef(GetTrack(kMediaType_Audio, adaptive))->CreateSetLockedAction(true));
    }

    /// The film plays a scene twice, once as a multicam clip, and the scene plays a shot.
    void AddNestedSequences()
    {
        const ISequenceRef shot = MakeSequence(u"Shot"), scene = MakeSequence(u"Scene");
        // Filing also gives the two sequences their tracks, so it has to come before anything is
        // placed in them.
        const IMasterClipRef shotClip = File(shot), sceneClip = File(scene);
        const IMasterClipRef harbour = Import("harbour.mov");
        const IMediaRef media = MasterClipUtils::GetMedia(harbour);
        // The film runs at the PAL rate of 25, so 50 makes the media differ from its sequence.
        // Both overrides are set before the range is copied from the clip.
        Do(media->GetStream(kMediaType_Video)->CreateOverrideFrameRateAction(/*inOverride=*/true, FrameRate(50)));
        Do(media->GetStream(kMediaType_Audio)->CreateOverrideFrameRateAction(/*inOverride=*/true, FrameRate(96000)));
        // Seconds 1 to 5 make a shot of four seconds, and so the scene that holds it is four
        // seconds long.
        Place(shot, harbour->CreateRangeCopy(TickTime(1.0), TickTime(5.0), /*inTakeVideo=*/true, /*inTakeAudio=*/true),
              0);
        Place(scene, shotClip, 0);
        Place(mFilm, sceneClip, 8);
        Place(mFilm, sceneClip, 12);
        // Only the second use becomes multicam. The one at 8 stays an ordinary nested sequence, so
        // both forms occur side by side.
        Do(ISequenceContentRef(GetClip(kMediaType_Video, 12)->GetContent())->CreateSetIsMulticamAction(true));
    }

    void AddTransitions()
    {
        // The transition goes to track 0 of its own media type, at the cut that inTime names.
        const auto add = [&](const ITransitionTrackItemRef& inTransition, double inTime) {
            Do(mEditor->CreateAddTransitionAction(inTransition, 0, TickTime(inTime)));
        };
        const TickTime length(0.8);
        const auto effect = MakeObject<TestTransition>();
        // The dependency names a file outside the host's folder, so ToKeptDocument leaves its path
        // alone.
        effect->mDependencies = {{u"Mask", u"/masks/star.png"}};
        // An alignment of 0.5 puts 0.4 of the 0.8 seconds on each side of the cut, so the wipe
        // covers 3.6 to 4.4.
        const ITransitionTrackItemRef wipe = TrackItemFactory::CreateTransitionTrackItem(effect, length, 0.5f);
        Do(IVideoTransitionTrackItemRef(wipe)->CreateSetBorderWidthAction(3.0f));
        add(wipe, 4);
        // The fades are made from a name alone, with no effect object behind them, unlike the
        // wipe.
        const ImmutableString fade = ImmutableString::CreateStatic("Fade");
        // No clip comes before 0, so the fade must not reach back over the cut, hence the
        // alignment of 0.
        add(TrackItemFactory::CreateTransitionTrackItem(fade, length, 0.0f, kMediaType_Video), 0);
        add(TrackItemFactory::CreateTransitionTrackItem(fade, length, 0.5f, kMediaType_Audio), 4);
    }

    void AddEffects()
    {
        // The parameter indexes below follow the names in EveryTypeFilter, and the type given to
        // Animate must be that of the default at the same index.
        const IComponentRef video = ComponentFactory::CreateVideoFilterComponent(MakeObject<EveryTypeFilter>());
        Append(GetItem(kMediaType_Video, 0), video);
        Animate<SInt32>(video->GetParam(0), -3, 7, ZB::kfInterpolation_Linear);
        // 4000000000 fits in 32 bits only without a sign, as the signed limit is 2147483647. A
        // detour through SInt32 would show.
        Animate<UInt32>(video->GetParam(1), 2, 4000000000u, ZB::kfInterpolation_Hold);
        // Both values need more than 32 bits, so cutting them short would change them.
        Animate<SInt64>(video->GetParam(2), -5000000000, 5000000000, ZB::kfInterpolation_Hold);
        // The highest bit is set in both, which puts them above the largest SInt64.
        Animate<UInt64>(video->GetParam(3), 0xFF00000000000000, 0xFF00FF00FF00FF00, ZB::kfInterpolation_Linear);
        Animate<float>(video->GetParam(4), 0.1f, 99.9f, ZB::kfInterpolation_Bezier);
        // A third has no finite binary or decimal form, so the value survives being written as
        // text only with enough digits.
        Animate<double>(video->GetParam(5), -1.0 / 3, 360, ZB::kfInterpolation_EaseInOut);
        Animate<bool>(video->GetParam(6), true, false, ZB::kfInterpolation_Hold);
        Animate<TestVideoFilter::Point>(video->GetParam(7), {0.1, 0.2}, {0.9, 0.7}, ZB::kfInterpolation_Bezier);
        Animate<UTF16String>(video->GetParam(8), u"Één", u"Two <&>", ZB::kfInterpolation_Hold);
        // The first byte is zero, so the length must be given: read as a C string, the data would
        // be empty.
        Animate<BinaryData>(video->GetParam(9), {"\0\1\2", 3}, {"steep", 5}, ZB::kfInterpolation_Hold);
        // MakeLoadSupport installs no filter of this name, so a loaded project has to cope with
        // its absence. Private data and a dependency are set so that there is something to lose.
        const auto missing = MakeObject<TestVideoFilter>("UW.NotInstalled", TestVideoFilter::Params{{"Amount", 10.0f}});
        missing->mPrivateData = {"own", 3};
        missing->mDependencies = {{u"Table", u"/tables/warm.lut"}};
        Append(GetItem(kMediaType_Video, 4), ComponentFactory::CreateVideoFilterComponent(missing));

        const auto reverb = MakeReverb();
        reverb->mOpaqueData = {"hall", 4};
        const IComponentRef audio = ComponentFactory::CreateAudioFilterComponent(reverb, kStereo, kTestSampleRate);
        Append(GetItem(kMediaType_Audio, 0), audio);
        // Index 0 is the bypass, so the filter's own value is at 1.
        Animate<float>(audio->GetParam(1), 0.25f, 0.75f, ZB::kfInterpolation_Linear);
        Animate<bool>(audio->GetParam(0), false, true, ZB::kfInterpolation_Hold); // its bypass
    }

    void AddSpeeds()
    {
        // The curve is set on the picture of the first clip alone, and the second clip gets a
        // constant speed below.
        const IComponentParamRef curve = GetClip(kMediaType_Video, 0)->GetTimeRemapping()->GetSpeedParam();
        ZB::Keyframe<double> keyframe(TickTime(2.0), 3.0);
        keyframe.mTemporalMode = ZB::kfInterpolation_Time;
        Do(IComponentParamEditorRef(curve)->CreateAddKeyframeAction(keyframe));
        // Picture and sound get the same speed and direction, so the linked pair stays in step. At
        // 0.5 one second of source plays for two.
        for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio}) {
            Do(IClipTrackItemRef(GetItem(mediaType, 4))->CreateSetPlaybackSpeedAction(0.5));
            Do(GetClip(mediaType, 4)->CreateSetPlayBackwardsAction(true));
        }
        // Concerns sound only, so the picture clip is left out of it.
        Do(GetClip(kMediaType_Audio, 4)->CreateSetMaintainPitchAction(true));
    }

    /// The first track plays into a stereo submix, and sends to a surround one.
    void AddMixer()
    {
        const IAudioTrackGroupRef mixer(mFilm->GetTrackGroup(kMediaType_Audio));
        // The order decides the indexes used below: the stereo submix becomes 0 and the surround
        // one 1.
        for (const ZB::AudioChannelType type : {kStereo, ZB::kAudioChannelType_51}) {
            const IAudioTrackRef submix = TrackFactory::CreateAudioMixTrack(type, kTestSampleRate, mSourceFactory);
            Do(mixer->CreateAppendSubMixTrackAction(submix));
        }
        const IAudioTrackRef track(GetTrack(kMediaType_Audio, 0));
        const IAudioTrackRef dialogue = mixer->GetSubMixTrack(0), room = mixer->GetSubMixTrack(1);
        // Tracks are assigned and sent to by their ID, which does not depend on the index.
        Do(mixer->CreateAssignAudioTrackAction(track, dialogue->GetTrackID()));
        Do(mixer->CreateAudioSendSelectAction(track, 0, room->GetTrackID(), /*inPreFader=*/true));
        // This send uses slot 1 and leaves slot 0 unset, so a reader that packs the slots together
        // would be noticed. It also differs from the send above in coming after the fader.
        Do(mixer->CreateAudioSendSelectAction(dialogue, 1, room->GetTrackID(), /*inPreFader=*/false));
        Do(dialogue->CreateAddFilterAction(0, MakeReverb(), /*inPreFader=*/true));
        // Channel 0 is paired with 0 and 1, and channel 1 with 1 alone. Read the other way round
        // it would be 0 with 0, and 1 with both, so mixing up the two sides shows.
        Do(track->CreateSetMatrixAction({{0, {0, 1}}, {1, {1}}}));
        Animate<float>(IComponentRef(track->GetFader())->GetParam(0), 1.0f, 0.25f, ZB::kfInterpolation_Bezier);
        Animate<float>(IComponentRef(track->GetPanner())->GetParam(0), 0.0f, 1.0f, ZB::kfInterpolation_Linear);
    }

    void AddMarkers()
    {
        const auto mark = [&](const IMarkerOwnerRef& inOwner, const UTF16String& inName) {
            const IMarkersRef markers = inOwner->GetMarkers();
            // Speed and time offset come from the list that the marker goes into, because a clip's
            // list can differ in them from the sequence's.
            Do(markers->CreateAddMarkerAction(MarkerFactory::CreateMarker(inName, TickTime(1.0), TickTime(2.0),
                                                                          markers->GetSpeed(), markers->GetTimeOffset(),
                                                                          u"Look & see", u"Comment")));
        };
        // Three kinds of owner are marked: the sequence, the clip inside a master clip and the
        // clip on a track.
        mark(IMarkerOwnerRef(mFilm), u"Opening");
        mark(IMarkerOwnerRef(mBeach->GetClip(kMediaType_Video, 0)), u"Good take");
        mark(IMarkerOwnerRef(GetClip(kMediaType_Video, 0)), u"Wave");

        const IMarkerRef cue = MarkerFactory::CreateGlintCueMarker(TickTime(5.0), u"Cue");
        Do(IMarkerOwnerRef(mFilm)->GetMarkers()->CreateAddMarkerAction(cue));
        const IGlintCueMarkerDataRef data = MarkerFactory::CreateGlintCueMarkerData(true, {{u"Page", u"2"}});
        // The data is set by an edit of its own, after the cue marker is already in the film.
        Do(IGlintCueMarkerRef(cue)->CreateSetGlintCueMarkerDataAction(data));

        const IDVDMarkerRef scene = DVDMarkerFactory::CreateDVDMarker(u"Arrival", TickTime(2.0), 1.0, kTime_Zero);
        Do(IDVDMarkerOwnerRef(mFilm)->GetDVDMarkers()->CreateAddDVDMarkerAction(scene));
    }

    void AddCaptions()
    {
        qelcaptioning::Data data;
        // Each entry is keyed by its time. The two kinds start at 1 and 2 seconds, so neither can
        // pass for the other.
        data.m608[TickTime(1.0)] = {0x94, 0x20, 0xC8, 0xE9, 0x94, 0x2F};
        data.m708[TickTime(2.0)] = {0x02, 0x22, 0x48, 0x69};
        const ICaptioningRef captions = CreateCaptioning();
        // These are plain setters and not actions. The captions are filled first and handed to the
        // film when complete.
        captions->SetData(data);
        captions->SetProgram(u"Film");
        SetCaptioningForSequence(mFilm, captions);
    }

    /// A main menu and a sub menu that link to each other and to a chapter point.
    void AddMenus()
    {
        using namespace TestDVDHost;
        // Time and text equal those of the DVD marker in AddMarkers, though the two objects are
        // made independently and either step runs without the other.
        const IDVDChapterPointRef scene = DVDFactory::CreateDVDChapterPoint();
        scene->SetTime(TickTime(2.0));
        scene->SetText(u"Arrival");
        const IDVDChapterPointsRef points = DVDFactory::CreateDVDChapterPoints();
        points->AddChapterPoint(scene);

        const UTF16String folder = mHost.GetPath(WholeHost::kTemplateFolder);
        const auto look = std::make_shared<DVDTemplateInfo>();
        look->mDirectoryPath = folder;
        look->mMainMenuPath = folder + u"a_s_mm.vlx";
        look->mSubMenuPath = folder + u"a_s_sm.vlx";
        // Both menus must exist before their items are set, because each has a button that links
        // to the other.
        const IDVDMenuRef main = MakeMenu(kDVDMenuType_Main, look->mMainMenuPath);
        const IDVDMenuRef sub = MakeMenu(kDVDMenuType_Sub, look->mSubMenuPath);
        main->SetMenuItems({MakeMenuItem(DVDFactory::CreateDVDTextItem(), MakeObject<TextInfo>()),
                            MakeMenuItem(DVDFactory::CreateDVDImageItem(), MakeObject<ItemInfo>()),
                            MakeButton(ButtonLink(kLinkType_Menu, kLinkSubType_None, IDVDLinkableItemRef(sub)))});
        sub->SetMenuItems({MakeButton(ButtonLink(kLinkType_Film, kLinkSubType_None, IDVDLinkableItemRef(scene))),
                           MakeButton(ButtonLink(kLinkType_Menu, kLinkSubType_Home, IDVDLinkableItemRef(main)))});
        main->SetBackgroundVideoClip(mBeach);
        // The sub menu plays the film itself as its background, so the film's own layout tree
        // refers back to the film.
        sub->SetBackgroundVideoClip(mFilmClip);

        const IDVDLayoutTreeRef tree = DVDFactory::CreateDVDLayoutTree();
        tree->SetTemplateInfo(look);
        tree->SetChapterPoints(points);
        tree->AddMenu(main);
        tree->AddMenu(sub);
        // The tree is complete before it is added, so a single edit brings in menus, chapter
        // points and template.
        Do(mEditor->CreateAddDVDLayoutTreeAction(tree));
    }

    void AddPreviews()
    {
        const IVideoTrackGroupRef pictures(mFilm->GetTrackGroup(kMediaType_Video));
        // The preview covers seconds 1 to 3, which lie inside the first clip, so its span ends at
        // no cut.
        pictures->SetPreviewFile(TickTime(1.0), TickTime(3.0), mHost.Import("preview.mov"));
        // The proxy is set on the content that the master clip holds, and not on one of the clips
        // in the film.
        mBeach->GetClip(kMediaType_Video, 0)->GetContent()->SetProxyMedia(mHost.Import("proxy.mov"));
        const IAudioRenderableRef sound(mFilm->GetTrackGroup(kMediaType_Audio));
        SequenceSourceMap sources;
        // The sources must be collected before the build, which takes them as input. The built
        // files stay with the host's renderer until ReleaseRenderedFiles.
        sound->CollectSequenceSources(sources);
        sound->BuildSourceFiles(kSourceFiles_All, sources, {});
    }

    /// The film is linked to its sound alone, and its pictures wait.
    void AddLinks()
    {
        const IMasterClipRef film = Import("storm.mov");
        IMasterClip::ClipChannelGroups groups;
        film->GetAudioClipChannelGroups(groups);
        // The groups are written back as they were read, and what is new is the ID of the channel
        // map.
        Do(film->CreateSetAudioClipChannelGroupsAction(groups, kDefaultChannelMapID_UseFile, {}));
        // Placed while the master clip still has picture and sound. voice.wav, which replaces its
        // media below, has sound alone, so the order matters.
        Place(mFilm, film, 16);
        film->UpdateClipsFromMedia({mHost.Import("voice.wav")}, qelmediatypes::kTimeDisplay_25Timecode, kFrameRate,
                                   FrameRate(kTestSampleRate), /*inAlignByTimecode=*/false);
    }

    // Runs the edit at once on the project and throws if it fails, so a step never goes on from a
    // half-made state.
    void Do(const IActionRef& inAction) const
    {
        HostUse::Require(ResultSucceeded(IExecutorRef(mProject)->Execute(inAction)), "An edit has failed.");
    }

    IMasterClipRef File(const IMasterClipRef& inMasterClip) const
    {
        Add(mProject, mProject->GetRootProjectItem(), {ProjectItemFactory::CreateClipProjectItem(inMasterClip)});
        return inMasterClip;
    }
    // Gives the sequence its first video track and a stereo track, both at index 0, where Place
    // puts things by default. File a sequence only once, or it gets further tracks.
    IMasterClipRef File(const ISequenceRef& inSequence) const
    {
        const IMasterClipRef masterClip = File(MasterClipFactory::CreateMasterClip(inSequence, mSourceFactory));
        AppendTrack(inSequence, TrackFactory::CreateVideoClipTrack(kFrameRate));
        AppendAudioTrack(inSequence, kStereo);
        return masterClip;
    }

    /// Four seconds of it are marked.
    IMasterClipRef Import(const std::string& inName) const
    {
        const IMasterClipRef masterClip =
            File(MasterClipFactory::CreateMasterClip({mHost.Import(inName)}, qelmediatypes::kTimeDisplay_25Timecode));
        // Out minus in is 5 - 1 = 4 seconds, and the times in the steps, such as 4, 8, 12 and 16,
        // rest on this length.
        Do(masterClip->CreateSetInPointAction(kMediaType_Any, TickTime(1.0)));
        Do(masterClip->CreateSetOutPointAction(kMediaType_Any, TickTime(5.0)));
        return masterClip;
    }

    // The sequence is neither in the project nor ready for clips until File has been called with
    // it.
    ISequenceRef MakeSequence(const UTF16String& inName) const
    {
        return SequenceFactory::CreateSequence(
            inName, kFrameRate, {0, 0, 1920, 1080}, qelmediatypes::kPixelAspectRatio_Square,
            qelmediatypes::kFieldType_Progressive, kTestSampleRate, kStereo, mSourceFactory, {}, /*inIsOwnRoot=*/false);
    }

    /// Answers its index.
    UInt32 AppendTrack(const ISequenceRef& inSequence, const IClipTrackRef& inTrack) const
    {
        Do(ISequenceEditorRef(inSequence)->CreateAppendClipTrackAction(ITrackRef(inTrack)));
        // Asked only after the action, because the track gets its index when it joins the
        // sequence.
        return static_cast<UInt32>(ITrackRef(inTrack)->GetIndex());
    }
    UInt32 AppendAudioTrack(const ISequenceRef& inSequence, ZB::AudioChannelType inType) const
    {
        return AppendTrack(inSequence, TrackFactory::CreateAudioClipTrack(inType, kTestSampleRate, mSourceFactory));
    }

    // The one index serves for picture and sound alike, so a source with both needs that track in
    // both groups. Sources with one medium, such as title.mov, use only the group of their own.
    void Place(const ISequenceRef& inSequence, const IMasterClipRef& inSource, double inTime, UInt32 inTrack = 0) const
    {
        const ITrackItemSelectionRef items = TrackItemSelectionFactory::CreateSelection(
            inSource, kFrameRate, mSourceFactory, /*inDetachFromMasterClip=*/false,
            TrackItemSelectionMode::kTrackItemSelectionMode_Clip);
        const auto track = static_cast<SInt32>(inTrack);
        Do(ISequenceEditorRef(inSequence)->CreateAddItemsAction(items, TickTime(inTime), track, track));
    }

    IClipTrackRef GetTrack(const Guid& inMediaType, UInt32 inIndex) const
    {
        return mFilm->GetTrackGroup(inMediaType)->GetClipTrack(inIndex);
    }
    // With the default track this finds only what lies on the first one. Give the index for the
    // title, the voice and the music.
    ITrackItemRef GetItem(const Guid& inMediaType, double inTime, UInt32 inTrack = 0) const
    {
        return GetTrack(inMediaType, inTrack)->GetTrackItem(kTrackItemType_Clip, TickTime(inTime));
    }
    IClipRef GetClip(const Guid& inMediaType, double inTime) const
    {
        return IClipTrackItemRef(GetItem(inMediaType, inTime))->GetChildClip()->GetClip();
    }

    /// After the effects that every clip has.
    void Append(const ITrackItemRef& inItem, const IComponentRef& inEffect) const
    {
        const IComponentChainRef chain = IComponentOwnerRef(inItem)->GetComponentChain();
        // The intrinsic effects are put in only while the chain is empty, so a second effect on
        // the same clip does not bring them in again.
        if (chain->GetComponentCount() == 0) mHost.GetIntrinsics().AppendTo(chain);
        Do(IComponentChainEditorRef(chain)->CreateAppendComponentAction(inEffect));
    }

    // Makes a new filter each time, so the one on the clip can get its own data without touching
    // the one on the submix.
    static InterfaceRef<TestAudioFilter> MakeReverb()
    {
        return MakeObject<TestAudioFilter>(WholeHost::kAudioEffect, std::vector{0.5f}, WholeHost::kAudioEffectDelay);
    }

    // Sets two keyframes, inFrom at 0.5 and inTo at 3 seconds, both with the same mode. From -3 to
    // 7 in a linear way, the value halfway, at 1.75 seconds, is 2. T must be the parameter's own
    // type.
    template <class T> void Animate(const IComponentParamRef& inParam, T inFrom, T inTo, UInt32 inMode) const
    {
        const IComponentParamEditorRef editor(inParam);
        // The parameter has to vary over time before it is given keyframes.
        Do(editor->CreateSetTimeVaryingAction(true));
        for (ParamKeyframe<T> keyframe :
             {ParamKeyframe<T>(TickTime(0.5), inFrom), ParamKeyframe<T>(TickTime(3.0), inTo)}) {
            keyframe.mTemporalMode = inMode;
            Do(editor->CreateAddKeyframeAction(keyframe));
        }
    }

    static IDVDMenuRef MakeMenu(DVDMenuType inType, const UTF16String& inTemplatePath)
    {
        const auto info = MakeObject<TestDVDHost::MenuInfo>();
        info->SetMenuType(inType);
        info->SetMenuInfoInstanceString(inTemplatePath);
        const IDVDMenuRef menu = DVDFactory::CreateDVDMenu();
        menu->SetMenuInfo(info);
        return menu;
    }
    // The factory's functions answer different reference types, so the template takes any of them
    // and converts it to the common item interface.
    template <class Item> static IDVDMenuItemRef MakeMenuItem(const Item& inItem, const IDVDMenuItemInfoRef& inInfo)
    {
        const IDVDMenuItemRef item(inItem);
        item->SetMenuItemInfo(inInfo);
        return item;
    }
    // The link is kept in the info object and not set on the button directly.
    static IDVDMenuItemRef MakeButton(const ButtonLink& inLink)
    {
        const auto info = MakeObject<TestDVDHost::ButtonInfo>();
        info->SetLink(inLink);
        return MakeMenuItem(DVDFactory::CreateDVDButton(), info);
    }

    // Held by reference, so the host must outlive the builder. The members below are initialised
    // in the order they stand in, and their initialisers call methods that use the earlier ones:
    // MakeSequence needs mSourceFactory, File needs mProject, and Import needs mHost and mProject.
    // Moving one up would make it read a member that is not there yet.
    const WholeHost& mHost;
    const ISourceFactoryRef mSourceFactory = mHost.GetSourceFactory();
    const IProjectRef mProject = MakeProject(mHost.GetPath("Film.vqproj"));
    const ISequenceRef mFilm = MakeSequence(u"Film");
    const ISequenceEditorRef mEditor{mFilm};
    // Besides the master clip, this gives the film the tracks that the constructor places the
    // first clips on.
    const IMasterClipRef mFilmClip = File(mFilm);
    const IMasterClipRef mBeach = Import("beach.mov");
};

}
