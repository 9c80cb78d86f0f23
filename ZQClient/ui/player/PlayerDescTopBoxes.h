#pragma once

#include "ZQClient/data/channel/DramaDetailStruct.h"
#include "ZQClient/ui/cards/CustomBaseBox.h"
#include "ZQClient/ui/windows/WantedPicture.h"
#include "uikit/controls/Button.h"

// The head of the introduction: poster, title, score, year and kind.
class CPlayerShortDescTopBox : public CCustomBaseBox {
public:
    bool CustomInit() override;
    virtual void SetAlbumData(const channel::DramaDetailStruct& detail);

protected:
    bool BuildHead(const std::wstring& file, std::initializer_list<SkinPart> more = {});

private:
    void ShowPoster(const std::wstring& path);

    ui::Control* poster_ = nullptr;
    ui::Control* placeholder_ = nullptr;
    ui::Label* title_ = nullptr;
    ui::Label* tags_ = nullptr;
    ui::Label* score_ = nullptr;
    CWantedPicture wanted_poster_;
};

// The head of the side bar: the same, with the beginning of the introduction and the button that opens the rest.
class CPlayerSelectorTopBox : public CPlayerShortDescTopBox {
public:
    bool CustomInit() override;
    void SetAlbumData(const channel::DramaDetailStruct& detail) override;
    void SetShortDesc(const std::wstring& text); // only its first characters show
    void Reset();

private:
    ui::Label* short_desc_ = nullptr;
};

// "2031 / Drama / Mystery"
std::wstring FormatYearAndTags(const channel::DramaDetailStruct& detail);
