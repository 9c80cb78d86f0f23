// 1 GiB over loopback HTTPS into a file, by the client's download client and by libcurl; both wait for the disk. The
// best of three each.
#include <curl/curl.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>

#include "tests/utility/TestServer.h"
#include "utility/DownloadClient.h"

namespace {

constexpr std::uintmax_t kMegabyte = 1024 * 1024;
constexpr std::uintmax_t kSize = 1024 * kMegabyte;

// Only the download itself is timed. A file of the wrong size ends the process, so a transfer that
// broke off cannot pass for a fast one, and the file is removed so that the next download starts
// without it.
double Seconds(const std::filesystem::path& file, const std::function<void()>& download)
{
    const auto begin = std::chrono::steady_clock::now();
    download();
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - begin;
    if (std::filesystem::file_size(file) != kSize)
        std::abort();
    std::filesystem::remove(file);
    return time.count();
}

void DownloadByCurl(const std::string& url, const std::string& authority, const std::filesystem::path& path)
{
    const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> curl(curl_easy_init(), curl_easy_cleanup);
    const std::unique_ptr<FILE, decltype(&std::fclose)> file(std::fopen(path.c_str(), "w"), std::fclose);
    curl_easy_setopt(curl.get(), CURLOPT_URL, url.c_str());
    curl_easy_setopt(curl.get(), CURLOPT_CAINFO, authority.c_str());
    // No write function is set, so libcurl writes to this FILE with its own default one.
    curl_easy_setopt(curl.get(), CURLOPT_WRITEDATA, file.get());
    // The result is not looked at here, because Seconds checks the size of the file.
    curl_easy_perform(curl.get());
    // This order matters: fflush hands the last buffered bytes to the kernel, and only then can
    // fdatasync bring them to the disk.
    std::fflush(file.get());
    fdatasync(fileno(file.get()));
}

} // namespace

int main()
{
    char folder[] = "/tmp/vemo-bench-XXXXXX";
    if (!mkdtemp(folder))
        return 1;
    // Set before the authority is first used, because its certificate is later read from
    // vemo/ca.pem below this folder.
    setenv("XDG_CONFIG_HOME", folder, 1);
    const Certificate certificate = Certificate::Make("IP:127.0.0.1", &TrustedAuthority());
    {
        const auto send_film = [](TestServer::Client& client, const std::string&) {
            client.Send("HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(kSize) + "\r\n\r\n");
            const std::string piece(kMegabyte, 'f');
            // Sends 1024 pieces of 1 MiB, which add up to exactly the Content-Length announced
            // above.
            for (std::uintmax_t sent = 0; sent < kSize; sent += kMegabyte)
                client.Send(piece);
        };
        const TestServer server(send_film, &certificate);
        const std::string url = server.Url("/");
        const std::filesystem::path file = std::filesystem::path(folder) / "film";
        double ours = 1e9;
        double curl = 1e9;
        // The two take turns, so a slow spell of the machine is likely to touch both, and the
        // minimum drops the rounds it spoilt.
        for (int round = 0; round < 3; ++round) {
            ours = std::min(
                ours, Seconds(file, [&] { utility::net::CDownloadClient().Download(url, file.wstring(), 0, {}, ""); }));
            curl =
                std::min(curl, Seconds(file, [&] { DownloadByCurl(url, std::string(folder) + "/vemo/ca.pem", file); }));
        }
        // A ratio of 1.20 means that the client's own download took a fifth longer than libcurl's.
        std::printf("download_gib_s %.2f s\ndownload_time_ratio %.2f x\n", ours, ours / curl);
    }
    std::filesystem::remove_all(folder);
}
