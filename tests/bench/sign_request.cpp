/*
 * Times CDataCenterPrivate::BuildHeaders on one small JSON body, 2000 times in a row, and prints
 * the median. Before the first call, main points XDG_CONFIG_HOME at a fresh folder and puts a
 * service description and a client id in place.
 */
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "ZQClient/data/http/DataCenterPrivate.h"
#include "utility/Client.h"

namespace {

// The doubled backslashes leave a backslash and an n in the file, since a JSON string may not hold
// a bare line break.
constexpr char kService[] = R"({"user_type_key":"0123456789abcdef","request_key":")"
                            "-----BEGIN PUBLIC KEY-----\\n"
                            "MIGfMA0GCSqGSIb3DQEBAQUAA4GNADCBiQKBgQDYlP4xyHHqf3EM9qKRqWmUgZJm\\n"
                            "SvsVxa7ocjrkm/+jxBbz8PWulfSlX6pG36k00dOnJ+TDoVBf+0Yi+qEOyod14M/O\\n"
                            "qU+KWx7cJsvW9RTnPh9ALosr6EPjlOTwKDEUSsIYmyVg85b6M7pgjAEr6GE52sZ3\\n"
                            "/lYKYs74I0e0rZIKCQIDAQAB\\n"
                            "-----END PUBLIC KEY-----\\n"
                            R"("})";

} // namespace

// What a request costs the thread that makes it.
int main()
{
    char folder[] = "/tmp/vemo-bench-XXXXXX";
    if (!mkdtemp(folder))
        return 1;
    const std::filesystem::path config = folder;
    setenv("XDG_CONFIG_HOME", folder, 1);
    std::filesystem::create_directory(config / "vemo");
    // The stream is a temporary, so the file is flushed and closed at the end of this statement,
    // before it can be read.
    std::ofstream(config / "vemo/service.json") << kService;
    utility::client::WriteClientID(utility::client::GenerateClientID()); // as the client's start-up does

    using Clock = std::chrono::steady_clock;
    const std::string body = R"({"from":"","searchKeyWord":"lantern tide","size":10,"sort":""})";
    std::vector<double> times;
    for (int i = 0; i < 2000; ++i) {
        const auto start = Clock::now();
        // Without a key the headers are incomplete and the time would mean nothing, so the bench
        // ends with no figure.
        if (CDataCenterPrivate::BuildHeaders("token", body, {}).fields.at("aesKey").empty())
            return 1;
        times.push_back(std::chrono::duration<double, std::milli>(Clock::now() - start).count());
    }
    std::filesystem::remove_all(config);
    // Puts just the element at index 1000 in its sorted place, which is enough for a median.
    std::ranges::nth_element(times, times.begin() + times.size() / 2);
    std::printf("sign_request_ms %.3f ms\n", times[times.size() / 2]);
}
