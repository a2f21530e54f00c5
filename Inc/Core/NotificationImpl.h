#pragma once
#include <CV/Core/INode.h>
#include <CV/Core/Types.h>
#include <UlvoFoundation/Object.h>

namespace CV {
/// The station of an object, and the way from its children's messages to its own.
class NotificationImpl : public INotification {
public:
    static constexpr Guid kInterfaceID{"87F30CD3-A83E-40D0-ADCE-C133EA037AB2"};
    using Interfaces = Ulvo::InterfaceList<NotificationImpl, INotification, NotificationImpl>;

    /// The base name, ".Station." and a number.
    ImmutableString GetStationID() override;

    /// Whether anybody has asked for the station. If not, nobody listens to this object.
    bool HasStation() const;

    /// Gets what a child has sent, merged, before the child's listeners do. It may Notify, but must not execute an
    /// action.
    virtual void OnChildMessage(const Message& inMessage) {}

    virtual void Notify(const Message& inMessage) = 0;

    /// Posts to this object's listeners alone, without merging.
    void PostMessageToUIThread(const Message& inMessage);

    NotificationImpl(const NotificationImpl&) = delete;

protected:
    /// The name is not copied: pass a literal.
    explicit NotificationImpl(const char* inBaseStationName) : mBaseStationName(inBaseStationName) {}

    ~NotificationImpl() override;

private:
    const char* mBaseStationName;
    ImmutableString mStationID;
};
using NotificationImplRef = InterfaceRef<NotificationImpl>;
}
