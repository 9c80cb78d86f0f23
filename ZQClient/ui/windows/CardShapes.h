#pragma once

#include <functional>
#include <memory>

#include "uikit/controls/Box.h"

// The grey shapes of a list that is being loaded. Layout files call it CardShapes. It lays out cards like those that
// will come, and paints only where their pictures and titles will stand. They are not among the window's controls:
// nobody can click, reach or read them.
class CCardShapes : public ui::Control {
public:
    // Adds a row of cards without content to the box, and gives it its height. None while their place is not known.
    using AddRow = std::function<ui::Control*(ui::Box& list)>;

    std::wstring GetType() const override { return L"CardShapes"; }
    void SetRows(AddRow add_row) { add_row_ = std::move(add_row); }

    void SetPos(ui::UiRect rect) override;
    void SetInternVisible(bool value) override;
    void PaintChild(ui::IRenderContext& context, const ui::UiRect& update) override;

private:
    void Come();
    void AddCards();
    void PaintShape(ui::UiRect place, ui::IRenderContext& context, const ui::UiRect& update);

    AddRow add_row_;
    std::unique_ptr<ui::VBox> cards_; // while it shows
    bool is_coming_ = false;
    ui::Control shape_;
};
