#pragma once

#include <functional>

#include "tests/e2e/Films.h"
#include "tests/soak/Run.h"

// What must hold in a calm. Each begins and ends with the main window alone, and throws what is wrong.
namespace soak {

void CloseWindows(Run& run); // by mouse, all but the main window
// Closes them, and acts. False when that went wrong and a dialog had come by itself, which may have taken a click.
bool Undisturbed(Run& run, const std::function<void()>& act);
void SpeakLanguage(Run& run, const std::string& code); // it starts anew, if the viewer can choose
void SpeakEnglish(Run& run);                           // as all that reads words expects
void UseSettings(Run& run);
void RefreshPage(Run& run);
void CheckPictures(Run& run);

void CompareAccount(Run& run);
std::string MemberUntil(Run& run, const std::string& name); // as the service has it; empty for who is no member
void VisitShop(Run& run);
void CheckOrders(Run& run);

void CheckPlaces(Run& run);
void CheckDownloads(Run& run);
void GoOn(Run& run);
void PlayFilm(Run& run);
e2e::Film BeginFilm(Run& run);                   // the first of the first page
int SeePlaying(Run& run, const e2e::Film& film); // until it has moved on; tells from where

} // namespace soak
