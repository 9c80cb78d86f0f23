/*
 * Declares the row for one season's downloads, which hands removing and adding on to its owner.
 * Once built, it takes SetTaskData first; ShowSize can then replace the total with sizes from
 * disk.
 */
#pragma once

#include <functional>
#include <map>
#include <vector>

#include "ZQClient/ui/download/DownloadRowBox.h"

// The finished downloads of one season; opened, it has a row for each episode.
class CHDownloadedBox : public CDownloadRowBox {
public:
    struct Commands {
        // Gets all tasks of the season from the row's own button, or a single one from an episode
        // row.
        std::function<void(const std::vector<channel::DownloadTask>& tasks)> remove;
        std::function<void(const channel::DownloadedAlbumStruct& season)> add; // by a member
    };

    explicit CHDownloadedBox(Commands commands) : commands_(std::move(commands)) {}

    bool CustomInit() override;
    void SetTaskData(const channel::DownloadedAlbumStruct& season);
    void ShowSize(const std::map<std::string, std::int64_t>& on_disk); // bytes, by local path
    const channel::DownloadedAlbumStruct& GetSeason() const { return season_; }
    void ShowEpisodeList(bool open);
    // The visible fold button is the open state itself, so no second flag can disagree with it.
    // False until the skin is built.
    bool IsOpen() const { return fold_ && fold_->IsOwnVisible(); }

private:
    Commands commands_;
    channel::DownloadedAlbumStruct season_;

    ui::HBox* list_parent_ = nullptr;
    ui::VBox* list_ = nullptr;
    ui::Label* title_ = nullptr;
    ui::Label* tag_ = nullptr;
    ui::Label* size_ = nullptr;
    ui::Button* expand_ = nullptr;
    ui::Button* fold_ = nullptr;
};
