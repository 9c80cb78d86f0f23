#pragma once

#include <functional>
#include <string>

// Where the click was, for usage events.
enum class DownloadGate { List, Row };

// Runs the action for a member. Anybody else is led to the sign-in or, after a question, to the purchase. Bind weakly.
void PassDownloadGate(DownloadGate place, std::function<void()> action);

void ConfirmDeletion(const std::wstring& question_id, std::function<void()> on_yes);
