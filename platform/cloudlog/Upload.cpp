/*
 * Sends a compressed log pack as a signed HTTP POST and tells whether it arrived and, if not,
 * whether another try is worthwhile. Post reaches libcurl through one table of functions that all
 * uploads share, makes its connection at the first call, signs time, path and body, and lets
 * Perform drive the transfer. Perform keeps asking Closing whether the time is over, so another
 * thread can cut a transfer short. The body must be a frame from Compress, because the headers
 * announce lz4.
 */
#include "platform/cloudlog/Upload.h"

#include <curl/curl.h>
#include <dlfcn.h>
#include <lz4frame.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>

#include <string_view>

namespace cloudlog {

namespace {

// Loaded for the first pack: linked, its two dozen libraries would hold up the start of every program.
struct Curl {
    void* const library = dlopen("libcurl.so.4", RTLD_LAZY);
    bool is_complete = library != nullptr;

    void* Find(const char* name)
    {
        void* function = library ? dlsym(library, name) : nullptr;
        is_complete = is_complete && function;
        return function;
    }

// Each initialiser runs Find, which reads library and changes is_complete, so these members must
// stay below those two: members are initialised in the order of their declaration.
#define FUNCTION(name) decltype(&curl_##name) name = reinterpret_cast<decltype(name)>(Find("curl_" #name))
    FUNCTION(global_init);
    FUNCTION(easy_init);
    FUNCTION(easy_cleanup);
    FUNCTION(easy_setopt);
    FUNCTION(easy_getinfo);
    FUNCTION(easy_header);
    FUNCTION(easy_strerror);
    FUNCTION(multi_init);
    FUNCTION(multi_cleanup);
    FUNCTION(multi_add_handle);
    FUNCTION(multi_remove_handle);
    FUNCTION(multi_perform);
    FUNCTION(multi_poll);
    FUNCTION(multi_info_read);
    FUNCTION(slist_append);
    FUNCTION(slist_free_all);
    FUNCTION(getdate);
#undef FUNCTION

    // Comes last because it calls through global_init; the && keeps that call away from a null
    // pointer when a function is missing.
    const bool is_ready = is_complete && global_init(CURL_GLOBAL_DEFAULT) == CURLE_OK;
};

const Curl& TheCurl()
{
    static const Curl curl;
    return curl;
}

std::int64_t SteadyNow()
{
    return std::chrono::steady_clock::now().time_since_epoch().count();
}

std::string Sign(const std::string& text, const std::string& key)
{
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned int size = 0;
    HMAC(EVP_sha256(), key.data(), static_cast<int>(key.size()), reinterpret_cast<const unsigned char*>(text.data()),
         text.size(), digest, &size);
    std::string hex;
    for (unsigned int i = 0; i < size; ++i) {
        // The high four bits come first: a byte of 0xA7 gives index 10, then 7, so "a7". The 32
        // bytes of SHA-256 become 64 characters.
        hex += "0123456789abcdef"[digest[i] >> 4];
        hex += "0123456789abcdef"[digest[i] & 15];
    }
    return hex;
}

// Returning less than the full length would make curl abort the transfer; without any callback the
// reply would go to standard output.
std::size_t Ignore(char*, std::size_t size, std::size_t count, void*)
{
    return size * count;
}

std::string HeaderOf(CURL* curl, const char* name)
{
    curl_header* header = nullptr;
    const bool found = TheCurl().easy_header(curl, name, 0, CURLH_HEADER, -1, &header) == CURLHE_OK;
    return found ? header->value : "";
}

} // namespace

bool Target::IsComplete() const
{
    return !endpoint.empty() && !project.empty() && !logstore.empty() && !access_id.empty() && !access_key.empty();
}

std::string Target::Url() const
{
    return (endpoint.find("://") == std::string::npos ? "https://" : "") + endpoint + Path();
}

void Closing::Begin(std::chrono::milliseconds time_left)
{
    deadline_ = SteadyNow() + std::chrono::steady_clock::duration(time_left).count();
}

bool Closing::IsOver() const
{
    // 0 has to be ruled out first: the clock has long passed it, and the transfers of a living
    // producer would end at once.
    return deadline_ != 0 && SteadyNow() > deadline_;
}

struct Upload::Connection {
    std::unique_ptr<CURLM, decltype(&curl_multi_cleanup)> multi{TheCurl().multi_init(), TheCurl().multi_cleanup};
    std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> easy{TheCurl().easy_init(), TheCurl().easy_cleanup};
    char error[CURL_ERROR_SIZE] = "";

    explicit Connection(const Target& target);

    // Like curl_easy_perform, but ends when the producer's time is over.
    CURLcode Perform(const Closing& closing)
    {
        *error = '\0';
        TheCurl().multi_add_handle(multi.get(), easy.get());
        for (int running = 1; running && !closing.IsOver();) {
            TheCurl().multi_perform(multi.get(), &running);
            // A round waits at most 50 ms for traffic, so the deadline is noticed soon and not
            // only after the 60 seconds of CURLOPT_TIMEOUT.
            if (running)
                TheCurl().multi_poll(multi.get(), nullptr, 0, 50, nullptr);
        }
        int left = 0;
        // A transfer cut off by the deadline leaves no message and counts as timed out, which Post
        // marks for another try. The result is copied now because the message is no longer valid
        // once the handle is removed.
        const CURLMsg* done = TheCurl().multi_info_read(multi.get(), &left);
        const CURLcode code = done ? done->data.result : CURLE_OPERATION_TIMEDOUT;
        TheCurl().multi_remove_handle(multi.get(), easy.get());
        return code;
    }
};

Upload::Connection::Connection(const Target& target)
{
    CURL* curl = easy.get();
    TheCurl().easy_setopt(curl, CURLOPT_URL, target.Url().c_str());
    TheCurl().easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "http,https");
    TheCurl().easy_setopt(curl, CURLOPT_PROXY, ""); // no request of ours takes one from the environment
    if (!target.certificate_file.empty())           // beside the folder of the system's certificates
        TheCurl().easy_setopt(curl, CURLOPT_CAINFO, target.certificate_file.c_str());
    TheCurl().easy_setopt(curl, CURLOPT_ERRORBUFFER, error);
    TheCurl().easy_setopt(curl, CURLOPT_WRITEFUNCTION, Ignore);
    TheCurl().easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);
    TheCurl().easy_setopt(curl, CURLOPT_QUICK_EXIT, 1L); // a name that does not resolve must not hold up the end
    TheCurl().easy_setopt(curl, CURLOPT_CONNECTTIMEOUT, 10L);
    TheCurl().easy_setopt(curl, CURLOPT_TIMEOUT, 60L);
}

Upload::Upload(const Target& target, const Closing& closing) : target_(target), closing_(closing) {}

Upload::~Upload() = default;

Answer Upload::Post(const std::string& body, std::int64_t now)
{
    // Not marked for another try: the table is filled once, so a later call would fail in the same
    // way.
    if (!TheCurl().is_ready)
        return {.error = "libcurl can't be loaded"};
    if (!connection_)
        connection_ = std::make_unique<Connection>(target_);
    CURL* curl = connection_->easy.get();
    const std::string time = std::to_string(now);
    const std::string signature = Sign(time + "\n" + target_.Path() + "\n" + body, target_.access_key);
    std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)> headers(nullptr, TheCurl().slist_free_all);
    for (const std::string& header :
         {std::string("Content-Type: application/json"), std::string("Content-Encoding: lz4"), std::string("Expect:"),
          "X-Log-Access-Id: " + target_.access_id, "X-Log-Time: " + time, "X-Log-Signature: " + signature})
        headers.reset(TheCurl().slist_append(headers.release(), header.c_str()));
    // Curl copies neither this list nor the body, so both must live until Perform returns; the
    // next call sets them anew.
    TheCurl().easy_setopt(curl, CURLOPT_HTTPHEADER, headers.get());
    TheCurl().easy_setopt(curl, CURLOPT_POSTFIELDS, body.data());
    TheCurl().easy_setopt(curl, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(body.size()));

    const CURLcode code = connection_->Perform(closing_);
    if (code != CURLE_OK)
        return {.error = *connection_->error ? connection_->error : TheCurl().easy_strerror(code), .try_again = true};

    long status = 0;
    TheCurl().easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &status);
    Answer answer;
    answer.request_id = HeaderOf(curl, "X-Request-Id");
    // curl_getdate gives -1 for a missing or unreadable date, which becomes 0.
    answer.service_time = std::max<std::int64_t>(TheCurl().getdate(HeaderOf(curl, "Date").c_str(), nullptr), 0);
    // 204 / 100 is 2, so the pack has arrived. 503 and 429 may pass and are worth another try; 404
    // is not, and neither is a redirect, which curl does not follow here.
    if (status / 100 != 2) {
        answer.error = "HTTP status " + std::to_string(status);
        answer.try_again = status >= 500 || status == 408 || status == 429;
    }
    return answer;
}

std::string Compress(const std::string& text)
{
    // The bound is the worst case, so text that does not shrink still fits. Even empty text gives
    // a frame with a header, so an empty result means failure.
    std::string frame(LZ4F_compressFrameBound(text.size(), nullptr), '\0');
    const std::size_t size = LZ4F_compressFrame(frame.data(), frame.size(), text.data(), text.size(), nullptr);
    frame.resize(LZ4F_isError(size) ? 0 : size);
    return frame;
}

} // namespace cloudlog
