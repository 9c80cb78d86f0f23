#pragma once

#include <cstdint>

#include "ZQClient/ui/player/DanmuTracks.h"
#include "uikit/controls/Control.h"

// Bullet comments, flying across the upper half of the picture against the direction of reading. It is as large as the
// picture and takes no mouse. Between the positions that the engine tells it keeps the film's time itself.
class CDanmuBox : public ui::Control {
public:
    CDanmuBox();
    std::wstring GetType() const override { return L"DanmuBox"; }

    void Add(const channel::DanmuMap& comments);
    void Clear();

    void SetPosition(int position_ms);
    void SetPlaying(bool playing);
    void SetRate(float rate) { rate_ = rate; }

    std::vector<ui::UiRect> GetPlaces() const; // of those in flight

    void SetPos(ui::UiRect rect) override;
    void SetVisible(bool visible) override;

protected:
    void PaintText(ui::IRenderContext& context) override;

private:
    ui::UiRect PlaceOf(const CDanmuTracks::Flight& flight) const;
    void Change(const std::function<void()>& change); // and paints where they were and are
    void JumpToFilm();
    void UpdateTimer();
    void Step();

    CDanmuTracks tracks_;
    int first_lane_top_ = 0;
    bool is_playing_ = false;
    float rate_ = 1;
    int told_ms_ = 0; // by the engine
    double time_ms_ = 0;
    double lag_ms_ = 0; // behind the engine; made up for without a jump
    std::uint64_t last_step_ = 0;
    nbase::WeakCallbackFlag timer_;
};
