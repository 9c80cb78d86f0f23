#pragma once

#include <functional>
#include <memory>
#include <string>

namespace ui {

class Box;
class Control;
class Window;
class XmlDocument;

// Makes a program's own control for an element name that the toolkit does not know, or gives none.
using CreateControlCallback = std::function<Control*(const std::wstring& name)>;

// Turns a layout file, or its text, into controls, window settings and entries of the theme. It reads its text once and
// can then build any number of fresh trees.
class XmlBuilder {
public:
    XmlBuilder();
    ~XmlBuilder();

    // xml: a text that begins with "<", or a file of the theme; empty: what was loaded before. The result is the first
    // control of the layout, which belongs to the parent, or to the caller where there is none.
    Control* Create(const std::wstring& xml, CreateControlCallback callback = {}, Window* window = nullptr,
                    Control* parent = nullptr);
    Control* CreateFromDocument(CreateControlCallback callback, Window* window = nullptr, Control* parent = nullptr);

    // A new control of one of the toolkit's own elements, or none.
    static Control* CreateControlByClass(const std::wstring& name);

private:
    class Build;

    std::unique_ptr<XmlDocument> document_;
    CreateControlCallback callback_;
};

} // namespace ui
