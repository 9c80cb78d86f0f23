#pragma once

#include <chrono>
#include <cstdint>
#include <map>

#include "ZQClient/frame/account/ModuleWindow.h"
#include "ZQClient/frame/download/DownloadScheduler.h"
#include "uikit/controls/Button.h"
#include "uikit/controls/ListBox.h"

class CHDownloadingBox;

// The personal centre's list of unfinished downloads. They run for as long as this window exists, seen or not.
class CDownloadingTaskWindow : public CModuleWindow {
public:
    CDownloadingTaskWindow();

    std::wstring GetSkinFile() const override { return L"DownloadingTaskUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientDownloadingTaskUI"; }

    void Refresh(bool, bool) override { LoadDownloadTask(); }
    void OnNewDownloadTask() override { LoadDownloadTask(); }
    void OnSignedOut() override { scheduler_.Clear(); }

protected:
    void InitWindow() override;
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    using Entry = CDownloadScheduler::Entry;

    void LoadDownloadTask();
    void AddBox(Entry& entry);
    void RemoveBox(Entry& entry);
    void UpdateBox(Entry& entry);
    void UpdateTools();
    void ShowSpeed();

    CDownloadScheduler scheduler_;
    std::map<const Entry*, CHDownloadingBox*> boxes_;
    const Entry* measured_ = nullptr; // whose speed shows
    std::int64_t measured_bytes_ = 0; // that it had received
    std::chrono::steady_clock::time_point measured_at_;

    ui::ListBox* list_ = nullptr;
    ui::VBox* empty_box_ = nullptr;
    ui::Button* start_all_ = nullptr;
    ui::Button* pause_all_ = nullptr;
    ui::Button* delete_all_ = nullptr;
};
