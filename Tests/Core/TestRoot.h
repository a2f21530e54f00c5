#pragma once
#include <CV/Corvel/Corvel.h>
#include <Core/Executor.h>
#include <Core/Node.h>
#include <UlvoMessaging/Message.h>
#include <map>
#include <vector>

// A node that holds its children and keeps what they send.
class TestNode : public CV::Node, public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(TestNode, CV::Node, Ulvo::IWeakReferenceCapable)
public:
    TestNode() : Node("TestNode") {}
    template <class T> void AddChild(const CV::InterfaceRef<T>& inChild)
    {
        mChildren.emplace_back(this) = CV::INodePrivateRef(inChild);
    }
    template <class T> void RemoveChild(const CV::InterfaceRef<T>& inChild)
    {
        std::erase_if(mChildren, [&](const auto& inHeld) { return inHeld.Get() == inChild; });
    }
    template <class T> std::vector<T> TakeMessages() // of one type, since the last call, in the order of delivery
    {
        std::vector<T> found;
        std::erase_if(mMessages, [&](const CV::MessagePtr& inMessage) {
            const T* const message = Ulvo::MessageCast<T>(*inMessage);
            if (message) found.push_back(*message);
            return message != nullptr;
        });
        return found;
    }
    void OnChildMessage(const CV::Message& inMessage) override { mMessages.push_back(inMessage.Clone()); }

private:
    std::vector<CV::MessagePtr> mMessages;
    std::vector<CV::ChildRef<CV::INodePrivate>> mChildren;
};

// A root as projects are one: only below a root do objects have numbers, a history and listeners. The first one starts
// the library. auto root = Ulvo::MakeObject<TestRoot>(); root->AddChild(marker);
class TestRoot : public TestNode {
public:
    TestRoot()
    {
        // Left running: tests register poolers of their own.
        [[maybe_unused]] static const bool sIsStarted = (CV::Initialize(), true);
        SetRootNode(this);
        mExecutor = CV::Executor::Create();
    }
    CV::IExecutorRef GetExecutor() override { return mExecutor.Get(); }
    CV::ConstString GetProjectKey() override { return u"TestRoot"; }
    CV::SInt64 NewID() override { return ++mLastID; }
    void AddNode(const CV::INodeRef& inNode) override { mNodes[inNode->GetID()] = inNode.Get(); }
    void RemoveNode(const CV::INodeRef& inNode) override { mNodes.erase(inNode->GetID()); }
    CV::INode* FindNode(CV::SInt64 inID) const
    {
        const auto found = mNodes.find(inID);
        return found == mNodes.end() ? nullptr : found->second;
    }

private:
    CV::SInt64 mLastID = 0;
    std::map<CV::SInt64, CV::INode*> mNodes;
    CV::ChildRef<CV::Executor> mExecutor{this};
};
