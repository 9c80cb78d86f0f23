#pragma once

#include "uikit/controls/Box.h"

namespace ui {

// Shows the content of another layout file, built when the box stands in its window.
class ChildBox : public Box {
public:
    ChildBox() = default;

    std::wstring GetType() const override { return L"ChildBox"; }
    void SetAttribute(const std::wstring& name, const std::wstring& value) override;
    void SetXmlFile(const std::wstring& file) { file_ = file; }
    void Init() override;

private:
    std::wstring file_;
    Control* content_ = nullptr; // what the last Init built; a child
};

} // namespace ui
