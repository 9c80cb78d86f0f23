/*
 * Starts the gallery as a child process and works it from outside, by what it tells a screen
 * reader and by clicks on the screen. The gallery answers in its own time, so results are polled
 * with Soon or awaited through a listener. The steps build on each other: each page is opened from
 * the one before, and the last step closes the window and expects the process to end with 0.
 */
#include <doctest/doctest.h>

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

#include "tests/desktop/Desktop.h"
#include "tests/desktop/ScreenReader.h"

using desktop::Element;

namespace {

// The gallery as a screen reader meets it: a program of its own.
class Gallery {
public:
    explicit Gallery(const char* page)
    {
        const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "gallery";
        process_ = fork();
        if (process_ == 0) {
            execl(program.c_str(), "gallery", "en", page, nullptr);
            // A gallery that cannot be started ends with 127, which Wait does not give as 0.
            _exit(127);
        }
    }
    ~Gallery()
    {
        // After Wait there is no child left, and kill with 0 would send the signal to the test's
        // own process group.
        if (!process_)
            return;
        kill(process_, SIGTERM);
        waitpid(process_, nullptr, 0);
    }

    // Its result, after it has ended by itself.
    int Wait()
    {
        // Stays -1 if waitpid fails, so that this does not look like a good end.
        int status = -1;
        waitpid(process_, &status, 0);
        process_ = 0;
        // This is the raw status: 0 means an exit with 0, while an exit with 1 reads as 256.
        return status;
    }

private:
    pid_t process_ = 0;
};

// Asks up to 200 times with 20 ms between, so about four seconds and the time that the condition
// itself takes.
template <typename Condition>
bool Soon(Condition condition)
{
    for (int i = 0; i < 200; ++i) {
        if (condition())
            return true;
        usleep(20000);
    }
    return false;
}

} // namespace

TEST_CASE("A screen reader finds the controls of a window and works them")
{
    // The desktop comes before the gallery, which inherits the environment of this process when it
    // is forked.
    static desktop::Desktop screen;
    Gallery gallery("buttons");
    const desktop::ScreenReader reader;

    Element check = reader.Find("check_two", 20000);
    REQUIRE_MESSAGE(check, reader.Tree());
    CHECK(check.Role() == "check box");
    CHECK(check.Text() == "Start Vemo when I sign in");
    CHECK(check.Name() == "Start Vemo when I sign in");
    CHECK_FALSE(check.Has("checked"));
    CHECK(check.Press());
    CHECK(Soon([&] { return check.Has("checked"); }));

    Element anime = reader.Find("radio_two");
    CHECK(anime.Role() == "radio button");
    CHECK(anime.Press());
    // Both buttons are looked at, since choosing one has to clear the other.
    CHECK(Soon([&] { return anime.Has("checked") && !reader.Find("radio_one").Has("checked"); }));

    // What it tells about places is where a viewer clicks.
    const RECT place = reader.Find("bars").Place();
    // The middle of the reported rectangle is clicked with the mouse; were the place wrong, the
    // slider's page would not open.
    screen.Click({(place.left + place.right) / 2, (place.top + place.bottom) / 2});
    Element slider = reader.Find("slider");
    REQUIRE(slider);
    CHECK(slider.Role() == "slider");
    CHECK(slider.Value() == 40);
    CHECK(slider.SetValue(75));
    CHECK(Soon([&] { return slider.Value() == 75; }));

    CHECK(reader.Find("fields").Press());
    CHECK(reader.Find("edit_empty").Name() == "E-mail"); // its hint

    // It remembers what it has asked, and has no eyes for what comes.
    desktop::Listener listener;
    Element address = reader.Find("edit_wrong");
    // Taken before the text changes: the news has to reach one who already holds the element.
    const Element send = reader.Find("send");
    CHECK_FALSE(send.Has("enabled"));
    CHECK(address.SetText("lantern@example.org"));
    CHECK(listener.Hears(send, "enabled", true));
    CHECK(listener.Hears(send, "sensitive", true));
    CHECK(address.SetText("lantern@"));
    CHECK(listener.Hears("Not an e-mail address"));

    // Held across the change of page, so the same element must announce its new name.
    const Element title = reader.Find("title");
    CHECK(reader.Find("lists").Press());
    CHECK(listener.HearsNewName(title));
    CHECK(listener.HearsNewName(title.Window()));
    Element list = reader.Find("list");
    REQUIRE(list);
    CHECK(list.Role() == "list");
    // Required, not just checked, because the third child is used next.
    REQUIRE(list.Children().size() == 11);
    CHECK(list.Children()[2].Press());
    CHECK(listener.Hears(list.Children()[2], "selected", true));
    CHECK(Soon([&] { return list.Selected().Text() == "Bahasa Melayu"; }));

    CHECK(reader.Find("popups").Press());
    CHECK(reader.Find("open_dialog").Press());
    Element dialog_button = reader.Find("dialog_cancel");
    REQUIRE(dialog_button);
    // The dialog is a window of its own beside the gallery's; after Cancel one is left.
    CHECK(reader.Windows().size() == 2);
    CHECK(listener.Hears(dialog_button.Window(), "showing", true));
    CHECK(listener.Hears(dialog_button, "showing", true));
    CHECK(listener.Hears(dialog_button, "focused", true));
    CHECK(listener.HearsNewName(reader.Find("opened")));
    CHECK(dialog_button.Press());
    CHECK(Soon([&] { return reader.Windows().size() == 1; }));

    CHECK(reader.Find("closebtn").Press());
    // Wait also forgets the process, so the destructor sends it no signal.
    CHECK(gallery.Wait() == 0);
}
