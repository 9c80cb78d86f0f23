#include "tests/soak/Checks.h"

#include "tests/bench/Measure.h"
#include "tests/e2e/ClientFiles.h"
#include "tests/e2e/StoredHistory.h"

namespace soak {

namespace {

void CheckDatabase(Run&)
{
    Expect(e2e::AskDatabase("SELECT COUNT(*) FROM pragma_integrity_check WHERE integrity_check <> 'ok'") == 0,
           "the database is damaged");
}

void CheckMemory(Run& run)
{
    constexpr int until_warm = 5; // calms; by then the client keeps ready what it shows again and again
    constexpr int most = 60;      // megabytes more
    const auto now = [&] { return static_cast<int>(bench::ResidentMegabytes(run.client->Id())); };
    if (++run.calms <= until_warm)
        run.memory = now();
    const bool is_well =
        e2e::WaitUntil([&] { return now() <= run.memory + most; }, 20000); // what the film had goes late
    run.Say(std::to_string(now()) + " MB");
    Expect(is_well, "the client has grown from " + std::to_string(run.memory) + " to " + std::to_string(now()) + " MB");
}

// A new check is a function and its name here.
constexpr void (*kChecks[])(Run& run) = {
    SpeakEnglish, UseSettings,    RefreshPage, CheckPictures, CheckOrders,   CompareAccount, VisitShop,
    CheckPlaces,  CheckDownloads, GoOn,        PlayFilm,      CheckDatabase, CheckMemory,
};

void Take(Run& run, void (*check)(Run& run))
{
    if (Undisturbed(run, [&] { check(run); }))
        return;
    CloseWindows(run);
    check(run);
}

} // namespace

// Some dialogs go by themselves, too.
bool Undisturbed(Run& run, const std::function<void()>& act)
{
    const auto count = [] { return e2e::CountInLog("INFO", " opens by itself"); };
    const int before = count();
    CloseWindows(run);
    try {
        act();
        return true;
    } catch (const std::exception& wrong) {
        if (count() <= before)
            throw;
        run.Say(std::string("interrupted: ") + wrong.what());
        return false;
    }
}

void CheckAll(Run& run)
{
    run.Say("calm");
    run.ClearUp();
    for (const auto check : kChecks)
        Take(run, check);
    run.ForgetRequests();
}

} // namespace soak
