#pragma once
#include <CV/Core/Types.h>
#include <Core/MessagePoolers.h>
#include <Core/Node.h>
#include <vector>

namespace CV {
/// Collects the ComponentParamChangedMessages of one component into one ComponentParamsChangedMessage. A parameter that
/// is named twice stays in it twice.
class ComponentParamChangedMessagePooler : public MessagePoolerBase {
public:
    void GetMessageIDs(std::vector<UInt32>& ioMessageIDs) const override;
    MessagePtr PoolFirstMessage(MessagePtr inMessage) const override;
    MessagePtr PoolMessages(MessagePtr inOneMessage, MessagePtr inAnotherMessage) const override;
};
}
