/*
 * Checks that text passes between this program and others through the clipboard and the selection,
 * with xsel as the other side. This thread has to handle window events while xsel asks for text,
 * so Run leaves the reading and the waiting to two threads of their own.
 */
#include <doctest/doctest.h>

#include <cstdio>
#include <fstream>
#include <thread>

#include "tests/platform/TestWindow.h"

using namespace platform;
using desktop::WaitUntil;

namespace {

// Another program, in the way that desktop programs do it: large texts in pieces.
std::string Run(const std::string& command)
{
    std::string output;
    std::thread reader([&] {
        FILE* pipe = popen(command.c_str(), "r");
        char bytes[4096];
        for (std::size_t size; (size = std::fread(bytes, 1, sizeof bytes, pipe)) > 0;)
            output.append(bytes, size);
        pclose(pipe);
    });
    bool done = false;
    // A join in the calling thread would block it, and xsel would wait for text that only that
    // thread can hand over.
    std::thread waiter([&] {
        reader.join();
        done = true;
    });
    WaitUntil([&] { return done; }, 20000); // we have to answer meanwhile
    // The output belongs to the reader until this returns.
    waiter.join();
    return output;
}

} // namespace

TEST_CASE("text goes to other programs and comes from them")
{
    TheDesktop();
    OpenDisplay();
    // Holds only while nothing on this desktop has set the clipboard before.
    CHECK(GetClipboardText().empty());
    SetClipboardText(L"Жили-были 中文");
    CHECK(GetClipboardText() == L"Жили-были 中文");
    CHECK(Run("xsel --clipboard --output") == "Жили-были 中文");

    SetSelectedText(L"selected");
    CHECK(Run("xsel --primary --output") == "selected");
    Run("printf elsewhere | xsel --primary --input");
    CHECK(WaitUntil([] { return GetSelectedText() == L"elsewhere"; }));
    // The selection has changed hands meanwhile, which must leave the clipboard as it was.
    CHECK(GetClipboardText() == L"Жили-были 中文");

    const std::string file = std::string(std::getenv("HOME")) + "/text";
    const std::string large(3000000, 'x');
    // The last letter takes two bytes in UTF-8 but counts as one character, so 3000001 are
    // expected. It shows that the end of the text came through whole.
    std::ofstream(file) << large << "é";
    Run("xsel --clipboard --input <" + file);
    std::wstring got; // the program goes on in the background
    CHECK(WaitUntil([&] {
        got = GetClipboardText();
        return got.size() == large.size() + 1;
    }));
    CHECK(got.back() == L'é');
}
