#pragma once

#include <string>
#include <vector>

#include "ZQClient/data/channel/DownloadTask.h"
#include "ZQClient/frame/account/ModuleWindow.h"
#include "ZQClient/frame/browse/PageLoad.h"
#include "uikit/controls/Button.h"
#include "uikit/controls/ListBox.h"

// The personal centre's list of finished downloads, by season.
class CDownloadedTaskWindow : public CModuleWindow {
public:
    std::wstring GetSkinFile() const override { return L"DownloadedTaskUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientDownloadedTaskUI"; }

    void Refresh(bool, bool) override { LoadDownloadTask(); }
    void OnSignedIn() override { LoadDownloadTask(); }
    void OnNewDownloadTask() override { LoadDownloadTask(); }
    void OnSignedOut() override { BuildDownloadedList({}); }

protected:
    void InitWindow() override;

private:
    using Tasks = std::vector<channel::DownloadTask>;

    void LoadDownloadTask();
    void BuildDownloadedList(Tasks tasks);
    void ShowSizes();
    void Delete(Tasks tasks);
    void OpenDownloadWindow(const channel::DownloadedAlbumStruct& season);

    Tasks tasks_;
    CPageLoad details_;

    ui::ListBox* list_ = nullptr;
    ui::VBox* empty_box_ = nullptr;
    ui::Button* delete_all_ = nullptr;
};
