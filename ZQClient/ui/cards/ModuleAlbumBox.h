#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "ZQClient/ui/cards/AlbumBox.h"
#include "uikit/controls/CheckBox.h"

// The base of the landscape cards of favourites and reminders, which are not made of an album record.
class CModuleAlbumBox : public CAlbumBox {
public:
    static constexpr int kUnderCover = 35; // the least that its texts need

    CModuleAlbumBox();
    void SetItemSize(ui::CSize size) override;

protected:
    void ShowEntry(const std::string& title, const std::string& cover_url, const AlbumExtraInfo& info);

private:
    std::string GetPosterUrlSuffix() const override;
    std::wstring GetPosterFolder() const override;
};

// One that is ticked by a click while its list is edited, and otherwise plays from where the viewer stopped.
class CTickAlbumBox : public CModuleAlbumBox {
public:
    void SetEditMode(bool on); // its end takes the tick away, without a word
    bool IsTicked() const { return select_ && select_->IsSelected(); }
    void Tick(); // without a word
    std::function<void(bool is_ticked)> on_ticked;

protected:
    bool BuildCard(const std::wstring& file);
    virtual bool Play() = 0;
    // The usage events of playing and of the click name the title by numbers of their own.
    bool Resume(const std::string& content_id, int category, std::int64_t played_id, std::uint64_t clicked_id);

private:
    ui::CheckBox* select_ = nullptr;
};
