/*
 * Puts an object with a reference count of its own between the hosts and a project, so that the
 * end of the hosts' interest can be noticed apart from the project's own count. Calls go inward
 * through GetTarget or, for storing, GetStoredTarget; messages come outward through OnMessage.
 * TakeLastCount comes in when the count of the proxy runs out.
 */
#pragma once
#include <Core/LeftObject.h>
#include <Project/Project.h>

namespace CV {
/// What ICorvel hands out for a project. It passes all calls on, tells its own listeners what the project tells, and
/// lets the history go when the last host lets go of it.
class ProjectProxy : public IProject,
                     public IProjectPrivate,
                     public ISerializeable,
                     public INotification,
                     public PropertyActionsProxy,
                     public ExecutorImpl,
                     public Ulvo::IWeakReferenceCapable,
                     public Ulvo::Listener {
    ULVO_WEAK_OBJECT(ProjectProxy, IProject, IProjectPrivate, ISerializeable, INotification, PropertyActionsProxy,
                     ExecutorImpl, Ulvo::IWeakReferenceCapable)
public:
    static IProjectRef Create(const IProjectRef& inTarget);
    // Takes no target, so SetTarget has to come before any call that is passed on. Create takes
    // the target at once.
    ProjectProxy();
    ~ProjectProxy() override;
    /// For its reference count: the history goes on the main thread, whoever was the last to hold the project.
    SInt32 TakeLastCount(Ulvo::AtomicValue& ioCount) noexcept;
    // Calls under way keep the project they began with, since GetTarget gave them a reference of
    // their own; later ones go to the new target.
    void SetTarget(const IProjectRef& inTarget);
    void AddSequence(const ISequenceRef& inSequence, bool inDeferIfUnnumbered) override;
    // The result is a reference, so what it names has to outlive the short hold on the target that
    // a call takes.
    const StoredClass& GetStoredClass() const override;
    void Serialize(StoredPart& ioPart) override;
    // Answered from the proxy's own member, so it needs no target.
    ImmutableString GetStationID() override { return mStationID; }
    IExecutorRef GetExecutor() override;
    void OnMessage(const Message& inMessage) override;
    UTF16String GetFullPath() const override;
    UTF16String GetName() const override;
    // Reporting to inProgress lets the host act in the middle of the call. mTarget alone may be
    // let go meanwhile, so a local reference has to last until the return, here and in the other
    // calls that take a progress.
    Result Save(const IProgressRef& inProgress, std::string& outText) override;
    Result Save(const UTF16String& inFilePath, bool inUpdate, const IProgressRef& inProgress) override;
    UInt32 GetPostProcessLoadObjectCount() override;
    void PostProcessLoad(const IProjectLoadSupportRef& inProjectLoadSupport, const IProgressRef& inProgress) override;
    bool IsProjectDirty() const override;
    void MarkProjectAsDirty() override;
    IProjectSettingsRef GetProjectSettings() const override;
    IProjectSettingsRef GetReadOnlyProjectSettings() const override;
    IActionRef CreateSetProjectSettingsAction(const IProjectSettingsRef& inProjectSettings) override;
    ICompileSettingsRef GetCompileSettings(UInt32 inType) const override;
    void SetCompileSettings(UInt32 inType, const ICompileSettingsRef& inSettings) override;
    IWorkspaceSettingsRef GetWorkspaceSettings() const override;
    void SetCurrentWorkspaceXML(const std::string& inXML) override;
    void SetCurrentWorkspaceName(const std::string& inName) override;
    IProjectItemRef GetRootProjectItem() const override;
    // The place to learn why an edit is refused: outWhyNot carries a reason code, while
    // CreateAddItemsAction returns an action and has no room for one. Moving and deleting are
    // paired in the same way.
    bool QueryAddItems(const IProjectItemSelectionRef& inSelection, const IProjectItemContainerRef& inTarget,
                       SInt32& outWhyNot) override;
    IActionRef CreateAddItemsAction(const IProjectItemSelectionRef& inSelection,
                                    const IProjectItemContainerRef& inTarget) override;
    bool QueryMoveItems(const IProjectItemSelectionRef& inSelection, const IProjectItemContainerRef& inTarget,
                        SInt32& outWhyNot) override;
    IActionRef CreateMoveItemsAction(const IProjectItemSelectionRef& inSelection,
                                     const IProjectItemContainerRef& inTarget) override;
    bool QueryDeleteItems(const IProjectItemSelectionRef& inSelection, SInt32& outWhyNot) override;
    IActionRef CreateDeleteItemsAction(const IProjectItemSelectionRef& inSelection, bool inDeleteChildClips) override;
    ISequenceRef FindSequence(UInt32 inSequenceID) const override;
    INodeRef FindNode(SInt64 inNodeID) const override;
    void GetSequences(std::vector<ISequenceRef>& ioSequences) const override;
    Result DeletePreviewFiles(const Guid& inMediaType) override;
    Result DeleteWorkAreaPreviews(const TickTime& inStart, const TickTime& inEnd,
                                  const ISequenceRef& inSequence) override;
    void ClearPreviewCacheEntries() override;
    UInt32 GetVersion() const override;
    UInt32 GetLoadedVersion() const override;
    IProjectRef CopyProject(const IProgressRef& inProgress) override;

private:
    /// Held for the length of a call, in whose progress the host may close the project.
    IProjectRef GetTarget() const;
    // mTarget is held as an IProject, but GetStoredClass and Serialize belong to ISerializeable,
    // hence this second way to the same object.
    ISerializeableRef GetStoredTarget() const;
    IProjectRef mTarget;
    ImmutableString mStationID;
    LeftObject mLeft;
};
}
