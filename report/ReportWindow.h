#pragma once

#include "uikit/core/WindowImplBase.h"

// Says what has happened and where the files about it lie. The program ends with it.
class ReportWindow : public ui::WindowImplBaseSysCmdCloseThis {
public:
    static constexpr wchar_t kClassName[] = L"ZQClientReportUI";
    static constexpr UINT kComeForward = WM_APP + 100; // from another process: the viewer has asked for it again
    static constexpr UINT kGiveWay = kComeForward + 1; // the same: there is a newer crash to tell of

    enum Occasion { Crash, Feedback, Silence }; // the last: the running client does not answer a second start

    ReportWindow(Occasion occasion, std::wstring place) : occasion_(occasion), place_(std::move(place)) {}

    std::wstring GetSkinFolder() const override { return L"report"; }
    std::wstring GetSkinFile() const override { return L"ReportUI.xml"; }
    std::wstring GetWindowClassName() const override { return kClassName; }

protected:
    void InitWindow() override;
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    void OnFinalMessage(HWND window) override;

private:
    Occasion occasion_;
    std::wstring place_;
};
