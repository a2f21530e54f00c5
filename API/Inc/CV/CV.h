#pragma once
// Everything that a host needs. A program that wants shorter builds includes the single headers instead.
//
// Begin with CV/Corvel/Corvel.h, which starts the library and opens projects; CV/Core/IExecutor.h, which runs edits;
// and CV/Sequence/ISequenceEditor.h, which makes them. CV/Core/Results.h lists what can go wrong.
//
// The comments of these headers use a few words in a fixed sense:
// - An object "answers" an interface if a reference of that type can be made from it: IExecutorRef(project). For an
//   interface that it lacks the reference is "empty", and a call through an empty reference throws.
// - What is "reported" goes to the handler of qelcore::debug::SetReportHandler, and the operation goes on. Without a
//   handler it is written to standard error, a failed check only the first time.
// - A call that ignores a "must" "breaks a contract": that is reported too, and then qelcore::config::Error is thrown.
// - A Create…Action operation changes nothing; its edit happens when IExecutor::Execute gets the action. An operation
//   that acts "at once" leaves nothing in the history: call IProject::MarkProjectAsDirty if the change must be saved.
// - The "host" is the program that uses the library.
// The namespace CV::Deprecated is only where some names live. They are in full use, and CV has them too.
#include <CV/Audio/AudioChannels.h>
#include <CV/Audio/AudioChannelsPreset.h>
#include <CV/Audio/AudioHashAccumulator.h>
#include <CV/Audio/IAudioChannelMatrix.h>
#include <CV/Audio/IAudioFileWriter.h>
#include <CV/Audio/IAudioInputBuffer.h>
#include <CV/Audio/IAudioMeter.h>
#include <CV/Audio/IAudioPanProcessor.h>
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Audio/IAudioSendComponent.h>
#include <CV/Audio/IAudioTrack.h>
#include <CV/Audio/IAudioTrackGroup.h>
#include <CV/Audio/ISourceFactory.h>
#include <CV/Captioning/ICaptioning.h>
#include <CV/Clip/IAudioClip.h>
#include <CV/Clip/IChildClip.h>
#include <CV/Clip/IClip.h>
#include <CV/Clip/IClipLoggingInfo.h>
#include <CV/Clip/IMasterClip.h>
#include <CV/Clip/ITimeRemapping.h>
#include <CV/Clip/IVideoClip.h>
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Component/ComponentFactory.h>
#include <CV/Component/IAudioComponent.h>
#include <CV/Component/IComponent.h>
#include <CV/Component/IComponentChain.h>
#include <CV/Component/IComponentParam.h>
#include <CV/Component/IFilterPreset.h>
#include <CV/Component/IKeyframeSelection.h>
#include <CV/Component/IVideoFilter.h>
#include <CV/Component/IVideoFilterArbData.h>
#include <CV/Component/KeyframeUtils.h>
#include <CV/Content/IContent.h>
#include <CV/Core/ChangeMessage.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/Conversion.h>
#include <CV/Core/DataReader.h>
#include <CV/Core/DataWriter.h>
#include <CV/Core/FourCC.h>
#include <CV/Core/IAction.h>
#include <CV/Core/IExecutor.h>
#include <CV/Core/INode.h>
#include <CV/Core/IProgress.h>
#include <CV/Core/IProperties.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/ITree.h>
#include <CV/Core/IUniqueSerializeable.h>
#include <CV/Core/Interfaces.h>
#include <CV/Core/Results.h>
#include <CV/Core/SerializationErrors.h>
#include <CV/Core/SerializeableValue.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/StoredTypes.h>
#include <CV/Core/Types.h>
#include <CV/Core/XMLFiles.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Corvel/IPreferences.h>
#include <CV/Corvel/PreferenceKeys.h>
#include <CV/DVD/DVDMenuActions.h>
#include <CV/DVD/IDVDLayoutTree.h>
#include <CV/DVD/IDVDMenu.h>
#include <CV/DVD/IDVDMenuInfo.h>
#include <CV/FileCache/IFileCache.h>
#include <CV/Marker/IDVDMarkers.h>
#include <CV/Marker/IMarkers.h>
#include <CV/Media/IMedia.h>
#include <CV/Media/IMediaInfo.h>
#include <CV/Media/IPrefetch.h>
#include <CV/Media/IPreviewCache.h>
#include <CV/Media/MediaFactory.h>
#include <CV/Media/MediaRelinking.h>
#include <CV/Media/StreamFact.h>
#include <CV/Multicam/IMulticamEditor.h>
#include <CV/Project/IPluginDependencyRegistry.h>
#include <CV/Project/IProject.h>
#include <CV/Project/IProjectItem.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <CV/Project/Presets.h>
#include <CV/Project/ProjectLog.h>
#include <CV/Project/Setting.h>
#include <CV/Project/Settings.h>
#include <CV/Sequence/EditOptions.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ISequenceEditor.h>
#include <CV/Sequence/ITrack.h>
#include <CV/Sequence/ITrackGroup.h>
#include <CV/Sequence/ITrackItem.h>
#include <CV/Sequence/ITrackItemGroup.h>
#include <CV/Sequence/ITrackItemSelection.h>
#include <CV/Sequence/ITransition.h>
#include <CV/Sequence/IVideoTrackGroup.h>
#include <CV/Sequence/IVideoTransitionTrackItem.h>
#include <CV/Sequence/MultiTimeTransform.h>
#include <CV/Sequence/SequenceFactory.h>
#include <CV/Sequence/TrackFactory.h>
#include <CV/Sequence/TrackItemFactory.h>
#include <CV/Sequence/TrackItemSelectionFactory.h>
#include <CV/Video/IVideoPreviewCache.h>
#include <CV/Video/IVideoSegments.h>
#include <CV/Video/VideoSegment.h>
#include <Plinth/ApplicationInfo.h>
#include <Sonarium/AudioParam.h>
#include <Sonarium/AudioWaveform.h>
#include <Sonarium/Sonarium.h>
#include <Sonarium/SonariumFactory.h>
#include <UlvoFoundation/ClassFactory.h>
#include <UlvoMessaging/Station.h>
#include <Zephyrbase/Control.h>
#include <Zephyrbase/Cutlist.h>
#include <qelcore/Threads.h>
