#include "tests/update-service/Machine.h"

using namespace packages;

TEST_CASE("The service is installed, started, stopped and deleted through systemd")
{
    Machine machine;
    const Path calls = machine.folder / "calls";
    const Path unit = machine.program.parent_path() / "vemo-video-service.service";
    const auto run = [&](const char* command) { return machine.Start(command)->WaitForEnd(Machine::kPatience); };

    // Nobody answers for systemd.
    CHECK(run("--install") == 1);
    CHECK(machine.HasSaid("\ninstall zqtv service failed.\n"));
    CHECK_FALSE(exists(unit));

    machine.StartMock("org.freedesktop.systemd1", SYSTEMD_TEMPLATE, R"({"calls": ")" + calls.string() + "\"}");
    CHECK(run("--delete") == 0);
    CHECK(machine.HasSaid(
        "ZQTVService::Stop ZQTV Video Service Stop OpenService failed=2 (No such file or directory)\n"));
    CHECK(machine.HasSaid(
        "ZQTVService::Delete ZQTV Video Service Delete OpenService Fail=2 (No such file or directory)\n"));

    // Who can change the program, or exchange it, would decide what runs with full rights.
    for (const Path& place : {machine.program, machine.program.parent_path()}) {
        permissions(place, std::filesystem::perms::others_write, std::filesystem::perm_options::add);
        CHECK(run("--install") == 1);
        CHECK(machine.HasSaid("users can change "));
        permissions(place, std::filesystem::perms::others_write, std::filesystem::perm_options::remove);
    }
    CHECK_FALSE(exists(calls));

    CHECK(run("--install") == 0);
    CHECK(ReadFile(calls) == "enabled\nactive\n");
    // It looks for the program too; a line that it does not know is only a remark of its.
    CHECK(RunTool({"sh", "-c", "systemd-analyze verify \"$0\" > \"$1\" 2>&1", unit, machine.folder / "remarks"}) == 0);
    CHECK(ReadFile(machine.folder / "remarks") == "");

    CHECK(run("--install") == 1); // it runs already
    CHECK(machine.HasSaid("ZQTV Video Service Start StartService failed="));

    CHECK(run("--delete") == 0);
    CHECK(ReadFile(calls) == "enabled\nactive\ndeactivating\ninactive\ndisabled\n");
    CHECK_FALSE(exists(unit));
}

TEST_CASE("Started by hand the service says so and ends")
{
    Machine machine;
    CHECK(machine.Start()->WaitForEnd(Machine::kPatience) == 0);
    CHECK(machine.HasSaid("main Run ZQTV Service failed."));
}
