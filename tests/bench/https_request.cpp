// One HTTPS request over loopback by the client's own HTTP client, and by libcurl with a new connection each: the
// median of 1,000 by four threads.
#include <curl/curl.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <memory>
#include <thread>
#include <vector>

#include "tests/utility/TestServer.h"
#include "utility/HttpClient.h"

namespace {

constexpr int kThreads = 4;
constexpr int kRequests = 250; // each

// Calls request from four threads at once, so it must bear that. Each thread writes to its own
// part of times, thread 2 for example to 500 through 749, and so they need no lock.
double MedianMilliseconds(const std::function<bool()>& request)
{
    using Clock = std::chrono::steady_clock;
    std::vector<double> times(kThreads * kRequests);
    std::vector<std::thread> threads;
    for (int thread = 0; thread < kThreads; ++thread)
        threads.emplace_back([&, thread] {
            for (int i = 0; i < kRequests; ++i) {
                const Clock::time_point begin = Clock::now();
                // A request that failed would have a time that means nothing, so it ends the
                // process.
                if (!request())
                    std::abort();
                const std::chrono::duration<double, std::milli> time = Clock::now() - begin;
                times[static_cast<std::size_t>(thread * kRequests + i)] = time.count();
            }
        });
    for (std::thread& thread : threads)
        thread.join();
    // Puts the value of rank 500 of the 1,000 in its place without sorting the rest. The threads
    // must have been joined by then, as it moves the entries around.
    std::nth_element(times.begin(), times.begin() + times.size() / 2, times.end());
    return times[times.size() / 2];
}

bool RequestByCurl(const std::string& url, const std::string& authority)
{
    // An easy handle must not be used by two threads at the same time, so each thread has its own,
    // which is freed when the thread ends.
    thread_local const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> owner(curl_easy_init(), curl_easy_cleanup);
    CURL* curl = owner.get();
    std::string body;
    curl_easy_setopt(curl, CURLOPT_URL, url.c_str());
    curl_easy_setopt(curl, CURLOPT_CAINFO, authority.c_str());
    // These two together make each request open a new connection and close it afterwards, so each
    // time includes the TLS handshake.
    curl_easy_setopt(curl, CURLOPT_FRESH_CONNECT, 1L);
    curl_easy_setopt(curl, CURLOPT_FORBID_REUSE, 1L);
    curl_easy_setopt(curl, CURLOPT_WRITEDATA, &body);
    // The plus turns the lambda into a plain function pointer, which is what curl_easy_setopt has
    // to be given, since it takes variadic arguments and converts nothing.
    curl_easy_setopt(
        curl, CURLOPT_WRITEFUNCTION, +[](char* data, std::size_t size, std::size_t count, std::string* to) {
            to->append(data, size * count);
            // Any other number would tell libcurl that writing failed, and it would break off the
            // transfer.
            return size * count;
        });
    return curl_easy_perform(curl) == CURLE_OK && body == "ok";
}

} // namespace

int main()
{
    char folder[] = "/tmp/vemo-bench-XXXXXX";
    if (!mkdtemp(folder))
        return 1;
    // Has to come before the authority is used, because libcurl is later pointed to vemo/ca.pem
    // below this folder.
    setenv("XDG_CONFIG_HOME", folder, 1);
    const Certificate certificate = Certificate::Make("IP:127.0.0.1", &TrustedAuthority());
    {
        TestServer server([](TestServer::Client& client,
                             const std::string&) { client.Send("HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok"); },
                          &certificate);
        const std::string url = server.Url("/");
        // One client serves all four threads, while the log and error strings below are local to
        // each call.
        utility::net::CHttpClient client;
        std::printf("https_request_ms %.3f ms\n", MedianMilliseconds([&] {
                        std::string log, error;
                        return client.Get(url, {}, log, error).body == "ok";
                    }));
        // Done here while there is only one thread; otherwise the first curl_easy_init would do
        // it, in several threads at once.
        curl_global_init(CURL_GLOBAL_DEFAULT);
        std::printf("https_request_curl_ms %.3f ms\n",
                    MedianMilliseconds([&] { return RequestByCurl(url, std::string(folder) + "/vemo/ca.pem"); }));
    }
    std::filesystem::remove_all(folder);
}
