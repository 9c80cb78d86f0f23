#include "ZQClient/data/ipc/IPCMessage.h"

#include "ZQClient/data/json/Record.h"

namespace ipc {

constexpr auto Table(data::Of<IPCMessage>)
{
    return data::Record(data::Broken{.becomes_default = true, .logged_as = "ipc::parse"},
                        data::Member("cmd", &IPCMessage::cmd), data::As<data::Path>("param", &IPCMessage::param));
}

IPCMessage parse(const std::string& text)
{
    boost::json::error_code error;
    const data::JsonValue value = boost::json::parse(text, error);
    return error ? IPCMessage() : data::ReadRecord<IPCMessage>(value);
}

} // namespace ipc

template std::string data::ToJson(const ipc::IPCMessage&);
