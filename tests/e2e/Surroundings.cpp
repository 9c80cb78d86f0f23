/*
 * Starts the client in unusual surroundings, a Turkish locale and a home folder with an awkward
 * name, and checks that a stored sign-in still works. Both are set up through environment
 * variables that the client inherits, so they must be set before it starts and put back for later
 * tests in this process.
 */
#include <map>

#include "tests/e2e/AccountSteps.h"
#include "tests/e2e/Films.h"
#include "tests/e2e/SignIn.h"

using namespace e2e;

TEST_CASE("In Turkey, where the small letter of I is not i, a viewer stays signed in")
{
    const std::string locales = std::string(std::getenv("HOME")) + "/locales";
    std::filesystem::create_directories(locales);
    // Builds the locale in the test's own folder, since the system need not have it. LOCPATH then
    // tells the C library where to look.
    REQUIRE(std::system(("localedef -i tr_TR -f UTF-8 " + locales + "/tr_TR.UTF-8").c_str()) == 0);
    setenv("LOCPATH", locales.c_str(), 1);
    setenv("LC_ALL", "tr_TR.UTF-8", 1);
    Viewer viewer;
    SignIn(viewer);
    Client client;
    CHECK(GetsSignedIn(viewer));
    for (const char* name : {"LOCPATH", "LC_ALL"})
        unsetenv(name);
}

TEST_CASE("A home folder may have any name, also a long one")
{
    // Quotes, a space, a percent sign, # and ? each mean something in command lines or addresses.
    // The 200 letters stay below the usual limit of 255 for one name.
    const std::string home = std::getenv("HOME") + ("/a \"home\" = 50%25 #1?/" + std::string(200, 'x'));
    std::map<const char*, std::string> usual;
    for (const char* name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_STATE_HOME"}) {
        usual[name] = std::getenv(name);
        std::filesystem::create_directories(home + "/" + name);
        setenv(name, (home + "/" + name).c_str(), 1);
    }
    // This process has read the stand-in's certificate already, or does so for the tests behind this one.
    const std::string standin = usual["XDG_DATA_HOME"] + "/vemo-standin";
    std::filesystem::create_directories(standin);
    std::filesystem::create_directory_symlink(standin, home + "/XDG_DATA_HOME/vemo-standin");
    {
        // The block ends the client and the viewer before the variables are put back.
        Viewer viewer;
        SignIn(viewer);
        // Shows that the new folders are really in use; otherwise the rest would pass without
        // testing them.
        CHECK(std::filesystem::exists(home + "/XDG_DATA_HOME/vemo/zqclient.db"));
        Client client;
        CHECK(GetsSignedIn(viewer));
        CHECK(WaitForPicture(viewer, ClickFirstPoster(viewer)));
    }
    for (const auto& [name, value] : usual)
        setenv(name, value.c_str(), 1);
}
