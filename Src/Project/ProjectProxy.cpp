/*
 * Stands in for a project towards its users: calls go on to the target, and the target's name,
 * dirty and settings messages are sent out again from the proxy's own station, with the proxy as
 * their project. The target has to be set before nearly anything else is called, which is why
 * Create does both steps. The proxy listens to two stations, that of the preferences for its whole
 * life and that of the target from SetTarget on. Its destructor ends the listening, empties the
 * undo stack and gives its own station back.
 */
#include <CV/Core/IAction.h>
#include <CV/Corvel/IPreferences.h>
#include <CV/Project/IProjectItem.h>
#include <CV/Project/Settings.h>
#include <CV/Sequence/ISequence.h>
#include <Project/Project.h>
#include <Project/ProjectProxy.h>
#include <new>
#include <qelcore/Threads.h>

namespace CV {

IProjectRef ProjectProxy::Create(const IProjectRef& inTarget)
{
    const auto proxy = MakeObject<ProjectProxy>();
    proxy->SetTarget(inTarget);
    return proxy;
}

// The station is the proxy's own, so its listeners stay registered when SetTarget exchanges the
// project behind it. The preferences are listened to from here on, before there is a target, while
// their handler needs one.
ProjectProxy::ProjectProxy() : mStationID(Ulvo::StationRegistry::RegisterUniqueStation())
{
    Ulvo::StationUtils::AddListener(kPreferencesStation, *this);
}

ProjectProxy::~ProjectProxy()
{
    // Comes first, so that no message reaches OnMessage while the rest is being taken down.
    StopListening();
    // There is no target if the proxy goes before SetTarget was called.
    if (mTarget) IExecutorRef(mTarget)->GetUndoStack()->Clear();
    // They hold the project, which would else be closed only by the next pump. Without a station there are none, and a
    // new one takes memory.
    if (const InterfaceRef<NotificationImpl> target(mTarget); target && target->HasStation())
        Ulvo::StationUtils::DropPostedMessages(target->GetStationID());
    // Pairs with the registration in the constructor and depends on no target, so it stands
    // outside the tests above.
    Ulvo::StationRegistry::DisposeStation(mStationID);
}

// On the main thread this is a plain decrement that returns what is left. On another thread the
// count stays as it is, the proxy is handed to mLeft, and 1 is returned, since 0 would tell the
// caller that no reference remains. The destructor, which works on stations and the undo stack, is
// thus not set off from such a thread.
SInt32 ProjectProxy::TakeLastCount(Ulvo::AtomicValue& ioCount) noexcept
{
    if (qelcore::threads::IsMainThread()) return --ioCount;
    mLeft.Leave(static_cast<IProject*>(this));
    return 1;
}

void ProjectProxy::SetTarget(const IProjectRef& inTarget)
{
    QELCORE_REQUIRE(inTarget != NULL);
    // The old station can only be reached through mTarget, so this must come before the
    // assignment. Otherwise messages of the former project would still arrive and be sent on as if
    // they came from the new one. On the first call there is no old target and nothing to remove.
    if (const INotificationRef oldTarget(mTarget); oldTarget)
        Ulvo::StationUtils::RemoveListener(oldTarget->GetStationID(), *this);
    mTarget = inTarget;
    // The base class is given its target separately. Both must name the same project, or property
    // calls and all others would go to different ones.
    PropertyActionsProxy::SetTarget(inTarget);
    if (const INotificationRef target(mTarget); target) Ulvo::StationUtils::AddListener(target->GetStationID(), *this);
}

// Messages of the target are not sent on as they are: a new one of the same kind is made with this
// proxy in it, so that listeners deal with the proxy and not with the project behind it. Kinds
// that are not listed here end here.
void ProjectProxy::OnMessage(const Message& inMessage)
{
    const auto passOn = [this](const Message& inOwnMessage) {
        // The pump has brought it here. Posted again, it would keep a project open that the host has released.
        Ulvo::StationUtils::BroadcastMessage(mStationID, inOwnMessage);
    };
    if (MessageCast<ProjectNameChangedMessage>(inMessage)) passOn(ProjectNameChangedMessage(this));
    else if (MessageCast<ProjectDirtyMessage>(inMessage)) passOn(ProjectDirtyMessage(this));
    else if (MessageCast<ProjectSettingsChangedMessage>(inMessage)) passOn(ProjectSettingsChangedMessage(this));
    else if (MessageCast<PreferencesScratchDisksChangedMessage>(inMessage)) {
        // This message comes from the preferences station and not from the target, so it is acted
        // on and not passed on. The call needs the concrete project class, hence the conversion to
        // ProjectRef.
        ProjectRef(GetTarget())->ReadScratchDiskPreferences(); // before another project sets its own
        GetTarget()->MarkProjectAsDirty();
    }
}

// Nearly all the forwarding methods come through here and use the result without a test of their
// own, so a target is their precondition.
IProjectRef ProjectProxy::GetTarget() const
{
    QELCORE_ASSERT(mTarget != NULL);
    return mTarget;
}

// The target must be serializable as well as a project. The second assertion catches one that is
// not, since a conversion to an interface that the object lacks gives null.
ISerializeableRef ProjectProxy::GetStoredTarget() const
{
    QELCORE_ASSERT(mTarget != NULL);
    QELCORE_ASSERT(ISerializeableRef(mTarget) != NULL);
    return ISerializeableRef(mTarget);
}

// Hands out the target's executor and none of its own, so work started through the proxy and work
// started on the project itself meet in the same place.
IExecutorRef ProjectProxy::GetExecutor()
{
    QELCORE_ASSERT(mTarget != NULL);
    const InterfaceRef<ExecutorImpl> target(mTarget);
    QELCORE_ASSERT(target != NULL);
    return target->GetExecutor();
}

Result ProjectProxy::Save(const UTF16String& inFilePath, bool inUpdate, const IProgressRef& inProgress)
{
    try {
        // Only a lack of memory is turned into a result. Other exceptions go through to the
        // caller.
        return GetTarget()->Save(inFilePath, inUpdate, inProgress);
    } catch (const std::bad_alloc&) {
        return Ulvo::kResult_OutOfMemory;
    }
}

void ProjectProxy::SetCurrentWorkspaceXML(const std::string& inXML)
{
    // Should execution go on after the assertion in GetTarget, the test makes this call do nothing
    // when there is no target.
    if (GetTarget()) mTarget->SetCurrentWorkspaceXML(inXML);
}

void ProjectProxy::SetCurrentWorkspaceName(const std::string& inName)
{
    if (GetTarget()) mTarget->SetCurrentWorkspaceName(inName);
}

// What the project answers

const StoredClass& ProjectProxy::GetStoredClass() const { return GetStoredTarget()->GetStoredClass(); }
// Class, version and contents all come from the target, so what is stored is the project, with no
// trace of the proxy. The three have to be forwarded together, or the stored class and version
// would not fit the contents.
void ProjectProxy::Serialize(StoredPart& ioPart) { GetStoredTarget()->Serialize(ioPart); }
UInt32 ProjectProxy::GetVersion() const { return GetStoredTarget()->GetVersion(); }
void ProjectProxy::AddSequence(const ISequenceRef& inSequence, bool inDeferIfUnnumbered)
{
    // Adding a sequence belongs to a separate interface, IProjectPrivate, which a target therefore
    // has to implement besides IProject.
    IProjectPrivateRef(GetTarget())->AddSequence(inSequence, inDeferIfUnnumbered);
}
UTF16String ProjectProxy::GetFullPath() const { return GetTarget()->GetFullPath(); }
UTF16String ProjectProxy::GetName() const { return GetTarget()->GetName(); }
Result ProjectProxy::Save(const IProgressRef& inProgress, std::string& outText)
{
    return GetTarget()->Save(inProgress, outText);
}
UInt32 ProjectProxy::GetPostProcessLoadObjectCount() { return GetTarget()->GetPostProcessLoadObjectCount(); }
void ProjectProxy::PostProcessLoad(const IProjectLoadSupportRef& inProjectLoadSupport, const IProgressRef& inProgress)
{
    GetTarget()->PostProcessLoad(inProjectLoadSupport, inProgress);
}
bool ProjectProxy::IsProjectDirty() const { return GetTarget()->IsProjectDirty(); }
void ProjectProxy::MarkProjectAsDirty() { GetTarget()->MarkProjectAsDirty(); }
IProjectSettingsRef ProjectProxy::GetProjectSettings() const { return GetTarget()->GetProjectSettings(); }
IProjectSettingsRef ProjectProxy::GetReadOnlyProjectSettings() const
{
    return GetTarget()->GetReadOnlyProjectSettings();
}
IActionRef ProjectProxy::CreateSetProjectSettingsAction(const IProjectSettingsRef& inProjectSettings)
{
    return GetTarget()->CreateSetProjectSettingsAction(inProjectSettings);
}
ICompileSettingsRef ProjectProxy::GetCompileSettings(UInt32 inType) const
{
    return GetTarget()->GetCompileSettings(inType);
}
void ProjectProxy::SetCompileSettings(UInt32 inType, const ICompileSettingsRef& inSettings)
{
    GetTarget()->SetCompileSettings(inType, inSettings);
}
IWorkspaceSettingsRef ProjectProxy::GetWorkspaceSettings() const { return GetTarget()->GetWorkspaceSettings(); }
// The root is the target's own item and is not wrapped. Items found through the proxy can
// therefore go back unchanged into the query and action calls below.
IProjectItemRef ProjectProxy::GetRootProjectItem() const { return GetTarget()->GetRootProjectItem(); }
bool ProjectProxy::QueryAddItems(const IProjectItemSelectionRef& inSelection, const IProjectItemContainerRef& inTarget,
                                 SInt32& outWhyNot)
{
    return GetTarget()->QueryAddItems(inSelection, inTarget, outWhyNot);
}
IActionRef ProjectProxy::CreateAddItemsAction(const IProjectItemSelectionRef& inSelection,
                                              const IProjectItemContainerRef& inTarget)
{
    return GetTarget()->CreateAddItemsAction(inSelection, inTarget);
}
bool ProjectProxy::QueryMoveItems(const IProjectItemSelectionRef& inSelection, const IProjectItemContainerRef& inTarget,
                                  SInt32& outWhyNot)
{
    return GetTarget()->QueryMoveItems(inSelection, inTarget, outWhyNot);
}
IActionRef ProjectProxy::CreateMoveItemsAction(const IProjectItemSelectionRef& inSelection,
                                               const IProjectItemContainerRef& inTarget)
{
    return GetTarget()->CreateMoveItemsAction(inSelection, inTarget);
}
bool ProjectProxy::QueryDeleteItems(const IProjectItemSelectionRef& inSelection, SInt32& outWhyNot)
{
    return GetTarget()->QueryDeleteItems(inSelection, outWhyNot);
}
IActionRef ProjectProxy::CreateDeleteItemsAction(const IProjectItemSelectionRef& inSelection, bool inDeleteChildClips)
{
    return GetTarget()->CreateDeleteItemsAction(inSelection, inDeleteChildClips);
}
ISequenceRef ProjectProxy::FindSequence(UInt32 inSequenceID) const { return GetTarget()->FindSequence(inSequenceID); }
INodeRef ProjectProxy::FindNode(SInt64 inNodeID) const { return GetTarget()->FindNode(inNodeID); }
void ProjectProxy::GetSequences(std::vector<ISequenceRef>& ioSequences) const
{
    GetTarget()->GetSequences(ioSequences);
}
Result ProjectProxy::DeletePreviewFiles(const Guid& inMediaType)
{
    return GetTarget()->DeletePreviewFiles(inMediaType);
}
Result ProjectProxy::DeleteWorkAreaPreviews(const TickTime& inStart, const TickTime& inEnd,
                                            const ISequenceRef& inSequence)
{
    return GetTarget()->DeleteWorkAreaPreviews(inStart, inEnd, inSequence);
}
void ProjectProxy::ClearPreviewCacheEntries() { GetTarget()->ClearPreviewCacheEntries(); }
UInt32 ProjectProxy::GetLoadedVersion() const { return GetTarget()->GetLoadedVersion(); }
// The copy is returned just as the target supplies it, with no proxy put around it here.
IProjectRef ProjectProxy::CopyProject(const IProgressRef& inProgress) { return GetTarget()->CopyProject(inProgress); }

}
