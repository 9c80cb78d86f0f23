#pragma once

#include "ZQClient/data/channel/DramaDetailStruct.h"
#include "ZQClient/ui/cards/AlbumBox.h"

class RecommendCollectCheckBox;

// The cards beside the player. A click plays the title in place of the one that plays.
class CPlayerAlbumBox : public CAlbumBox {
protected:
    CPlayerAlbumBox() { load_only_in_window_ = false; }
    template <class Drama>
    void ShowDrama(const Drama& drama, const std::string& picture);
    void BindPlayClick();
    virtual bool CanPlay() const { return true; }
};

// What the service recommends beside the title: a poster, with the place in a rank list or else the introduction.
class CVRecommendAlbumBox : public CPlayerAlbumBox {
public:
    CVRecommendAlbumBox() { SetCornerFont(L"system_bold_12"); }
    bool CustomInit() override;
    void SetRecommendData(const channel::LikeDramaStruct& drama);

protected:
    std::string GetPosterUrlSuffix() const override;

private:
    ui::HBox* rank_info_box_ = nullptr;
    CRankStrip rank_;
    ui::Label* introduction_ = nullptr;
    RecommendCollectCheckBox* collect_ = nullptr;
};

// Another season or part: a small card for a row of two. That of the title that plays says so and takes no clicks.
class CVRelateAlbumBox : public CPlayerAlbumBox {
public:
    CVRelateAlbumBox() { SetCornerFont(L"system_bold_10"); }
    bool CustomInit() override;
    using CPlayerAlbumBox::SetAlbumData;
    virtual void SetAlbumData(const channel::RefDramaStruct& drama, bool is_current);

protected:
    std::string GetPosterUrlSuffix() const override;
    bool CanPlay() const override { return !is_current_; }

    ui::LabelBox* cur_playing_ = nullptr;

private:
    bool is_current_ = false;
};

// The same as a wide card, with the number of episodes.
class CHRelateAlbumBox : public CVRelateAlbumBox {
public:
    bool CustomInit() override;
    using CPlayerAlbumBox::SetAlbumData;
    void SetAlbumData(const channel::RefDramaStruct& drama, bool is_current) override;

private:
    ui::Label* episode_count_ = nullptr;
};
