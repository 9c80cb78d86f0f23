/*
 * Fills a box from a layout file when Init runs, replacing what the last run built.
 */
#include "uikit/controls/ChildBox.h"

#include "uikit/core/UiResources.h"
#include "uikit/core/WindowImplBase.h"

namespace ui {

void ChildBox::SetAttribute(const std::wstring& name, const std::wstring& value)
{
    if (name == L"xmlfile")
        SetXmlFile(value);
    else
        Box::SetAttribute(name, value);
}

void ChildBox::Init()
{
    if (file_.empty())
        return;
    // content_ may have left the box since, so it is removed only while it is still a child.
    if (HasItem(content_))
        Remove(content_);

    CreateControlCallback create;
    if (auto* window = dynamic_cast<WindowImplBase*>(window_))
        create = [window](const std::wstring& name) { return window->CreateControl(name); };
    content_ = UiResources::CreateBoxFromXml(file_, create);
    // A file that yields nothing leaves the box empty, other children included.
    if (content_)
        Add(content_);
    else
        RemoveAll();
}

} // namespace ui
