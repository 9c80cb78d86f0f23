#pragma once

#include "tests/soak/Run.h"

// What must hold in a calm. Each begins and ends with the main window alone, and throws what is wrong.
namespace soak {

void CloseWindows(Run& run); // by mouse, all but the main window
void UseSettings(Run& run);
void RefreshPage(Run& run);

void CompareAccount(Run& run);
std::string MemberUntil(Run& run, const std::string& name); // as the service has it; empty for who is no member
void VisitShop(Run& run);
void CheckOrders(Run& run);

void CheckDownloads(Run& run);
void GoOn(Run& run);
void PlayFilm(Run& run);

} // namespace soak
