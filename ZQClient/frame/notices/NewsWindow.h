#pragma once

#include "ZQClient/data/env/News.h"
#include "ZQClient/ui/windows/DialogWindow.h"

// A news picture. A click on it follows its link: to a page outside, to the membership, or into a series or a film.
class CNewsWindow : public CDialogWindow {
public:
    CNewsWindow(std::wstring picture, env::news::NewsItem item);

    std::wstring GetSkinFile() const override { return L"NewsUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientNewsUI"; }

protected:
    void InitWindow() override;
    void OnOpened() override;
    void Place(const ui::UiRect& below) override;

private:
    enum class Jump { Outside, VipCharge, Drama, Movie, None };
    static Jump KindOfJump(const std::string& link);

    void OnImageClicked();
    void JumpToVipCharge();
    void JumpToAlbum();
    void ReportClickAndEnd();

    const std::wstring picture_;
    const env::news::NewsItem item_;
    const Jump jump_;
};
