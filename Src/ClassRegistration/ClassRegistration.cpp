/*
 * Puts the classes of two lists into the class factory, so that an object can be created from a
 * class ID. Each list is a macro that applies another macro to its rows; it is expanded twice,
 * once to declare the creators and once to fill kClasses. RegisterClasses walks that table and
 * must run before anything asks the factory for one of these classes, as CreateCaptioning does. A
 * new class needs a row here and a creator in its own source, and its ID must then stay the same,
 * since documents hold it.
 */
#include <CV/Core/ClassIDs.h>
#include <Core/CompoundAction.h>
#include <Core/CreatableClass.h>
#include <UlvoFoundation/ClassFactory.h>

// Every class that a document or a host may name, with the ID that documents hold. A class joins by CV_CREATABLE_CLASS
// in its own source.
// clang-format off
#define CV_CLASSES(Row) \
    Row(S51To16ChannelPanProcessor, k51To16ChannelPanProcessorClassID) \
    Row(S51ToMonoPanProcessor, k51ToMonoPanProcessorClassID) \
    Row(S51ToStereoPanProcessor, k51ToStereoPanProcessorClassID) \
    Row(AdaptiveDownmixPanProcessor, kAdaptiveDownmixPanProcessorClassID) \
    Row(AdaptiveToAdaptivePanProcessor, kAdaptiveToAdaptivePanProcessorClassID) \
    Row(DefaultMultiChannelPanProcessor, kDefaultMultiChannelPanProcessorClassID) \
    Row(AudioChannelMatrix, kAudioChannelMatrixClassID) \
    Row(AudioChannelsPreset, kAudioChannelsPresetClassID) \
    Row(AudioClip, kAudioClipClassID) \
    Row(AudioClipTrack, kAudioClipTrackClassID) \
    Row(AudioClipTrackItem, kAudioClipTrackItemClassID) \
    Row(AudioCompileSettings, kAudioCompileSettingsClassID) \
    Row(AudioComponentChain, kAudioComponentChainClassID) \
    Row(AudioFader, kAudioFaderClassID) \
    Row(AudioFilterComponent, kAudioFilterClassID) \
    Row(AudioMediaContent, kAudioMediaContentClassID) \
    Row(AudioMeter, kAudioMeterClassID) \
    Row(AudioMixTrack, kAudioMixTrackClassID) \
    Row(AudioSourceItem, kAudioSourceItemClassID) \
    Row(AudioSend, kAudioSendClassID) \
    Row(AudioSequenceContent, kAudioSequenceContentClassID) \
    Row(AudioSettings, kAudioSettingsClassID) \
    Row(AudioStream, kAudioStreamClassID) \
    Row(AudioTrackGroup, kAudioTrackGroupClassID) \
    Row(AudioTrackInlet, kAudioTrackInletClassID) \
    Row(AudioTransitionTrackItem, kAudioTransitionTrackItemClassID) \
    Row(BinProjectItem, kBinProjectItemClassID) \
    Row(Captioning, kCaptioningClassID) \
    Row(CaptureSettings, kCaptureSettingsClassID) \
    Row(ClipChannelSerializer, kClipChannelSerializerClassID) \
    Row(ClipChannelVectorSerializer, kClipChannelVectorSerializerClassID) \
    Row(ClipChannelGroupVectorSerializer, kClipChannelGroupVectorSerializerClassID) \
    Row(ChildClipIDSerializer, kChildClipIDSerializerClassID) \
    Row(ClipLoggingInfo, kClipLoggingInfoClassID) \
    Row(ClipProjectItem, kClipProjectItemClassID) \
    Row(CompileSettings, kCompileSettingsClassID) \
    Row(CompoundAction, kCompoundActionClassID) \
    Row(DefaultPanProcessor, kDefaultPanProcessorClassID) \
    Row(DefaultSequenceSettings, kDefaultSequenceSettingsClassID) \
    Row(DVDMarker, kDVDMarkerClassID) \
    Row(DVDMarkers, kDVDMarkersClassID) \
    Row(EmptyTrackItem, kEmptyTrackItemClassID) \
    Row(ExportPreset, kExportPresetClassID) \
    Row(FileProjectItem, kFileProjectItemClassID) \
    Row(GlintCueMarkerData, kGlintCueMarkerDataClassID) \
    Row(Link, kLinkClassID) \
    Row(Marker, kMarkerClassID) \
    Row(Markers, kMarkersClassID) \
    Row(MasterClip, kMasterClipClassID) \
    Row(Media, kMediaClassID) \
    Row(MonoTo16ChannelPanProcessor, kMonoTo16ChannelPanProcessorClassID) \
    Row(MonoTo51PanProcessor, kMonoTo51PanProcessorClassID) \
    Row(MonoToStereoPanProcessor, kMonoToStereoPanProcessorClassID) \
    Row(PersistentGroup, kPersistentGroupClassID) \
    Row(Preferences, kPreferencesClassID) \
    Row(PreviewCache, kPreviewCacheClassID) \
    Row(PreviewMediaSerializer, kPreviewMediaSerializerClassID) \
    Row(Project, kProjectClassID) \
    Row(ProjectItemSelection, kProjectItemSelectionClassID) \
    Row(ProjectPreset, kProjectPresetClassID) \
    Row(ProjectSettings, kProjectSettingsClassID) \
    Row(PropertyActions, kPropertyActionsClassID) \
    Row(PropertyMap, kPropertyMapClassID) \
    Row(RootProjectItem, kRootProjectItemClassID) \
    Row(SecondaryContent, kSecondaryContentClassID) \
    Row(Sequence, kSequenceClassID) \
    Row(SequencePreset, kSequencePresetClassID) \
    Row(SharedClipVector, kSharedClipVectorClassID) \
    Row(StereoTo16ChannelPanProcessor, kStereoTo16ChannelPanProcessorClassID) \
    Row(StereoTo51PanProcessor, kStereoTo51PanProcessorClassID) \
    Row(StereoToMonoPanProcessor, kStereoToMonoPanProcessorClassID) \
    Row(StereoToStereoPanProcessor, kStereoToStereoPanProcessorClassID) \
    Row(TimeRemapping, kTimeRemappingClassID) \
    Row(ChildClip, kChildClipClassID) \
    Row(VideoTransitionTrackItem, kVideoTransitionTrackItemClassID) \
    Row(UndoStack, kUndoStackClassID) \
    Row(VideoClip, kVideoClipClassID) \
    Row(VideoClipTrack, kVideoClipTrackClassID) \
    Row(VideoClipTrackItem, kVideoClipTrackItemClassID) \
    Row(VideoCompileSettings, kVideoCompileSettingsClassID) \
    Row(VideoComponentChain, kVideoComponentChainClassID) \
    Row(VideoFilterComponent, kVideoFilterComponentClassID) \
    Row(VideoMediaContent, kVideoMediaContentClassID) \
    Row(VideoPreviewCache, kVideoPreviewCacheClassID) \
    Row(VideoPreviewCompileSettings, kVideoPreviewCompileSettingsClassID) \
    Row(VideoSequenceContent, kVideoSequenceContentClassID) \
    Row(VideoStream, kVideoStreamClassID) \
    Row(VideoSettings, kVideoSettingsClassID) \
    Row(VideoTrackGroup, kVideoTrackGroupClassID) \
    Row(XMLFileReader, kXMLFileReaderClassID) \
    Row(XMLFileWriter, kXMLFileWriterClassID) \
    Row(XMLStringReader, kXMLStringReaderClassID) \
    Row(XMLStringWriter, kXMLStringWriterClassID) \
    Row(Tree, kTreeClassID) \
    Row(TreeItem, kTreeItemClassID) \
    Row(BinTreeItem, kBinTreeItemClassID) \
    Row(TreeItemSelection, kTreeItemSelectionClassID) \
    Row(FilterPreset, kFilterPresetClassID) \
    Row(ScratchDiskSettings, kScratchDiskSettingsClassID) \
    Row(WorkspaceSettings, kWorkspaceSettingsClassID) \
    Row(DVDMenu, kDVDMenuClassID) \
    Row(DVDChapterPoint, kDVDChapterPointClassID) \
    Row(DVDChapterPoints, kDVDChapterPointsClassID) \
    Row(DVDLayoutTree, kDVDLayoutTreeClassID) \
    Row(DVDMenuItem, kDVDMenuItemClassID) \
    Row(DVDTextItem, kDVDTextItemClassID) \
    Row(DVDImageItem, kDVDImageItemClassID) \
    Row(DVDButton, kDVDButtonClassID) \
    Row(ArbVideoComponentParam, kArbVideoComponentParamClassID) \
    Row(PointComponentParam, kPointComponentParamClassID) \
    Row(TimeComponentParam, kTimeComponentParamClassID) \
    Row(Dependency, kDependencyClassID)

// Classes made for each type of value; documents know them by one name.
#define CV_PARAM_CLASSES(Row) \
    Row("AudioComponentParam<Type>", AudioComponentParam<float>, kAudioComponentParamClassID_Float) \
    Row("AudioComponentParam<Type>", AudioComponentParam<bool>, kAudioComponentParamClassID_Bool) \
    Row("VideoComponentParam", VideoComponentParam<SInt32>, kVideoComponentParamClassID_SInt32) \
    Row("VideoComponentParam", VideoComponentParam<UInt32>, kVideoComponentParamClassID_UInt32) \
    Row("VideoComponentParam", VideoComponentParam<SInt64>, kVideoComponentParamClassID_SInt64) \
    Row("VideoComponentParam", VideoComponentParam<UInt64>, kVideoComponentParamClassID_UInt64) \
    Row("VideoComponentParam", VideoComponentParam<float>, kVideoComponentParamClassID_Float) \
    Row("VideoComponentParam", VideoComponentParam<double>, kVideoComponentParamClassID_Double) \
    Row("VideoComponentParam", VideoComponentParam<bool>, kVideoComponentParamClassID_Bool) \
    Row("VideoComponentParam", VideoComponentParam<UTF16String>, kVideoComponentParamClassID_String)
// clang-format on

namespace CV {

// Declares the creator's specialization and leaves its body to the source of the class. The
// declaration has to come before kClasses uses CreateForFactory, or the compiler would turn to the
// general template. A row whose class has no such body compiles here but fails when the program is
// linked. Name and ID go unused; they are taken because the rows of the second list pass three
// arguments.
#define CV_DECLARE_PARAM(Name, Class, ID) template <> UlvoUnknownRef CreateForFactory<Class>();
// The class is only a template argument here and may stay incomplete, so its header is not needed.
// The declaration stands in namespace CV, so a row has to name a class of that namespace.
#define CV_DECLARE(Class, ID)                                                                                          \
    class Class;                                                                                                       \
    CV_DECLARE_PARAM("", Class, ID)
// Instances such as AudioComponentParam of float cannot be declared by the class line in
// CV_DECLARE, so their templates are declared by hand. A row with another template needs a line
// like these two.
template <class T> class AudioComponentParam;
template <class T> class VideoComponentParam;
CV_CLASSES(CV_DECLARE)
CV_PARAM_CLASSES(CV_DECLARE_PARAM)

struct ClassRow {
    // Refers to the constant named in the row and keeps no copy, so that constant must live as
    // long as the table. Its value is read when RegisterClasses runs.
    const Guid& mClassID;
    // Points to a string literal, so nobody has to free it. Names need not be unique: the eight
    // VideoComponentParam rows share one, and their IDs tell them apart.
    const char* mClassName;
    Ulvo::ClassFactory::Creator mCreator;
};

// The braces fill ClassRow by position, so this order must follow the order of its fields. The
// comma at the end separates the rows, since the lists have none. A type with a comma in it, such
// as a template with two arguments, would be split into two macro arguments.
#define CV_PARAM_ROW(Name, Class, ID) {ID, Name, CreateForFactory<Class>},
// The name is the spelling of the class in its row: AudioClip with kAudioClipClassID becomes that
// ID, the text "AudioClip" and the creator for AudioClip. Renaming a class in the list therefore
// changes the name it is registered under.
#define CV_ROW(Class, ID) CV_PARAM_ROW(#Class, Class, ID)
// Plain classes come first, then those made for a type of value. They are registered in this
// order.
static const ClassRow kClasses[] = {CV_CLASSES(CV_ROW) CV_PARAM_CLASSES(CV_PARAM_ROW)};

// Hands each row to the factory and returns the IDs in table order. A class is found by its ID, so
// an ID must stand in one row only, across both lists.
std::vector<Guid> RegisterClasses()
{
    std::vector<Guid> classIDs;
    for (const ClassRow& row : kClasses) {
        Ulvo::ClassFactory::RegisterUlvoClass(row.mClassID, row.mClassName, row.mCreator);
        classIDs.push_back(row.mClassID);
    }
    return classIDs;
}

}
