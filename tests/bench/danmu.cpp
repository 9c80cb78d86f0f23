// What the client takes more, of one core, while forty bullet comments fly.

#include <chrono>
#include <thread>

#include "tests/bench/Measure.h"
#include "tests/e2e/Films.h"

namespace {

double Processor(pid_t program)
{
    constexpr int seconds = 10;
    std::this_thread::sleep_for(std::chrono::seconds(5)); // the controls have gone
    const double before = bench::ProcessorSeconds(program);
    std::this_thread::sleep_for(std::chrono::seconds(seconds));
    return (bench::ProcessorSeconds(program) - before) * 100 / seconds;
}

// Without the side bar one of them needs nine seconds to cross the 1600 pixels.
std::string CommentFile()
{
    std::string comments;
    for (int number = 0; number < 900; ++number)
        comments += R"(,{\"d\": \"that light, )" + std::to_string(number) + R"(\", \"p\": \")" +
                    std::to_string(number * 2 / 9) + R"(,\"})";
    return "[" + comments.substr(1) + "]";
}

} // namespace

int main()
{
    const bench::PrivateFolders folders;
    e2e::Viewer viewer;
    viewer.service.Spoil(
        R"([{"path": "/danmu/5.1-version/realTimeList", "status": 500}, {"path": "/danmu/*", "body": ")" +
        CommentFile() + "\"}]");
    e2e::Client client;
    const e2e::Film film = e2e::ClickFirstPoster(viewer);
    if (film.id.empty() || !e2e::WaitForPicture(viewer, film))
        return 1;
    const auto click = [&](const char* control) { return e2e::ClickInPlayer(viewer, control); };
    if (!click("hide_side_bar_btn"))
        return 1;
    viewer.screen.Key("Right"); // the picture is full of them there
    const double with = Processor(client.Id());
    if (!click("danmu_ctrl") || !click("danmu_ctrl") ||
        !e2e::WaitUntil([&] { return viewer.reader.FindNow("danmu_ctrl").Name() == "Bullet comments: off"; }))
        return 1;
    bench::Print("danmu_cpu_percent", with - Processor(client.Id()), "%");
}
