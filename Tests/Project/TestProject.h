/*
 * Gives tests a small vocabulary for projects: make one, make items, edit it, and see what came of
 * that. The edits wrap the items in a selection, have the project create an action and execute it
 * through the project's own executor, so they take the same way as a user's edit and can be
 * undone. GetTree turns the result into text for comparison, and Hears collects the messages that
 * an edit sends; it has to be constructed before the edit it should hear.
 */
#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/IAction.h>
#include <CV/Core/IExecutor.h>
#include <CV/Core/INode.h>
#include <CV/Core/IProgress.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Project/IProject.h>
#include <CV/Project/IProjectItem.h>
#include <CV/Project/Settings.h>
#include <Corvel/TestLibrary.h>
#include <Project/Settings.h>
#include <UlvoFoundation/ClassFactory.h>
#include <UlvoMessaging/Station.h>
#include <gtest/gtest.h>
#include <qelcore/Threads.h>
#include <string>
#include <vector>

// Short words for what tests do to projects, as hosts do it. Names are ASCII.

inline CV::IProjectRef MakeProject(const CV::UTF16String& inPath = u"/films/Film.vqproj")
{
    const auto settings = Ulvo::MakeObject<CV::ProjectSettings>();
    settings->SetVideoTimeDisplayInitial(settings->GetVideoTimeDisplay()); // as a load would
    return CV::GetCorvel()->CreateProject(inPath, settings);
}

inline CV::IProjectItemRef MakeBin(const std::string& inName)
{
    return CV::ProjectItemFactory::CreateBinProjectItem(Ulvo::MakeString(inName));
}
inline CV::IProjectItemRef MakeFile(const std::string& inName)
{
    return CV::ProjectItemFactory::CreateFileProjectItem(u"/films/" + Ulvo::MakeString(inName));
}

inline CV::IProjectItemSelectionRef Select(const CV::ProjectItemList& inItems)
{
    return CV::ProjectItemFactory::CreateSelection(inItems);
}

// Works with whatever reference can be turned into a container, which the root item and bins both
// can.
template <class Bin> CV::ProjectItemList GetItems(const Bin& inBin)
{
    CV::ProjectItemList items;
    CV::IProjectItemContainerRef(inBin)->GetItems(items);
    return items;
}

// Goes depth first in the order of the container. The name of inBin itself isn't part of the text,
// items are separated by one space, and an empty bin still shows its brackets, as in "Bin() c".
template <class Bin> std::string GetTree(const Bin& inBin) // "Bin(a b) c": names only
{
    std::string text;
    for (const CV::IProjectItemRef& item : GetItems(inBin)) {
        if (!text.empty()) text += ' ';
        text += Ulvo::MakeStdString(item->GetName());
        if (CV::IProjectItemContainerRef(item)) text += '(' + GetTree(item) + ')';
    }
    return text;
}

// These three run one undoable edit of the project; the bin may be the root item.
inline void Add(const CV::IProjectRef& inProject, const CV::IProjectItemRef& inBin, const CV::ProjectItemList& inItems)
{
    CV::IExecutorRef(inProject)->Execute(
        inProject->CreateAddItemsAction(Select(inItems), CV::IProjectItemContainerRef(inBin)));
}
inline void Move(const CV::IProjectRef& inProject, const CV::IProjectItemRef& inBin, const CV::ProjectItemList& inItems)
{
    CV::IExecutorRef(inProject)->Execute(
        inProject->CreateMoveItemsAction(Select(inItems), CV::IProjectItemContainerRef(inBin)));
}
inline void Delete(const CV::IProjectRef& inProject, const CV::ProjectItemList& inItems)
{
    CV::IExecutorRef(inProject)->Execute(inProject->CreateDeleteItemsAction(Select(inItems), true));
}

template <class M> class Hears : public Ulvo::Listener { // the messages of one type from one object
public:
    template <class T> explicit Hears(const CV::InterfaceRef<T>& inSender)
    {
        Ulvo::StationUtils::AddListener(CV::INotificationRef(inSender)->GetStationID(), *this);
    }
    std::vector<M> Take()
    {
        // What is handled in one round may post something new, so this goes on until a round finds
        // nothing to do.
        while (qelcore::threads::PumpMainThread() != 0) {
        } // a proxy passes on what it hears
        // Leaves an empty list behind, so the next call answers what came after this one.
        return std::exchange(mMessages, {});
    }
    void OnMessage(const CV::Message& inMessage) override
    {
        // The cast gives null for a message of another type, and that is passed over.
        if (const M* const message = Ulvo::MessageCast<M>(inMessage)) mMessages.push_back(*message);
    }

private:
    std::vector<M> mMessages;
};
