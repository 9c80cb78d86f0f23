#include "uikit/controls/TreeView.h"

#include "uikit/automation/UIAProvider.h"
#include "uikit/controls/Attributes.h"

namespace ui {

// ---- The node

UIAControlProvider* TreeNode::GetUIAProvider()
{
    return MakeUIAProvider<UIATreeNodeProvider>();
}

std::size_t TreeNode::GetDescendantNodeCount() const
{
    std::size_t count = nodes_.size();
    for (const TreeNode* node : nodes_)
        count += node->GetDescendantNodeCount();
    return count;
}

bool TreeNode::AddChildNodeAt(TreeNode* node, std::size_t index)
{
    if (!node || !tree_ || index > nodes_.size())
        return false;
    // Behind this node and everything below its earlier children. The root stands at -1.
    std::size_t place = static_cast<std::size_t>(GetIndex() + 1) + index;
    for (std::size_t i = 0; i < index; ++i)
        place += nodes_[i]->GetDescendantNodeCount();

    nodes_.insert(nodes_.begin() + static_cast<std::ptrdiff_t>(index), node);
    node->depth_ = depth_ + 1;
    node->parent_node_ = this;
    node->tree_ = tree_;
    node->AttachClick(ToWeakCallback([this](EventArgs* event) { return OnClickItem(event); }));

    UiRect padding = GetLayout()->GetPadding();
    if (IsMirror())
        padding = MirrorSides(padding);
    if (parent_node_)
        padding.left += tree_->GetIndent();
    node->GetLayout()->SetPadding(padding, false);
    return tree_->InsertNode(node, place);
}

bool TreeNode::OnClickItem(EventArgs* event)
{
    if (auto* node = dynamic_cast<TreeNode*>(event->sender))
        node->SetExpand(!node->IsExpand(), true);
    return true;
}

void TreeNode::SetExpand(bool expand, bool trigger)
{
    if (expanded_ == expand)
        return;
    expanded_ = expand;
    for (TreeNode* node : nodes_)
        node->TellVisibility();
    if (trigger && !Notify(expand ? EventType::Expand : EventType::Unexpand))
        return;
    if (tree_)
        tree_->Arrange();
}

bool TreeNode::IsVisible() const
{
    return ListContainerElement::IsVisible() &&
           (!parent_node_ || (parent_node_->IsExpand() && parent_node_->IsVisible()));
}

void TreeNode::SetInternVisible(bool value)
{
    Control::SetInternVisible(value);
    for (Control* item : items_)
        item->SetInternVisible(IsVisible());
    for (TreeNode* node : nodes_)
        node->SetInternVisible(visible_ && intern_visible_);
}

UiRect TreeNode::GetTextRect() const
{
    const UiRect padding = GetLayout()->GetPadding();
    UiRect rect = ListContainerElement::GetTextRect();
    rect.left += padding.left;
    rect.right -= padding.right;
    return rect;
}

// To the controls inside this node and the nodes below it.
void TreeNode::TellVisibility()
{
    for (Control* item : items_)
        item->SetInternVisible(IsVisible());
    for (TreeNode* node : nodes_)
        node->TellVisibility();
}

// ---- The tree

TreeView::TreeView() : ListBox(std::make_unique<VLayout>()), root_(std::make_unique<TreeNode>())
{
    root_->tree_ = this;
}

TreeView::~TreeView() = default;

void TreeView::SetAttribute(const std::wstring& name, const std::wstring& value)
{
    if (name == L"indent")
        indent_ = ToInt(value);
    else
        ListBox::SetAttribute(name, value);
}

void TreeView::SetWindow(Window* window, Box* parent, bool init)
{
    ListBox::SetWindow(window, parent, init);
    root_->SetWindow(window, parent, init);
}

bool TreeView::Add(Control* control)
{
    return AddAt(control, 0);
}

bool TreeView::AddAt(Control* control, std::size_t /*index*/)
{
    if (control)
        strangers_.emplace_back(control);
    return true;
}

} // namespace ui
