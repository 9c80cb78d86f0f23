#pragma once

#include <climits>
#include <cstddef>

#include "ZQClient/data/channel/CollectStruct.h"
#include "ZQClient/frame/account/ModuleGrid.h"
#include "ZQClient/frame/account/ServiceModuleWindow.h"
#include "ZQClient/frame/browse/PagedList.h"

// The viewer's favourites, sixty more each time the list is scrolled to its end. Who comes back costs one question,
// however many there are. The personal centre has the list's tools.
class CCollectModuleWindow : public CServiceModuleWindow {
public:
    using CServiceModuleWindow::CServiceModuleWindow;

    void Refresh(bool with_loading_toast, bool with_result_toast) override;
    void SetEditMode(bool on) override;
    int SelectAll() override { return IsBuilt() ? grid_.SelectAll() : 0; }
    void DeleteSelected() override;

    std::wstring GetSkinFile() const override { return L"CollectModuleUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"CollectModuleWindow"; }

protected:
    void InitWindow() override;
    LRESULT OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;

    void Ask(const std::string& token, CPageLoad::Answer on_answer) override;
    bool Fill(const std::string& answer) override;
    void Clear() override;
    bool IsEmpty() const override { return grid_.IsEmpty(); }
    void ShowContent() override;

private:
    struct Favourites : CPages<channel::CollectAlbumStruct> {
        int total = INT_MAX; // in all pages, the least that one of them has said
        std::size_t page_size = 1;

        bool Add(const channel::CollectPageStruct& page);
        bool GoOnWith(const Favourites& known);
        void FindNextPage();
    };

    void StartAnew(int known_total);
    void LoadNextPage();
    void OnDeletionEnded(CModuleGrid::Deletion deletion);

    CModuleGrid grid_{"收藏", CModuleGrid::kTickCardRatio};
    Favourites favourites_;
    Favourites coming_; // until there are enough to take their place
    bool wants_news_ = false;
};
