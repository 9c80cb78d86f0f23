#pragma once

#include "uikit/controls/ListBox.h"

namespace ui {

class TreeView;

// An item of a tree: it can be folded, which hides everything below it. A click folds and unfolds.
class TreeNode : public ListContainerElement {
public:
    std::wstring GetType() const override { return L"TreeNode"; }
    UIAControlProvider* GetUIAProvider() override;

    // Nodes are added from the top down: what lies below the new one follows afterwards.
    bool AddChildNode(TreeNode* node) { return AddChildNodeAt(node, nodes_.size()); }
    bool AddChildNodeAt(TreeNode* node, std::size_t index);
    std::size_t GetChildNodeCount() const { return nodes_.size(); }
    std::size_t GetDescendantNodeCount() const;

    bool IsExpand() const { return expanded_; }
    void SetExpand(bool expand, bool trigger = false);
    virtual bool OnClickItem(EventArgs* event);

    bool IsVisible() const override;
    void SetInternVisible(bool value) override;

protected:
    UiRect GetTextRect() const override; // as far in as the controls inside the node

private:
    friend class TreeView;
    void TellVisibility();

    int depth_ = -1;
    bool expanded_ = true;
    TreeView* tree_ = nullptr;
    TreeNode* parent_node_ = nullptr;
    std::vector<TreeNode*> nodes_; // belong to the tree's list
};

// Shows the nodes as one list, each further in than the one above it. Only nodes are shown, and they stay.
class TreeView : public ListBox {
public:
    TreeView();
    ~TreeView() override;

    std::wstring GetType() const override { return L"TreeView"; }
    void SetAttribute(const std::wstring& name, const std::wstring& value) override;

    TreeNode* GetRootNode() const { return root_.get(); } // never seen
    int GetIndent() const { return indent_; }

    using ListBox::SetWindow;
    void SetWindow(Window* window, Box* parent, bool init = true) override;

    // Nodes come in through the nodes. Other controls are kept, and not shown.
    bool Add(Control* control) override;
    bool AddAt(Control* control, std::size_t index) override;
    bool Remove(Control*) override { return true; }
    bool RemoveAt(std::size_t) override { return true; }
    void RemoveAll() override {}

private:
    friend class TreeNode;
    bool InsertNode(TreeNode* node, std::size_t index) { return ListBox::AddAt(node, index); }

    std::unique_ptr<TreeNode> root_;
    std::vector<std::unique_ptr<Control>> strangers_;
    int indent_ = 0;
};

} // namespace ui
