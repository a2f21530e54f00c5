#pragma once
#include <CV/Core/Types.h>
#include <Core/MessagePoolers.h>
#include <Core/Node.h>
#include <vector>

namespace CV {
class ComponentParamChangedMessagePooler
    : public MessagePoolerBase { // single messages become one with all parameters, in the order of their changes
public:
    void GetMessageIDs(std::vector<UInt32>& ioMessageIDs) const override;
    MessagePtr PoolFirstMessage(MessagePtr inMessage) const override;
    MessagePtr PoolMessages(MessagePtr inOneMessage, MessagePtr inAnotherMessage) const override;
};
}
