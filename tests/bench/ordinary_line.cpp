// What another quality costs on a line like most viewers have: until it shows, and what the picture does meanwhile.
//
//     bench-ordinary_line [MEGABITS]

#include <netinet/in.h>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "tests/bench/Measure.h"
#include "tests/player-window/Theatre.h"
#include "utility/Time.h"

namespace {

using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;

// ---- The line: whatever this process connects to the service shares it, and each answer takes a while.

constexpr auto kLatency = 50ms;
// Carry divides by this: bits over megabits gives microseconds, so it must be above zero. At 12, a
// full buffer of 8192 bytes takes 65536 / 12 = 5461 microseconds.
int megabits = 12;                                          // a second
// Zero in line_port means that there is no line yet, and connect below then lets everything
// through unchanged.
std::atomic<std::uint16_t> service_port = 0, line_port = 0; // as the network has them

// The port comes in network order already; only the address is converted here.
sockaddr_in Here(std::uint16_t port)
{
    return {.sin_family = AF_INET, .sin_port = port, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
}

// Asks the kernel directly, because connect is replaced below: through that one, the line's own
// way to the service would lead back into the line.
int Connect(int socket, std::uint16_t port)
{
    const sockaddr_in address = Here(port);
    return static_cast<int>(syscall(SYS_connect, socket, &address, sizeof(address)));
}

// Copies one direction of a connection until either side ends. Questions pass at once, answers are
// held back. The two statics are common to all connections, so parallel downloads share one
// bandwidth instead of getting one each.
void Carry(int from, int to, bool is_answer)
{
    static std::mutex mutex;
    static Clock::time_point free; // when the line has carried all until now
    char bytes[8192];
    // The clock's epoch lies far back, so the first bytes of a connection's answer wait for the
    // latency too.
    auto last = Clock::time_point();
    for (ssize_t size; (size = recv(from, bytes, sizeof(bytes), 0)) > 0; last = Clock::now()) {
        if (is_answer) {
            // A gap of more than 50 ms since the last bytes were passed on counts as the start of
            // a new answer, which pays the latency once. The sleep comes before the lock, so other
            // connections go on meanwhile.
            if (Clock::now() - last > kLatency)
                std::this_thread::sleep_for(kLatency);
            std::unique_lock lock(mutex);
            // Each chunk is booked behind those already on the line. An idle line saves up no more
            // than 5 ms, which makes good for sleeps that last too long: after a quiet second,
            // 8192 bytes at 12 megabits arrive 5.461 - 5 = 0.461 ms from now.
            free = std::max(free, Clock::now() - 5ms) + std::chrono::microseconds(size * 8 / megabits);
            const auto arrives = free;
            // Only the booking needs the lock. Sleeping with it would keep other connections from
            // queueing behind this chunk.
            lock.unlock();
            std::this_thread::sleep_until(arrives);
        }
        // MSG_NOSIGNAL turns a viewer who has hung up into an error here; otherwise SIGPIPE would
        // end the whole process.
        if (send(to, bytes, static_cast<std::size_t>(size), MSG_NOSIGNAL) < size)
            break;
    }
    // Shutting both sockets wakes the other direction out of its recv, so both threads of the
    // connection come to their end.
    shutdown(from, SHUT_RDWR);
    shutdown(to, SHUT_RDWR);
}

// Puts a listener on a free loopback port between the client and the service. Each accepted
// connection gets a second one to the service and two threads, one for each direction.
void OpenLine(const StandIn& service)
{
    const int door = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address = Here(0); // any port
    socklen_t size = sizeof(address);
    bind(door, reinterpret_cast<sockaddr*>(&address), size);
    listen(door, SOMAXCONN);
    getsockname(door, reinterpret_cast<sockaddr*>(&address), &size);
    // What follows the colon of the host is the port. It is stored before line_port, since a
    // line_port other than zero is what makes connect compare with it.
    service_port = htons(static_cast<std::uint16_t>(std::stoi(service.Host().substr(service.Host().find(':') + 1))));
    line_port = address.sin_port;
    std::thread([door] {
        while (true) {
            const int viewer = accept(door, nullptr, nullptr);
            std::thread([viewer] {
                const int server = socket(AF_INET, SOCK_STREAM, 0);
                Connect(server, service_port);
                std::thread answers([=] { Carry(server, viewer, true); });
                Carry(viewer, server, false);
                // Both directions must be over before the sockets close, or one thread could go on
                // with a number that the system has given to another connection.
                answers.join();
                close(viewer);
                close(server);
            }).detach();
        }
    }).detach();
}

// ---- The film

constexpr int kRounds = 2;
// At 40 ms each the greys repeat after 8 seconds, so a jump can be told only up to half of that, 4
// seconds either way.
constexpr int kFrames = 200; // of different greys, one after another; then they begin again
constexpr int kFrameMs = 40;

// The code is the definition that the client asks for and also the name of the film's files; size
// and rate go to ffmpeg as they are.
struct Quality {
    const char* code;
    const char* size;
    const char* rate;
};
constexpr Quality kQualities[] = {{"QUIBO_SD", "640:360", "2000k"}, {"QUIBO_HD", "1280:720", "6000k"}};

// As large as films are, but each of its pictures tells its time by its grey.
void MakeFilm(const std::filesystem::path& folder, const Quality& quality)
{
    const std::string name = (folder / quality.code).string();
    const std::string rate = quality.rate;
    // Picture N has the luma 24 + N mod 200, thus 24 to 223. A plain grey would compress to almost
    // nothing, so nal-hrd=cbr fills the stream up to the rate. The second ffmpeg copies the same
    // streams into one whole file, with its index in front so that a seek need not read the end
    // first.
    const std::string command =
        "ffmpeg -y -v error -f lavfi -i 'nullsrc=s=16x16:r=25:d=240,geq=lum=24+mod(N\\," + std::to_string(kFrames) +
        "):cb=128:cr=128,scale=" + quality.size + ":flags=neighbor' -f lavfi -i sine=d=240 -pix_fmt yuv420p " +
        "-c:v libx264 -preset ultrafast -b:v " + rate + " -maxrate " + rate + " -bufsize " + rate +
        " -x264-params nal-hrd=cbr:keyint=50:min-keyint=50:scenecut=0 -f hls -hls_time 6 -hls_list_size 0 " + name +
        ".m3u8 && ffmpeg -y -v error -i " + name + ".m3u8 -c copy -cues_to_front 1 " + name + ".mkv";
    if (std::system(command.c_str()) != 0)
        std::abort();
}

// Tells the service which address to give for each definition: with the form ".mkv", a question
// for QUIBO_HD is answered with files/QUIBO_HD.mkv.
void Serve(const StandIn& service, const std::string& form)
{
    std::string rules;
    for (const Quality& quality : kQualities)
        rules += std::string(rules.empty() ? "[" : ", ") +
                 R"({"path": "/media/pc/getPlayInfo", "query": "definition=)" + quality.code +
                 R"(", "data": {"totalDuration": 240, "freeDuration": 240, "mediaUrl": "https://)" + service.Host() +
                 "/files/" + quality.code + form + "\"}}";
    service.Control("POST", "weather", rules + "]");
}

// Looks at the picture from a thread of its own: a viewer sees it while the client is busy, too.
class Audience {
public:
    Audience(desktop::Desktop& screen, POINT place, float speed)
        : thread_([this, &screen, place, speed] { Look(screen, place, speed); })
    {
    }
    ~Audience()
    {
        is_over_ = true;
        thread_.join();
    }

    std::atomic<int> stood = 0; // ms, at most
    // How far the film ran ahead of the time that passed, and below, how far it went back; both in
    // ms of film, the largest single step.
    std::atomic<int> ahead = 0;
    std::atomic<int> back = 0;

private:
    void Look(desktop::Desktop& screen, POINT place, float speed)
    {
        auto moved = Clock::now();
        for (int before = -1; !is_over_; std::this_thread::sleep_for(std::chrono::milliseconds(5))) {
            // The screen shows the film's 16 to 235 stretched to 0 to 255, and this undoes it.
            // Picture 100 has luma 124 and shows as 126; 126 * 219 / 255 + 16 = 124.2, which
            // rounds to 124, less 24 is 100.
            const double luma = (screen.ColorAt(place.x, place.y) & 255) * 219 / 255.0 + 16;
            const int frame = static_cast<int>(luma + 0.5) - 24;
            const auto now = Clock::now();
            const auto passed =
                static_cast<int>(std::chrono::duration_cast<std::chrono::milliseconds>(now - moved).count());
            // Taken before the picture is compared, so a standstill that has not ended by the last
            // look counts as well.
            stood = std::max<int>(stood, passed);
            // A colour outside the film's greys, such as black, which gives -8, is no picture of
            // it: the standstill goes on through it.
            if (frame < 0 || frame >= kFrames || frame == before)
                continue;
            // The shorter way round the 200 greys, from -100 to 99. From 198 to 3 it is (3 - 198 +
            // 300) % 200 - 100 = 5 pictures on; from 100 to 90 it is -10, which makes 400 ms back.
            const int step = (frame - before + kFrames * 3 / 2) % kFrames - kFrames / 2;
            if (before >= 0) {
                // Five pictures are 200 ms of film. If 40 ms have passed, that is 160 ms ahead at
                // normal speed, and 140 ms at 1.5.
                ahead = std::max<int>(ahead, step * kFrameMs - static_cast<int>(static_cast<float>(passed) * speed));
                back = std::max<int>(back, -step * kFrameMs);
            }
            before = frame;
            moved = now;
        }
    }

    std::atomic<bool> is_over_ = false;
    // Declared last: the thread starts in the constructor and uses the members above, which must
    // be ready by then.
    std::thread thread_;
};

void Measure(CPlayerInterface& player, desktop::Desktop& screen, const std::string& name)
{
    struct Moment {
        const char* name;
        const char* quality;
        int place;  // where the viewer goes before; -1: stays
        int played; // ms before the change
        float speed;
    };
    // The order matters: a round starts in QUIBO_SD and each moment asks for the other quality, so
    // every change is a real one.
    constexpr Moment kMoments[] = {{"begun", "QUIBO_HD", -1, 0, 1},
                                   {"down", "QUIBO_SD", -1, 4000, 1},
                                   {"jumped", "QUIBO_HD", 100'000, 1000, 1},
                                   {"fast", "QUIBO_SD", -1, 4000, 1.5},
                                   {"up", "QUIBO_HD", -1, 4000, 1}};
    std::vector<double> took;
    int stands = 0, skips = 0;
    for (int round = 0; round < kRounds; ++round) {
        player.PlayEpisodeOfDrama("1001", 1, 1, {}, {}, 0, 1, "QUIBO_SD");
        for (const Moment& moment : kMoments) {
            player.SetSpeed(moment.speed, 1);
            if (moment.place > 0)
                player.SeekTo(moment.place);
            const int begin = player.GetTime();
            // The state alone is not enough; the position must have moved on as well, so that the
            // film really runs before anything is timed.
            Theatre::WaitUntil([&] { return player.GetPlayState() == PLAY_STATE_PLAYING && player.GetTime() > begin; });
            desktop::RunFor(moment.played);
            const RECT window = platform::GetWindowRect(player.GetHWND());
            // Starts to look before the change and stays until the end of this pass, so the three
            // seconds after the change count too. Any spot within the picture will do, as all of
            // it has one grey.
            const Audience audience(screen, {window.left + 200, window.top + 300}, moment.speed);
            const std::uint64_t start = utility::time::GetTickCountInMS();
            player.ChangeResolution(moment.quality, 0, 1);
            Theatre::WaitUntil([&] { return player.GetCurrentDefinition() == moment.quality; });
            took.push_back(static_cast<double>(utility::time::GetTickCountInMS() - start) / 1000);
            desktop::RunFor(3000);
            std::fprintf(stderr, "%-8s %-7s %5.1f s  stood %5d ms  ahead %5d ms  back %5d ms\n", name.c_str(),
                         moment.name, took.back(), audience.stood.load(), audience.ahead.load(), audience.back.load());
            stands = std::max<int>(stands, audience.stood);
            skips = std::max<int>({skips, audience.ahead, audience.back});
        }
        player.ClosePlayer();
        desktop::RunFor(1000);
    }
    std::ranges::sort(took);
    // Two rounds of five moments give ten times; this is the sixth of them in order. The stands
    // and skips are the worst of all ten.
    bench::Print((name + "_quality_s").c_str(), took[took.size() / 2], "s");
    bench::Print((name + "_quality_longest_s").c_str(), took.back(), "s");
    bench::Print((name + "_picture_stands_ms").c_str(), stands, "ms");
    bench::Print((name + "_film_skips_ms").c_str(), skips, "ms");
}

void MeasureAll()
{
    const bench::PrivateFolders folders;
    Theatre::Run([&](CPlayerInterface& player, desktop::Desktop& screen, StandIn& service) {
        for (const Quality& quality : kQualities)
            MakeFilm(service.Folder() / "files", quality);
        // Opened once, after the films are made and before the first one plays; both forms go
        // through the same line.
        OpenLine(service);
        for (const auto& [name, form] : {std::pair{"pieces", ".m3u8"}, {"whole", ".mkv"}}) {
            Serve(service, form);
            Measure(player, screen, name);
        }
    });
}

} // namespace

// Being defined in the program itself, this takes the place of the C library's connect, for the
// libraries that it loads as well. IPv4 connections to the service's port are turned to the line,
// and the rest go where they were meant to.
extern "C" int connect(int socket, const sockaddr* address, socklen_t size)
{
    if (line_port != 0 && address->sa_family == AF_INET &&
        reinterpret_cast<const sockaddr_in*>(address)->sin_port == service_port)
        return Connect(socket, line_port);
    return static_cast<int>(syscall(SYS_connect, socket, address, size));
}

int main(int count, char** arguments)
{
    if (count > 1)
        megabits = std::atoi(arguments[1]);
    MeasureAll();
    std::_Exit(0); // its threads still run
}
