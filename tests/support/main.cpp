#define DOCTEST_CONFIG_IMPLEMENT
#include <doctest/doctest.h>
#include <sanitizer/lsan_interface.h>

#include <cstdlib>
#include <filesystem>
#include <iostream>

// Plugins of other libraries stay loaded, or the leak report could not tell whose leaks it names.
extern "C" int dlclose(void*)
{
    return 0;
}

namespace {

// User folders of this process's own, so that no test reads or changes those of the person who runs it.
class PrivateUserFolders {
public:
    PrivateUserFolders()
    {
        char folder[] = "/tmp/vemo-test-XXXXXX";
        if (!mkdtemp(folder))
            std::abort();
        folder_ = folder;
        setenv("HOME", folder, 1);
        for (const auto& [name, below] : {std::pair{"XDG_CONFIG_HOME", "config"},
                                          {"XDG_DATA_HOME", "data"},
                                          {"XDG_CACHE_HOME", "cache"},
                                          {"XDG_STATE_HOME", "state"},
                                          {"XDG_RUNTIME_DIR", "run"}}) {
            std::filesystem::create_directories(folder_ / below);
            setenv(name, (folder_ / below).c_str(), 1);
        }
        std::filesystem::permissions(folder_ / "run", std::filesystem::perms::owner_all);
    }
    ~PrivateUserFolders()
    {
        std::error_code ignored;
        std::filesystem::remove_all(folder_, ignored);
    }

private:
    std::filesystem::path folder_;
};

} // namespace

int main(int argc, char** argv)
{
    // A test's desktop only replaces these: adding one would move the environment under the threads that read it.
    for (const char* name : {"DISPLAY", "DBUS_SESSION_BUS_ADDRESS"})
        setenv(name, "", 1);
    setenv("XMODIFIERS", "@im=vemo-test", 1); // tests/desktop/InputMethod.h
    doctest::Context context(argc, argv);
    if (const char* test_case = std::getenv("VEMO_TEST_CASE")) { // of ./test NAME CASE
        context.addFilter("test-case", test_case);
        unsetenv("VEMO_TEST_CASE"); // a test may start itself with another case
    }
    int result = 0;
    {
        PrivateUserFolders folders;
        result = context.run();
    }
    std::cout.flush();
#ifdef __SANITIZE_ADDRESS__
    __lsan_do_leak_check();
#endif
    // As the client ends: its threads still run, and the libraries must not be taken from under them.
    std::_Exit(result);
}
