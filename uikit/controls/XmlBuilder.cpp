#include "uikit/controls/XmlBuilder.h"

#include <unordered_map>

#include <glog/logging.h>

#include "platform/window/Window.h"
#include "uikit/controls/Attributes.h"
#include "uikit/controls/ChildBox.h"
#include "uikit/controls/CircleProgress.h"
#include "uikit/controls/Combo.h"
#include "uikit/controls/ListBox.h"
#include "uikit/controls/Progress.h"
#include "uikit/controls/RichEdit.h"
#include "uikit/controls/ScrollBar.h"
#include "uikit/controls/Slider.h"
#include "uikit/controls/TabBox.h"
#include "uikit/controls/TreeView.h"
#include "uikit/controls/VirtualListBox.h"
#include "uikit/controls/VirtualTileBox.h"
#include "uikit/core/TextUtil.h"
#include "uikit/core/UiResources.h"
#include "uikit/core/Window.h"
#include "uikit/render/Font.h"
#include "uikit/xml/XmlDocument.h"

namespace ui {
namespace {

template <typename Type>
Control* New()
{
    return new Type();
}

template <typename Type, typename TypeOfLayout>
Control* NewWithLayout()
{
    return new Type(std::make_unique<TypeOfLayout>());
}

const std::unordered_map<std::wstring_view, Control* (*)()>& ControlTable()
{
    static const std::unordered_map<std::wstring_view, Control* (*)()> table = {
        {L"Box", New<Box>},
        {L"HBox", New<HBox>},
        {L"VBox", New<VBox>},
        {L"TileBox", New<TileBox>},
        {L"ScrollBox", New<ScrollableBox>},
        {L"HScrollBox", New<HScrollableBox>},
        {L"VScrollBox", New<VScrollableBox>},
        {L"TileScrollBox", New<TileScrollableBox>},
        {L"TabBox", New<TabBox>},
        {L"ChildBox", New<ChildBox>},
        {L"ListBox", New<ListBox>},
        {L"HListBox", NewWithLayout<ListBox, HLayout>},
        {L"VListBox", NewWithLayout<ListBox, VLayout>},
        {L"TileListBox", NewWithLayout<ListBox, TileLayout>},
        {L"ListContainerElement", New<ListContainerElement>},
        {L"TreeView", New<TreeView>},
        {L"TreeNode", New<TreeNode>},
        {L"VirtualListBox", New<VirtualListBox>},
        {L"VirtualTileBox", New<VirtualTileBox>},
        {L"Combo", New<Combo>},
        {L"Control", New<Control>},
        {L"Label", New<Label>},
        {L"LabelBox", New<LabelBox>},
        {L"Button", New<Button>},
        {L"ButtonBox", New<ButtonBox>},
        {L"CheckBox", New<CheckBox>},
        {L"CheckBoxBox", New<CheckBoxBox>},
        {L"Option", New<Option>},
        {L"OptionBox", New<OptionBox>},
        {L"ScrollBar", New<ScrollBar>},
        {L"Progress", New<Progress>},
        {L"RichEdit", New<RichEdit>},
        {L"Slider", New<Slider>},
        {L"CircleProgress", New<CircleProgress>},
    };
    return table;
}

// Elements that are entries of a theme or a window, not controls.
bool IsResource(std::wstring_view name)
{
    return name == L"Image" || name == L"FontResource" || name == L"Font" || name == L"Class" || name == L"TextColor";
}

std::wstring Attribute(const XmlNode& node, const wchar_t* name)
{
    std::wstring value;
    node.GetAttributeValueByName(name, value);
    return value;
}

template <typename Apply>
void ForEachAttribute(const XmlNode& node, Apply apply)
{
    for (int i = 0; i < node.GetAttributeCount(); ++i)
        apply(std::wstring(node.GetAttributeName(i)), std::wstring(node.GetAttributeValue(i)));
}

// The part of the monitor's height, within the limits that the window has so far.
void SetHeightPercent(Window& window, const std::wstring& value)
{
    const double percent = std::wcstod(value.c_str(), nullptr);
    window.SetHeightPercent(percent);
    const UiRect work_area = platform::MonitorFromWindow(window.GetHWND()).work_area;
    int height = static_cast<int>(work_area.GetHeight() * percent);
    if (const int most = window.GetMaxInfo().cy)
        height = std::min(height, most);
    if (const int least = window.GetMinInfo().cy)
        height = std::max(height, least);
    window.SetInitSizeIfNoRoot(window.GetInitSize().cx, height, false, false);
}

const AttributeTable<Window>& WindowAttributes()
{
    using W = Window;
    using V = const std::wstring;
    static const AttributeTable<Window> table = {
        {L"size", [](W& w, V& v) { w.SetInitSizeIfNoRoot(ToSize(v).cx, ToSize(v).cy); }},
        {L"heightpercent", SetHeightPercent},
        {L"sizebox", [](W& w, V& v) { w.SetSizeBox(ToRect(v)); }},
        {L"caption", [](W& w, V& v) { w.SetCaptionRect(ToRect(v)); }},
        {L"textid", TextAttribute<&W::SetTextId>},
        {L"roundcorner", [](W& w, V& v) { w.SetRoundCorner(ToSize(v).cx, ToSize(v).cy); }},
        {L"mininfo", [](W& w, V& v) { w.SetMinInfo(ToSize(v).cx, ToSize(v).cy); }},
        {L"maxinfo", [](W& w, V& v) { w.SetMaxInfo(ToSize(v).cx, ToSize(v).cy); }},
        {L"shadowattached", BoolAttribute<&W::SetShadowAttached>},
        {L"shadowimage", TextAttribute<&W::SetShadowImage>},
        {L"shadowcorner", [](W& w, V& v) { w.SetShadowCorner(ToRect(v)); }},
        {L"alphafixcorner", [](W& w, V& v) { w.SetAlphaFixCorner(ToRect(v)); }},
        {L"custom_shadow", [](W& w, V& v) { w.SetAlphaFixCorner(ToRect(v)); }},
        {L"renderalpha", BoolAttribute<&W::SetRenderTransparent>},
    };
    return table;
}

// Colours by name, as far as they are defined before the root's own.
void SetGlobalAttribute(const std::wstring& name, const std::wstring& value)
{
    if (name == L"defaultfontcolor")
        UiResources::SetDefaultTextColor(value);
    else if (name == L"disabledfontcolor")
        UiResources::SetDefaultDisabledColor(value);
    else if (name == L"linkfontcolor")
        UiResources::SetDefaultLinkFontColor(UiResources::GetTextColor(value));
    else if (name == L"linkhoverfontcolor")
        UiResources::SetDefaultLinkHoverFontColor(UiResources::GetTextColor(value));
    else if (name == L"selectedcolor")
        UiResources::SetDefaultSelectedBkColor(UiResources::GetTextColor(value));
}

void ReadFont(const XmlNode& node)
{
    const std::wstring face = Attribute(node, L"name");
    if (face.empty())
        return;
    const std::wstring size = Attribute(node, L"size");
    auto is = [&node](const wchar_t* name) { return ToBool(Attribute(node, name)); };
    UiResources::AddFont(Attribute(node, L"id"), face, size.empty() ? 12 : ToInt(size), is(L"bold"), is(L"underline"),
                         is(L"strikeout"), is(L"italic"), is(L"default"), ToInt(Attribute(node, L"weight")));
}

// All attributes but the name, written as an attribute list; "value" holds such a list itself.
std::wstring ReadClass(const XmlNode& node)
{
    std::wstring list;
    ForEachAttribute(node, [&list](std::wstring name, const std::wstring& value) {
        if (name == L"name")
            return;
        if (name == L"value") {
            list += value;
            return;
        }
        if (name == L"_value")
            name = L"value";
        list += L' ' + name + L"=\"" + value + L'"';
    });
    TextUtil::TrimLeft(list);
    return list;
}

// Fonts belong to the theme only; classes and colours to the window where there is one.
void ReadResource(const XmlNode& node, Window* window)
{
    const std::wstring_view element = node.GetName();
    const std::wstring name = Attribute(node, L"name");
    if (element == L"FontResource" && !window) {
        const std::wstring file = Attribute(node, L"file");
        if (!file.empty())
            FontFiles::Instance()->AddFontResource(file, name);
    } else if (element == L"Font" && !window) {
        ReadFont(node);
    } else if (element == L"Class" && !name.empty()) {
        window ? window->AddClass(name, ReadClass(node)) : UiResources::AddClass(name, ReadClass(node));
    } else if (element == L"TextColor" && !name.empty()) {
        const std::wstring value = Attribute(node, L"value");
        window ? window->AddTextColor(name, value) : UiResources::AddTextColor(name, value);
    }
}

// Applies the attributes to the receiver when the event comes. "./" and a name seek it inside the declaring control.
EventCallback MakeXmlHandler(Control* declaring, const std::wstring& receiver, const std::wstring& attributes)
{
    return declaring->ToWeakCallback([declaring, receiver, attributes](EventArgs*) {
        Control* control = nullptr;
        if (receiver.starts_with(L"./") || receiver.starts_with(L".\\")) {
            if (auto* box = dynamic_cast<Box*>(declaring))
                control = box->FindSubControl(receiver.substr(2));
        } else if (const Window* window = declaring->GetWindow()) {
            control = window->FindControl(receiver);
        }
        if (control)
            control->ApplyAttributeList(attributes);
        return true;
    });
}

void AttachXmlEvents(const XmlNode& node, Control* control)
{
    const bool bubbled = node.GetName() == std::wstring_view(L"BubbledEvent");
    auto* box = dynamic_cast<Box*>(control);
    if (!control || (bubbled && !box))
        return;
    const std::wstring attributes = Attribute(node, L"applyattribute");
    const std::vector<std::wstring> receivers = TextUtil::Split(Attribute(node, L"receiver"), L" ");
    for (const std::wstring& name : TextUtil::Split(Attribute(node, L"type"), L" ")) {
        const EventType type = EventTypeFromName(name);
        for (const std::wstring& receiver : receivers) {
            EventCallback handler = MakeXmlHandler(control, receiver, attributes);
            bubbled ? box->AttachXmlBubbledEvent(type, std::move(handler))
                    : control->AttachXmlEvent(type, std::move(handler));
        }
    }
}

} // namespace

// One run over a document.
class XmlBuilder::Build {
public:
    Build(const CreateControlCallback& callback, Window* window) : callback_(callback), window_(window) {}

    Control* Level(const XmlNode& node, Control* parent)
    {
        Control* first = nullptr;
        for (XmlNode child = node.GetChild(); child.IsValid(); child = child.GetSibling()) {
            const std::wstring name = child.GetName();
            if (IsResource(name))
                continue;
            if (name == L"Include") {
                Include(child, parent);
                continue;
            }
            Control* control = CreateControlByClass(name);
            if (!control && (name == L"Event" || name == L"BubbledEvent")) {
                AttachXmlEvents(child, parent);
                continue;
            }
            if (!control)
                control = UiResources::CreateControlByCallback(name);
            if (!control && callback_)
                control = callback_(name);
            if (!control)
                continue;

            control->SetWindow(window_);
            if (parent && name != L"TreeNode" && !dynamic_cast<Box*>(parent)) {
                LOG(WARNING) << "XmlBuilder::Build: " << TextUtil::UnicodeToMBCS(name)
                             << " in a control that is no box";
                delete control;
                return nullptr;
            }
            if (!Finish(child, name, control, parent))
                continue;
            if (!first)
                first = control;
        }
        return first;
    }

private:
    // Attributes, place in the parent and children, in the order that the kind of control needs. False when the parent
    // did not take the control, which is gone then.
    bool Finish(const XmlNode& node, const std::wstring& name, Control* control, Control* parent)
    {
        const bool edit = name == L"RichEdit";
        const bool tabs = name == L"TabBox";
        if (edit)
            Apply(node, control);
        if (parent && !AddTo(control, parent, name == L"TreeNode")) {
            delete control;
            return false;
        }
        if (tabs)
            Level(node, control);
        if (!edit)
            Apply(node, control);
        if (!tabs && node.HasChildren())
            Level(node, control);
        return true;
    }

    static bool AddTo(Control* control, Control* parent, bool tree_node)
    {
        if (!tree_node)
            return static_cast<Box*>(parent)->Add(control);
        auto* node = dynamic_cast<TreeNode*>(parent);
        if (auto* tree = dynamic_cast<TreeView*>(parent))
            node = tree->GetRootNode();
        return node && node->AddChildNode(static_cast<TreeNode*>(control));
    }

    static void Apply(const XmlNode& node, Control* control)
    {
        ForEachAttribute(node, [control](const std::wstring& name, const std::wstring& value) {
            control->SetAttribute(name, value);
        });
    }

    void Include(const XmlNode& node, Control* parent)
    {
        constexpr int kDeepest = 16; // a file that includes itself ends here
        constexpr int kMostCopies = 1000;
        static int depth = 0;

        const std::wstring source = Attribute(node, L"source");
        std::wstring count = L"1";
        node.GetAttributeValueByName(L"count", count);
        if (source.empty())
            return;
        if (depth >= kDeepest) {
            LOG(ERROR) << "XmlBuilder::Include: too deep: " << TextUtil::UnicodeToMBCS(source);
            return;
        }
        ++depth;
        for (int i = std::min(ToInt(count), kMostCopies); i > 0; --i) {
            Control* control = XmlBuilder().Create(source, callback_, window_, parent);
            if (!parent)
                delete control; // nobody would ever get it
        }
        --depth;
    }

    const CreateControlCallback& callback_;
    Window* window_;
};

XmlBuilder::XmlBuilder() : document_(std::make_unique<XmlDocument>()) {}
XmlBuilder::~XmlBuilder() = default;

Control* XmlBuilder::CreateControlByClass(const std::wstring& name)
{
    auto found = ControlTable().find(name);
    return found == ControlTable().end() ? nullptr : found->second();
}

Control* XmlBuilder::Create(const std::wstring& xml, CreateControlCallback callback, Window* window, Control* parent)
{
    const bool loaded = xml.empty() || (xml.front() == L'<' ? document_->Load(xml) : document_->LoadFromFile(xml));
    if (!loaded) {
        LOG(ERROR) << "XmlBuilder::Create: " << document_->GetLastErrorMessage() << " in "
                   << TextUtil::UnicodeToMBCS(xml.substr(0, 100)) << " at "
                   << TextUtil::UnicodeToMBCS(document_->GetLastErrorLocation());
        return nullptr;
    }
    return CreateFromDocument(std::move(callback), window, parent);
}

Control* XmlBuilder::CreateFromDocument(CreateControlCallback callback, Window* window, Control* parent)
{
    callback_ = std::move(callback);
    const XmlNode root = document_->GetRoot();
    if (!root.IsValid())
        return nullptr;

    const std::wstring_view kind = root.GetName();
    const bool global = kind == L"Global";
    if (window && (global || kind == L"Window")) {
        ForEachAttribute(root, [&](const std::wstring& name, const std::wstring& value) {
            if (global)
                SetGlobalAttribute(name, value);
            else if (window->GetHWND())
                ApplyAttribute(WindowAttributes(), *window, name, value);
        });
        for (XmlNode node = root.GetChild(); node.IsValid(); node = node.GetSibling())
            ReadResource(node, global ? nullptr : window);
    }
    return Build(callback_, window).Level(root, parent);
}

} // namespace ui
