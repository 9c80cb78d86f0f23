#pragma once

#include "tests/soak/Run.h"

// The steps of a storm that are more than a hand; the table in Storm.cpp says how often each comes.
namespace soak {

// What others do meanwhile.
void UsePhone(Run& run, Dice& dice);
void ChangeMembership(Run& run, Dice& dice);
void WatchElsewhere(Run& run, Dice& dice);
void WatchByPhone(Run& run, const std::string& film, int episode, int seconds); // this client does not play it

// Scenes, in which two things meet. All else is well, and each begins with the main window alone.
void BuyWithInterruption(Run& run, Dice& dice);
void LeaveFilmToPhone(Run& run, Dice& dice);
void ChooseLostQuality(Run& run, Dice& dice);
void SleepInFilm(Run& run, Dice& dice);
void SendBadPictures(Run& run, Dice& dice);

} // namespace soak
