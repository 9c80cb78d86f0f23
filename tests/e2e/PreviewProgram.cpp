#include <doctest/doctest.h>

#include <csignal>

#include "tests/e2e/Previews.h"

namespace {

// Within a moment, in which a film's clock and lights go on.
bool Moves(e2e::Viewer& viewer, const RECT& picture, int milliseconds)
{
    const std::vector<std::uint32_t> before = viewer.screen.Look(picture).pixels;
    return e2e::WaitUntil([&] { return viewer.screen.Look(picture).pixels != before; }, milliseconds);
}

// Whoever has inherited it may be slow to take its number back.
bool Runs(pid_t process)
{
    std::error_code error;
    return !std::filesystem::read_symlink("/proc/" + std::to_string(process) + "/exe", error).empty();
}

// A client whose preview program shows the film of the first poster.
struct Previewing {
    Previewing()
    {
        REQUIRE_FALSE(posters.empty());
        film = e2e::RestOnPoster(viewer, posters[0]);
        picture = e2e::WaitForPreview(viewer, film);
        REQUIRE(picture);
        program = e2e::PreviewProgramOf(client);
        REQUIRE(program);
    }

    e2e::Viewer viewer;
    e2e::Client client;
    const std::vector<POINT> posters = e2e::PostersOfFirstRow(viewer);
    e2e::Film film;
    std::optional<RECT> picture;
    pid_t program = 0;
};

} // namespace

TEST_CASE_FIXTURE(Previewing, "The picture comes from the preview program, and from the client once that is killed")
{
    CHECK(viewer.reader.Find("mute"));
    CHECK(Moves(viewer, *picture, 20000));

    kill(program, SIGSTOP);
    CHECK(e2e::WaitUntil([&] { return !Moves(viewer, *picture, 1500); }, 10000));

    kill(program, SIGKILL);
    CHECK(e2e::WaitUntil([&] { return !e2e::PreviewProgramOf(client) && !viewer.reader.Find("mute", 0); }, 20000));
    CHECK(e2e::WaitForPreview(viewer, film));
    CHECK(Moves(viewer, *picture, 20000));
    CHECK_FALSE(viewer.reader.Find("mute", 0)); // the client's own engine has no sound
    CHECK(e2e::WaitForPreview(viewer, e2e::RestOnPoster(viewer, posters[0])));
}

TEST_CASE_FIXTURE(Previewing, "A preview program that does not answer is replaced, and holds nothing up")
{
    kill(program, SIGSTOP);
    CHECK(e2e::ClosePopup(viewer));
    CHECK(e2e::WaitUntil([&] { return !e2e::HasRibbon(viewer, *picture, film); }));
    CHECK(e2e::WaitForPreview(viewer, e2e::RestOnPoster(viewer, posters[0])));
    CHECK_FALSE(Runs(program));
}

TEST_CASE_FIXTURE(Previewing, "Nothing of the preview program is left when the client is killed")
{
    kill(program, SIGSTOP); // it cannot even end itself
    client.Kill();
    CHECK(e2e::WaitUntil([&] { return !Runs(program); }));
    for (const auto& file : std::filesystem::recursive_directory_iterator(std::getenv("XDG_RUNTIME_DIR")))
        CHECK_FALSE(file.path().filename().string().starts_with("VemoSmpPlayer"));
}
