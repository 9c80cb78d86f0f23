#pragma once

#include <cstdint>
#include <string>

#include "uikit/controls/CheckBox.h"

// The heart of a title: selected while that is among the viewer's favourites. A click asks the service, and the box
// changes with the answer. It asks anew when another viewer signs in. Layout files call it CollectCheckBox; who builds
// them decides which kind it is.
class BaseCollectCheckBox : public ui::CheckBox {
public:
    explicit BaseCollectCheckBox(bool restyle_after_change);
    std::wstring GetType() const override { return L"CollectCheckBox"; }

    // Without a title the box hides, and for who is not signed in too.
    void SetCollectState(const std::string& content_id, int category, bool selected);
    void RefreshCollectState(); // asks the service

    void Selected(bool selected, bool notify = false) override; // the viewer clicked

protected:
    virtual void UpdateStyle() {}
    virtual void AfterCollectChanged(bool /*collected*/) {}
    const std::string& GetContentId() const { return content_id_; }

private:
    bool HasContent() const { return !content_id_.empty() && category_ >= 0; }
    void ShowState(bool selected);
    void OpenLogin();
    // It may come when the box has got another title.
    void OnChangeResponse(const std::string& answer, const std::string& content_id, bool collected);
    void OnIsCollectedResponse(const std::string& answer);

    std::string content_id_;
    std::string changing_id_; // the title of the last click, until the answer; it can't be clicked meanwhile
    int category_ = -1;
    bool restyles_;
    nbase::WeakCallbackFlag question_; // what the service is asked about this title and viewer
};

// With a caption, and the heart beside it.
class MainFrameCollectCheckBox : public BaseCollectCheckBox {
public:
    using BaseCollectCheckBox::BaseCollectCheckBox;
    void SetPos(ui::UiRect rect) override;

protected:
    void UpdateStyle() override;
};

// Only the heart, on a recommended title of the player, which hears of each change.
class RecommendCollectCheckBox : public BaseCollectCheckBox {
public:
    using BaseCollectCheckBox::BaseCollectCheckBox;

protected:
    void AfterCollectChanged(bool collected) override;
};
