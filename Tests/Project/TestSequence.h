/*
 * Stands in for a sequence where code treats it as an item of a project and doesn't look inside.
 * Two values are real, the ID and the flag for use, and both can be set at once or through an
 * action that an executor runs. The remaining members exist because the interfaces demand them:
 * one answers that there is no track group, and the others throw, so a test can't pass on an
 * invented answer.
 */
#pragma once
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ITrackGroup.h>
#include <Core/Action.h>
#include <Sequence/ISequencePrivate.h>

// A sequence as projects know it: a number and whether it is in use. It has no tracks; what is asked of them throws.
class TestSequence : public CV::ISequence, public CV::ISequencePrivate {
    ULVO_OBJECT(TestSequence, CV::ISequence, CV::ISequencePrivate, TestSequence)
public:
    // The class lists itself among its interfaces above, and an interface is found by its ID. This
    // one must therefore differ from the ID of every other interface.
    static constexpr CV::Guid kInterfaceID{"0E9A5A9C-6C0D-4A8D-8E0B-1D3A2B7C4F10"};
    CV::UInt32 GetSequenceID() const override { return mSequenceID; }
    void SetSequenceID(CV::UInt32 inSequenceID) override { mSequenceID = inSequenceID; }
    // Nothing changes until the action is executed. It is given the getter beside the setter, so
    // it has a way to read the value that it is about to replace.
    CV::IActionRef CreateSetSequenceIDAction(CV::UInt32 inSequenceID) override
    {
        return CV::CreateAction(
            CV::SetValueAction<&TestSequence::GetSequenceID, &TestSequence::SetSequenceID>(this, inSequenceID));
    }
    bool IsInUse() const override { return mIsInUse; }
    // Writes at once and leaves nothing to undo; CreateSetInUseAction is the way for an edit that
    // should be undone.
    void SetInUse(bool inInUse) override { mIsInUse = inInUse; }
    CV::IActionRef CreateSetInUseAction(bool inInUse) override
    {
        return CV::CreateAction(CV::SetValueAction<&TestSequence::IsInUse, &TestSequence::SetInUse>(this, inInUse));
    }

    // Doesn't throw, unlike its neighbours: code that merely looks whether there are tracks gets
    // an empty reference for whatever type it asks, and can go on.
    CV::ITrackGroupRef GetTrackGroup(const CV::Guid&) const override { return {}; }
    // From here on a call throws an int. A handler for std::exception doesn't catch that, so code
    // that begins to need one of these values is noticed. Give the member a real answer then,
    // rather than a default that could hide a mistake.
    CV::UTF16String GetName() const override { throw 0; }
    CV::Guid GetGUID() const override { throw 0; }
    CV::FrameRate GetVideoFrameRate() const override { throw 0; }
    CV::ParamRect GetVideoFrameRect() const override { throw 0; }
    CV::PixelAspectRatio GetVideoPixelAspectRatio() const override { throw 0; }
    CV::FieldType GetFieldType() const override { throw 0; }
    CV::FrameRate GetAudioFrameRate() const override { throw 0; }
    ZB::AudioChannelType GetAudioChannelType() const override { throw 0; }
    CV::IDVDLayoutTreeRef GetDVDLayoutTree() const override { throw 0; }
    CV::IActionRef CreateSetNameAction(const CV::UTF16String&) override { throw 0; }
    CV::IActionRef CreateSetVideoFrameRateAction(const CV::FrameRate&) override { throw 0; }
    CV::IActionRef CreateSetVideoFrameRectAction(const CV::ParamRect&) override { throw 0; }
    CV::IActionRef CreateSetVideoPixelAspectRatioAction(const CV::PixelAspectRatio&) override { throw 0; }
    CV::IActionRef CreateSetFieldTypeAction(CV::FieldType) override { throw 0; }
    CV::IActionRef CreateSetAudioFrameRateAction(const CV::FrameRate&) override { throw 0; }
    CV::TickTime GetEnd() const override { throw 0; }
    bool ContainsSequence(const CV::ISequenceRef&, std::set<CV::ISequenceRef>&) const override { throw 0; }
    CV::ITrackItemGroupRef GetGroup(const CV::ITrackItemRef&) const override { throw 0; }
    CV::ITrackItemGroupRef GetLink(const CV::ITrackItemRef&, bool) const override { throw 0; }
    CV::ITrackItemSelectionRef GetCurrentSelection() const override { throw 0; }
    void RemoveLockedItemsFromSelection(const CV::ITrackItemSelectionRef&) const override { throw 0; }
    void FixSelectionTransitions(const CV::ITrackItemSelectionRef&) const override { throw 0; }
    void FixSelectionGroups(const CV::ITrackItemSelectionRef&) const override { throw 0; }
    CV::ISequenceRef Clone() const override { throw 0; }
    CV::ISequenceRef CloneWithSameIDs() const override { throw 0; }
    void SetPreviewFormatIdentifier(const CV::Guid&) override { throw 0; }
    CV::IActionRef CreateLinkItemsAction(const CV::ITrackItemGroupRef&) override { throw 0; }
    CV::IActionRef CreateGroupItemsAction(const CV::ITrackItemGroupRef&) override { throw 0; }
    CV::IActionRef CreateDeleteChildClipsAction(const CV::IMasterClipRef&, const CV::Guid&, bool) override { throw 0; }
    CV::IActionRef CreateRemoveItemsAction(const CV::ITrackItemSelectionRef&, bool, const CV::Guid&, bool) override
    {
        throw 0;
    }
    std::string GetLoadedTrackGroupObjectID(const CV::Guid&) const override { throw 0; }

private:
    // Zero until a test or an action sets another.
    CV::UInt32 mSequenceID = 0;
    bool mIsInUse = false;
};
