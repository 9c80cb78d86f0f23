#pragma once

#include "uikit/controls/Button.h"

// Offers to skip the opening titles while they run, and the next episode from the credits on.
class CPlayerSkipTip : public ui::HBox {
public:
    struct Marks { // 0: there is none
        int intro_start_ms = 0;
        int intro_end_ms = 0;
        int credits_start_ms = 0;
        int next_episode = 0; // its number

        bool operator==(const Marks&) const = default;
    };

    std::wstring GetType() const override { return L"PlayerSkipTip"; }

    bool Attach(); // once, when the layout stands. False when the layout lacks something.
    void SetMarks(const Marks& marks);
    void SetPosition(int position_ms);
    void SetAllowed(bool allowed);

private:
    enum Offer { OFFER_INTRO = 0, OFFER_NEXT = 1, OFFER_NONE = 2 }; // the first two as EpisodeListAction has them

    Offer FindOffer() const;
    void Update();
    void OnSkip();

    ui::Label* text_ = nullptr;
    ui::Button* skip_ = nullptr;

    Marks marks_;
    int position_ms_ = 0;
    bool is_allowed_ = true;
    Offer offer_ = OFFER_NONE;
    Offer declined_ = OFFER_NONE;
};
