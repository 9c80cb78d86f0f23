#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string>

#include "ZQClient/data/http/Endpoint.h"
#include "platform/nbase/WeakCallback.h"
#include "utility/HttpClient.h"

// The road that every request takes: it is built and signed on the caller's thread, sent on a network thread, and its
// answer is judged there and handed back on the UI thread.
class CDataCenterPrivate : public nbase::SupportWeakCallback {
public:
    using Headers = utility::net::Headers;
    using AnswerHeaders = utility::net::AnswerHeaders;
    using Params = std::map<std::string, std::string>;

    // An answer is empty when the request failed and "invalidate" when the main window handles its code.
    using AnswerCallback = std::function<void(const std::string& answer)>;
    using HeadersCallback = std::function<void(const std::string& answer, const AnswerHeaders& headers)>;

    // The header fields that tell who asks, signed with a key made for this one request. The service may encrypt its
    // answer with that key.
    struct SignedHeaders {
        Headers fields;
        std::string key;
        std::int64_t time = 0; // on the service's clock; 0: not signed

        void Sign(const std::string& body, const Params& params, std::int64_t now);
        std::string GetToken() const;
    };
    static SignedHeaders BuildHeaders(const std::string& token, const std::string& body, const Params& params);
    static std::string SignJsonBody(const std::string& key, const std::string& body, std::int64_t time);
    static std::string SignQueryParams(const std::string& key, const Params& params, std::int64_t time);

    // False for the codes that concern the whole client; the main window is told. A refusal of the viewer's token makes
    // it ask who the viewer is, and is handed back.
    static bool CheckResponseCode(const std::string& answer, const std::string& token);

protected:
    struct Request {
        Endpoint endpoint;
        std::string url;
        SignedHeaders headers;
        std::string body;
        Params params = {};
    };
    // Parameters belong to GET, a body to POST.
    static Request Build(const Endpoint& endpoint, const std::string& token, const Params& params = {},
                         const std::string& body = {});
    static std::string Address(const Endpoint& endpoint, const Params& params = {});

    // Each asks and hands back.
    void Send(Request request, HeadersCallback callback);
    void Ask(const Endpoint& endpoint, const std::string& token, AnswerCallback callback);
    void Ask(const Endpoint& endpoint, const std::string& token, const Params& params, AnswerCallback callback);
    void Ask(const Endpoint& endpoint, const std::string& token, const std::string& body, AnswerCallback callback);
    static HeadersCallback WithoutHeaders(AnswerCallback callback);

    // The task is dropped when the client is quitting by the time it would run.
    void PostUnlessQuitting(uthread::ThreadId thread, std::function<void()> task);

    struct Answer {
        std::string text;
        AnswerHeaders headers; // only of GET
        std::string failure;   // for the log: why it is no good one

        bool IsRefusal() const;
    };
    // On the caller's thread. What was signed by a wrong clock is signed anew when the service refuses it.
    static Answer Fetch(Request request);

private:
    static Answer FetchOnce(const Request& request);
    static std::string Run(const Request& request, AnswerHeaders& answer_headers);
};
