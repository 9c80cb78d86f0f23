#pragma once

#include <vector>

#include "ZQClient/ui/cards/CustomBaseBox.h"
#include "uikit/controls/Label.h"

namespace login {
struct UserMessage;
}

// The messages of one day under their date, as high as their texts need. This one is the drop-down's.
class CSystemMessageGroupBox : public CCustomBaseBox {
public:
    bool CustomInit() override;
    void ResetContent() override;

    bool SetGroupData(const std::vector<login::UserMessage>& messages);

protected:
    struct Look {
        const wchar_t* file;
        int label_width;
        int above_label;
    };
    virtual Look GetLook() const { return {L"ctx/UserMessageGroupUI.xml", 268, 8}; }

private:
    ui::Label* CreateMessageLabel(const login::UserMessage& message) const;

    ui::Label* message_time_ = nullptr;
    ui::Box* message_list_ = nullptr;
};

// The same in the full window.
class CSystemMessageFullGroupBox : public CSystemMessageGroupBox {
protected:
    Look GetLook() const override { return {L"ctx/UserMessageFullGroupUI.xml", 691, 12}; }
};
