#include <sys/stat.h>

#include "tests/support/Packages.h"

using namespace packages;

TEST_CASE("The installed client runs by its name on the path, with nothing of the source tree or the build")
{
    e2e::Viewer viewer;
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
    CHECK_FALSE(is_symlink(prefix / "lib/vemo/resources"));

    // The operator's file, where the operator puts it.
    const Path users = Path(std::getenv("XDG_CONFIG_HOME")) / "vemo/service.json";
    viewer.service.Control("state"); // this process has read it too
    rename(users, prefix / "lib/vemo/config/service.json");

    e2e::Program client("/usr/bin/env", {"--chdir=/", "PATH=" + (prefix / "bin").string() + ":/usr/bin", "vemo"});
    REQUIRE(viewer.reader.Find("poster", 60000));
    const std::string loaded = ReadFile("/proc/" + std::to_string(client.Id()) + "/maps");
    CHECK(loaded.find((prefix / "lib/vemo/libplayer.so").string()) != std::string::npos);
    CHECK(loaded.find(std::filesystem::read_symlink("/proc/self/exe").parent_path()) == std::string::npos);
}
