#pragma once

#include <functional>

#include "ZQClient/ui/download/DownloadRowBox.h"
#include "uikit/controls/Slider.h"

// One unfinished download: how far it is, how fast it goes or why it stands. It shows and asks; it decides nothing.
class CHDownloadingBox : public CDownloadRowBox {
public:
    struct Commands {
        std::function<void()> start; // by a member
        std::function<void()> pause;
        std::function<void()> remove; // confirmed
    };

    explicit CHDownloadingBox(Commands commands) : commands_(std::move(commands)) {}

    bool CustomInit() override;
    void UpdateProgress(const channel::DownloadProgress& progress);
    void ShowSpeed(std::int64_t bytes_per_second);

private:
    Commands commands_;
    std::string cover_;
    bool is_running_ = false;

    ui::Label* title_ = nullptr;
    ui::Label* speed_ = nullptr;
    ui::Label* size_ = nullptr;
    ui::Slider* bar_ = nullptr;
    ui::Button* start_ = nullptr;
    ui::Button* pause_ = nullptr;
};
