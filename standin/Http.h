#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace standin {

struct Request {
    std::string method;
    std::string path;
    std::string query; // as it was sent
    std::map<std::string, std::string> parameters;
    std::vector<std::pair<std::string, std::string>> headers; // names as they were sent
    std::string body;
    std::string peer;

    // The value of a header field, whatever the case of its name; empty when it is missing.
    std::string Header(std::string_view name) const;
    std::string Parameter(const std::string& name) const;
};

// Something long that is read piece by piece, such as a film.
class Content {
public:
    virtual ~Content() = default;
    virtual std::uint64_t Size() const = 0;
    // Up to "most" bytes from "offset" on. May take a moment.
    virtual std::string Read(std::uint64_t offset, std::size_t most) = 0;
};

struct Answer {
    int status = 200;
    std::string type = "application/json;charset=UTF-8";
    std::vector<std::pair<std::string, std::string>> headers;
    std::string body;
    std::shared_ptr<Content> content; // instead of the body

    // How badly the answer travels.
    int delay = 0;              // milliseconds before it is sent
    int rate = 0;               // bytes a second, 0 as fast as it goes
    double part = 1;            // how much of it is sent before the connection breaks; 0 nothing at all
    std::function<void()> sent; // called when it is on its way
    std::function<bool()> held; // true as long as it has to wait for another answer
};

// Reads what stands before the body: the request line and the fields, up to the empty line. Nothing when it is
// no request.
std::optional<Request> ReadHead(std::string_view head);

std::string Decode(std::string_view escaped);
std::map<std::string, std::string> SplitQuery(std::string_view query);

} // namespace standin
