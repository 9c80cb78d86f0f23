#pragma once

#include "ZQClient/ui/cards/AlbumBox.h"

// The cards of what was watched. A click goes on where the viewer stopped.

// A wide poster for one record of the history.
class CHistoryRecordBox : public CAlbumBox {
public:
    CHistoryRecordBox() { SetCornerFont(L"system_bold_14"); }

    void SetHistoryAlbumData(const channel::HistoryAlbumStruct& record);
    const channel::HistoryAlbumStruct& GetRecord() const { return record_; }

protected:
    virtual void ShowTexts() = 0;
    std::string GetPosterUrlSuffix() const override;
    std::wstring GetPosterFolder() const override;
    std::wstring GetPercentage() const;

    channel::HistoryAlbumStruct record_;
};

// In the full history window.
class CHistoryAlbumBox : public CHistoryRecordBox {
public:
    static constexpr ui::CSize kSize{225, 177};

    bool CustomInit() override;
    void SetItemSize(ui::CSize) override {}

private:
    void ShowTexts() override;
    bool OnPlayClicked();
};

// In the personal centre: as large as the page says, and with a button that deletes its record.
class CHistoryModuleAlbumBox : public CHistoryRecordBox {
public:
    static constexpr int kUnderCover = 38; // the least that its texts need

    bool CustomInit() override;
    void Clear() override;
    void SetItemSize(ui::CSize size) override;
    void AttachClick(const ui::EventCallback& callback) override;

private:
    void ShowTexts() override;
    void FitTitle();
    void ShowDeleteButton(bool show);
    void OnDeleteClicked();

    ui::ButtonBox* title_box_ = nullptr;
    ui::Label* name_ = nullptr;
    ui::Label* episode_ = nullptr;
    ui::Button* watched_ = nullptr;
    ui::Button* delete_ = nullptr;
    ui::HBox* corner_ = nullptr;
};

// A line of the top bar's drop-downs, also for a favourite.
class CHSmallAlbumBox : public CAlbumBox {
public:
    static constexpr ui::CSize kSize{268, 76};
    static constexpr double kNoProgress = -1;

    CHSmallAlbumBox() { SetCornerFont(L"system_bold_10"); }

    bool CustomInit() override;
    void SetItemSize(ui::CSize) override {}
    void AttachClick(const ui::EventCallback& callback) override;

    // The text id, if any, stands in place of the album's subtitle. Watched: from 0 to 1.
    void SetHistoryData(const channel::AlbumStruct& album, const std::wstring& text_id, double watched);
    void SetSingleLine();
    bool OnPlayClicked() { return OnClick(); }

private:
    std::string GetPosterUrlSuffix() const override;
    std::string GetPosterCacheSuffix() const override { return "smallhistory"; }

    ui::HBox* progress_box_ = nullptr;
    ui::Control* progress_ = nullptr;
};
