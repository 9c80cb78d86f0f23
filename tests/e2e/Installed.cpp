/*
 * Installs the client into a prefix and uses it as a desktop would: by name on the path, and
 * through its desktop entry with a film. First the installed files and their permissions are
 * checked, then the service configuration is moved from the user's file to the installation's, and
 * last the client runs and the libraries it has loaded are examined.
 */
#include <sys/stat.h>

#include "tests/e2e/Films.h"
#include "tests/support/Packages.h"
#include "utility/String.h"

using namespace packages;

TEST_CASE("The installed client runs by its name on the path, with nothing of the source tree or the build")
{
    e2e::Viewer viewer;
    // Under this mask new folders get no rights for others, for example 0700 in place of 0777. The
    // installation has to set its own all the same. The mask is put back at once, since it holds
    // for the whole process.
    const mode_t mask = umask(077);
    const e2e::Installation installation;
    umask(mask);
    const Path prefix = installation.Prefix();
    for (const char* folder : {"", "bin", "lib/vemo", "lib/vemo/resources", "share/icons/hicolor/scalable/apps"})
        CHECK_MESSAGE((status(prefix / folder).permissions() & std::filesystem::perms::others_exec) !=
                          std::filesystem::perms::none,
                      std::string(folder));
    for (const char* file :
         {"VemoClient", "VemoSimplePlayer", "VemoService", "Tindrel", "libutility.so", "libplayer.so"})
        CHECK_MESSAGE(is_regular_file(prefix / "lib/vemo" / file), std::string(file));
    CHECK(RunTool({"desktop-file-validate", prefix / "share/applications/vemo.desktop"}) == 0);
    CHECK(exists(prefix / "share/icons/hicolor/scalable/apps/vemo.svg"));
    CHECK(e2e::Program("VemoService", {}).WaitForEnd(30000) == 0);
    // A link here would lead out of the installation.
    CHECK_FALSE(is_symlink(prefix / "lib/vemo/resources"));

    // The operator's file, where the operator puts it. A stand-in of an earlier day has left this viewer its own.
    const Path users = Path(std::getenv("XDG_CONFIG_HOME")) / "vemo/service.json";
    viewer.service.Control("state"); // this process has read it too
    std::string service = ReadFile(users);
    // The user's file now names port 1, while the installation's file keeps the real port under
    // another host name. The posters awaited below therefore show which of the two the client has
    // followed.
    WriteFile(users, R"({"api_host": "127.0.0.1:1"})");
    utility::string::replace_all(service, "127.0.0.1:", "localhost:");
    WriteFile(prefix / "lib/vemo/config/service.json", service);

    const std::string path = "PATH=" + (prefix / "bin").string() + ":/usr/bin";
    // Starting in the root folder with a short path keeps relative files and other folders on the
    // path from helping the client.
    e2e::Program client("/usr/bin/env", {"--chdir=/", path, "vemo"});
    REQUIRE(viewer.reader.Find("poster", 60000));
    // The maps file lists each library loaded into the process. The player must come from the
    // prefix, and nothing from the folder of this test's own program.
    const std::string loaded = ReadFile("/proc/" + std::to_string(client.Id()) + "/maps");
    CHECK(loaded.find((prefix / "lib/vemo/libplayer.so").string()) != std::string::npos);
    CHECK(loaded.find(std::filesystem::read_symlink("/proc/self/exe").parent_path()) == std::string::npos);

    // What a file manager does with a film that is opened.
    const Path film = Path(std::getenv("HOME")) / R"(12" and 7" singles -- live.mkv)";
    // One flat colour for 60 seconds, which can be recognized on the screen.
    REQUIRE(RunTool({"ffmpeg", "-v", "error", "-f", "lavfi", "-i", "color=0x20C040:s=640x360:d=60", film}) == 0);
    REQUIRE(RunTool({path, "gio", "launch", prefix / "share/applications/vemo.desktop", film}) == 0);
    CHECK(e2e::WaitUntil([&] { return e2e::Shows(viewer, 0x20C040); }, 60000));
}
