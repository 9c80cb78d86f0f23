#include "report/ReportWindow.h"

#include "platform/window/Window.h"
#include "uikit/controls/Button.h"

void ReportWindow::InitWindow()
{
    auto* title = GetRoot()->FindSubControl<ui::Label>(L"title");
    auto* text = GetRoot()->FindSubControl<ui::Label>(L"text");
    auto* place = GetRoot()->FindSubControl<ui::Label>(L"place");
    auto* close = GetRoot()->FindSubControl<ui::Button>(L"close");
    if (!title || !text || !place || !close)
        return;
    constexpr const wchar_t* titles[] = {L"STRID_CRASH_TITLE", L"STRID_LOGS_TITLE", L"STRID_SILENT_TITLE"};
    constexpr const wchar_t* texts[] = {L"STRID_CRASH_TEXT", L"STRID_LOGS_TEXT", L"STRID_SILENT_TEXT"};
    title->SetTextId(titles[occasion_]);
    text->SetTextId(texts[occasion_]);
    place->SetText(L'\u200E' + place_); // or its first slash would stand at its end in Arabic
    if (auto* warning = GetRoot()->FindSubControl<ui::Label>(L"warning"))
        warning->SetVisible(occasion_ == Crash);
    close->AttachClick([this](ui::EventArgs*) { return Close(), true; });
}

LRESULT ReportWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_KEYDOWN && wParam == VK_ESCAPE)
        return Close(), 0;
    if (message == kGiveWay && occasion_ == Crash)
        return Close(), 0;
    if (message == kComeForward)
        platform::SetForegroundWindow(GetHWND());
    return WindowImplBaseSysCmdCloseThis::HandleMessage(message, wParam, lParam);
}

void ReportWindow::OnFinalMessage(HWND window)
{
    platform::PostQuitMessage(0);
    WindowImplBaseSysCmdCloseThis::OnFinalMessage(window);
}
