#pragma once

#include <atk/atk.h>
#include <memory>
#include <string>
#include <vector>

#include "uikit/core/Geometry.h"

namespace ui {

// Answers for one object on the accessibility bus. The object outlives it when an assistive program still holds it.
class AccessibleNode {
public:
    virtual ~AccessibleNode() = default;

    virtual std::wstring GetName() const = 0;
    virtual std::wstring GetId() const { return {}; }
    virtual std::wstring GetDescription() const { return {}; }
    virtual AtkRole GetRole() const = 0;
    virtual std::vector<AtkStateType> GetStates() const { return {}; }

    virtual AtkObject* GetParent() const { return nullptr; }
    virtual int GetIndexInParent() const { return -1; }
    virtual int GetChildCount() const { return 0; }
    virtual AtkObject* GetChild(int) const { return nullptr; }

    virtual UiRect GetBounds() const { return {}; } // on the screen
    virtual AtkObject* GetChildAt(CPoint) const { return nullptr; }
    virtual void TakeFocus() {}

    virtual std::vector<const char*> GetActions() const { return {}; }
    virtual void DoAction(const char*) {}

    virtual std::wstring GetText() const { return {}; }
    virtual void SetText(const std::wstring&) {}
    virtual std::wstring GetTextToEdit() const { return GetText(); } // a password itself; never handed out
    virtual int GetCaret() const { return 0; }
    struct Selection {
        int start = 0;
        int end = 0;
    };
    virtual Selection GetSelection() const { return {}; } // of the text; nothing is selected where it begins and ends
    virtual void Select(Selection) {}

    struct Range {
        double value = 0;
        double low = 0;
        double high = 0;
    };
    virtual Range GetRange() const { return {}; }
    virtual void SetRangeValue(double) {}

    virtual AtkObject* GetSelected() const { return nullptr; } // the child
    virtual bool SelectChild(int) { return false; }
};

// Which of the bus's interfaces an object has beside its place on the screen.
enum AccessibleInterface : unsigned {
    kHasActions = 1,
    kHasText = 2,
    kHasEditableText = 4,
    kHasRange = 8,
    kHasSelection = 16,
    kIsWindow = 32,
};

AtkObject* MakeAccessible(std::unique_ptr<AccessibleNode> node, unsigned interfaces);
// What the object stood for is gone; releases the maker's reference.
void ReleaseAccessible(AtkObject* object);

} // namespace ui
