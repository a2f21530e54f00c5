/*
 * Gathers the parameter changes of one component into a single message with a list of parameters.
 * PoolFirstMessage turns a single change into the plural form, and PoolMessages then adds later
 * changes to that same message.
 */
#include <CV/Component/IComponent.h>
#include <CV/Component/IComponentParam.h>
#include <Component/ComponentMessagePoolers.h>

namespace CV {

void ComponentParamChangedMessagePooler::GetMessageIDs(std::vector<UInt32>& ioMessageIDs) const
{
    ioMessageIDs.push_back(ComponentParamsChangedMessage::GetID());
    ioMessageIDs.push_back(ComponentParamChangedMessage::GetID());
}

MessagePtr ComponentParamChangedMessagePooler::PoolFirstMessage(MessagePtr inMessage) const
{
    const auto* const single = MessageCast<ComponentParamChangedMessage>(*inMessage);
    // A message that is plural already is passed on as it is.
    if (!single) return inMessage;
    return std::make_shared<ComponentParamsChangedMessage>(single->mParam1, ComponentParams{single->mParam2});
}

MessagePtr ComponentParamChangedMessagePooler::PoolMessages(MessagePtr inOneMessage, MessagePtr inAnotherMessage) const
{
    // The first message must have been through PoolFirstMessage, because it is cast to the plural
    // type unchecked and then extended in place.
    QELCORE_REQUIRE(inOneMessage->GetMessageID() == ComponentParamsChangedMessage::GetID());
    QELCORE_REQUIRE((inAnotherMessage->GetMessageID() == ComponentParamChangedMessage::GetID()) ||
                    (inAnotherMessage->GetMessageID() == ComponentParamsChangedMessage::GetID()));
    auto& onePluralMessage = static_cast<ComponentParamsChangedMessage&>(*inOneMessage);
    // Making the second one plural too leaves one case to handle.
    const MessagePtr another = PoolFirstMessage(inAnotherMessage);
    const auto& anotherPluralMessage = static_cast<const ComponentParamsChangedMessage&>(*another);
    QELCORE_ASSERT(onePluralMessage.mParam1 == anotherPluralMessage.mParam1, "The messages name two components.");
    Append(onePluralMessage.mParam2, anotherPluralMessage.mParam2);
    return inOneMessage;
}

}
