/*
 * Declares the row of one episode, which plays by itself but leaves deleting to the callback from
 * its creator.
 */
#pragma once

#include <functional>

#include "ZQClient/ui/download/DownloadRowBox.h"

// One downloaded episode, to play or to delete.
class CHDownloadedItem : public CDownloadRowBox {
public:
    // CHDownloadedBox multiplies this by the number of rows to get the height of its open list.
    static constexpr int kHeight = 48;

    explicit CHDownloadedItem(std::function<void()> remove) : remove_(std::move(remove)) {}

    bool CustomInit() override;
    void SetTaskData(const channel::DownloadTask& task);

private:
    void OnPlayClicked() const;

    std::function<void()> remove_; // confirmed
    channel::DownloadTask task_;
    ui::Label* title_ = nullptr;
    ui::Label* size_ = nullptr;
};
