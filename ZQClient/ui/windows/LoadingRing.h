#pragma once

#include "uikit/controls/CircleProgress.h"

// The ring that turns while something is being loaded: layout files call it LoadingRing. It costs nothing while it is
// not seen.
class CLoadingRing : public ui::CircleProgress {
public:
    CLoadingRing();
    std::wstring GetType() const override { return L"LoadingRing"; }

protected:
    void PaintStatusImage(ui::IRenderContext& context) override;

private:
    void Turn();

    bool is_growing_ = true;
    bool waits_ = false;
};
