#pragma once

#include "uikit/controls/Box.h"

// Words or tabs side by side that go on in the next line where the room ends: layout files call it FlowBox. With
// height="auto" it is as high as its lines. "childmargin" is the gap in a line, "linegap" that between lines; with
// hanging="true" the further lines begin under the second child.
class CFlowBox : public ui::Box {
public:
    CFlowBox();
    std::wstring GetType() const override { return L"FlowBox"; }

    int GetHeightAt(int width) const;
    ui::CSize EstimateSize(ui::CSize available) override;
};
