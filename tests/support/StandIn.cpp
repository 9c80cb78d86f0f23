#include "tests/support/StandIn.h"

#include <algorithm>
#include <cctype>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <fstream>
#include <memory>
#include <stdexcept>
#include <thread>

#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <curl/curl.h>

namespace fs = std::filesystem;

namespace {

// libcurl takes any other result than the number of bytes given as a failed write and ends the
// transfer.
std::size_t Append(char* bytes, std::size_t size, std::size_t count, void* text)
{
    static_cast<std::string*>(text)->append(bytes, size * count);
    return size * count;
}

std::size_t ReadHeader(char* bytes, std::size_t size, std::size_t count, void* headers)
{
    const std::string line(bytes, size * count);
    const std::size_t colon = line.find(": ");
    // The status line and the empty line at the end have no colon with a space; they are passed
    // over, not refused.
    if (colon == std::string::npos)
        return size * count;
    // In "Content-Type: text/html" the colon is at 12 and the last letter at 22, so the value
    // begins at 14 and has 22 - 12 - 1 = 9 letters, without the line end.
    std::string name = line.substr(0, colon);
    std::ranges::transform(name, name.begin(), [](unsigned char letter) { return std::tolower(letter); });
    (*static_cast<std::map<std::string, std::string>*>(headers))[name] =
        line.substr(colon + 2, line.find_last_not_of("\r\n") - colon - 1);
    return size * count;
}

} // namespace

// XDG_DATA_HOME must be set by now; main does so before it runs the tests.
StandIn::StandIn() : StandIn(fs::path(std::getenv("XDG_DATA_HOME")) / "vemo-standin") {}

StandIn::StandIn(const fs::path& folder) : folder_(folder)
{
    Start();
}

StandIn::~StandIn()
{
    kill(process_, SIGTERM);
    // A stopped process does not act on SIGTERM until it goes on, and waitpid would wait for it
    // without end.
    Thaw();
    waitpid(process_, nullptr, 0);
}

void StandIn::BeginAnew() const
{
    // A frozen service would leave the request below unanswered until its time limit.
    Thaw();
    Control("DELETE", "all");
}

void StandIn::Freeze() const
{
    kill(process_, SIGSTOP);
}

void StandIn::Thaw() const
{
    kill(process_, SIGCONT);
}

void StandIn::Start()
{
    const fs::path program = fs::read_symlink("/proc/self/exe").parent_path() / "vemo-standin";
    // Pictures and films are the same for all tests: they are made once for this build.
    const fs::path cache = program.parent_path() / "standin-cache";
    // A port left by an earlier service would otherwise be taken for that of the new one.
    fs::remove(folder_ / "port");
    process_ = fork();
    if (process_ == 0) {
        prctl(PR_SET_PDEATHSIG, SIGTERM); // also when the test crashes
        execl(program.c_str(), program.c_str(), "--folder", folder_.c_str(), "--cache", cache.c_str(), "--port", "0",
              nullptr);
        // Reached only when execl fails. _exit leaves without running the exit handlers copied
        // from the test, and the parent notices the end below.
        _exit(127);
    }
    // 1500 looks with 20 ms between them, some 30 seconds in all.
    for (int waited = 0; waited < 30000; waited += 20) {
        std::ifstream file(folder_ / "port");
        // A file that is there but still empty gives no number, and the next round looks again.
        if (int port = 0; file >> port) {
            host_ = "127.0.0.1:" + std::to_string(port);
            return;
        }
        // With WNOHANG the answer is 0 while the child runs and its id once it has ended; then no
        // port will come.
        if (waitpid(process_, nullptr, WNOHANG) == process_)
            break;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    throw std::runtime_error("the stand-in does not start");
}

StandIn::Reply StandIn::Ask(const std::string& method, const std::string& address, const std::string& body,
                            const Headers& headers) const
{
    Reply reply;
    curl_slist* list = nullptr;
    // "Name;" is libcurl's way to send a header with an empty value; "Name:" would leave the
    // header out.
    for (const auto& [name, value] : headers)
        list = curl_slist_append(list, (name + (value.empty() ? ";" : ": " + value)).c_str());
    // libcurl keeps only a pointer to the list, so it has to live until the transfer is over.
    const std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)> fields(list, curl_slist_free_all);
    const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> handle(curl_easy_init(), curl_easy_cleanup);
    const std::string url = address.starts_with("https://") ? address : "https://" + host_ + address;
    const std::string authority = (folder_ / "ca.pem").string();
    curl_easy_setopt(handle.get(), CURLOPT_URL, url.c_str());
    curl_easy_setopt(handle.get(), CURLOPT_CAINFO, authority.c_str());
    curl_easy_setopt(handle.get(), CURLOPT_CUSTOMREQUEST, method.c_str());
    curl_easy_setopt(handle.get(), CURLOPT_HTTPHEADER, fields.get());
    curl_easy_setopt(handle.get(), CURLOPT_TIMEOUT, 120L);
    if (method == "POST") {
        // The size is given because a body may contain zero bytes; the body is not copied and must
        // outlast the transfer.
        curl_easy_setopt(handle.get(), CURLOPT_POSTFIELDSIZE, static_cast<long>(body.size()));
        curl_easy_setopt(handle.get(), CURLOPT_POSTFIELDS, body.data());
    }
    curl_easy_setopt(handle.get(), CURLOPT_WRITEFUNCTION, Append);
    curl_easy_setopt(handle.get(), CURLOPT_WRITEDATA, &reply.body);
    curl_easy_setopt(handle.get(), CURLOPT_HEADERFUNCTION, ReadHeader);
    curl_easy_setopt(handle.get(), CURLOPT_HEADERDATA, &reply.headers);
    // After a failure or the 120 seconds the status stays 0, though the body may hold the part
    // that came.
    if (curl_easy_perform(handle.get()) == CURLE_OK)
        curl_easy_getinfo(handle.get(), CURLINFO_RESPONSE_CODE, &reply.status);
    return reply;
}

std::string StandIn::Control(const std::string& method, const std::string& what, const std::string& body) const
{
    const Reply reply = Ask(method, "/control/" + what, body);
    if (reply.status != 200)
        throw std::runtime_error("the stand-in refuses " + what + ": " + reply.body);
    return reply.body;
}
