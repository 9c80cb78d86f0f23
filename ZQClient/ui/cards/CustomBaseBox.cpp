/*
 * Gives cards and rows their common life: Init builds the content once, BuildSkin loads the layout
 * and fills the caller's control pointers, and the source fields travel from page to row to card
 * through CopyContext. GetSource adds the title only to the copy it returns.
 */
#include "ZQClient/ui/cards/CustomBaseBox.h"

#include "uikit/automation/UIAProvider.h"
#include "uikit/core/WindowImplBase.h"
#include "utility/String.h"

namespace {

// For the screen reader: a picture is called what stands with it. Where the keyboard passes the title by, the whole
// card is, so that its buttons are told from those of the next one.
void NameParts(ui::Box& card)
{
    ui::Control* title = card.FindSubControl(L"title");
    if (!title)
        title = card.FindSubControl(L"name");
    if (!title)
        return;
    if (ui::Control* poster = card.FindSubControl(L"poster"))
        poster->GetUIAProvider()->SetLabelledBy(*title);
    if (!title->IsKeyboardEnabled())
        card.GetUIAProvider()->SetLabelledBy(*title);
}

} // namespace

CCustomBaseBox::CCustomBaseBox() : ui::Box(std::make_unique<ui::VLayout>()) {}

void CCustomBaseBox::Init()
{
    ui::Box::Init();
    // Init may run again; a finished skin is kept, while a failed one gets another try.
    if (!is_built_)
        CustomInit();
}

void CCustomBaseBox::Clear()
{
    // The section and its prefix are not reset here, so whoever reuses the box for another section
    // must set them.
    source_.channel.clear();
    source_.channelPrefix.clear();
    source_.page.clear();
    source_group_.clear();
    source_location_ = 0;
}

void CCustomBaseBox::ShowLeaving(bool leaving)
{
    SetAlpha(leaving ? 80 : 255);
    SetEnabled(!leaving);
}

void CCustomBaseBox::CopyContext(const CCustomBaseBox& from)
{
    source_ = from.source_;
    source_group_ = from.source_group_;
    source_location_ = from.source_location_;
}

PlaySourceInfo CCustomBaseBox::GetSource(const std::wstring& title) const
{
    PlaySourceInfo source = source_;
    source.title = utility::string::ws2s(title);
    return source;
}

bool CCustomBaseBox::BuildSkin(const std::wstring& file, std::initializer_list<SkinPart> parts,
                               ui::CreateControlCallback create)
{
    auto* window = dynamic_cast<ui::WindowImplBase*>(GetWindow());
    if (!create && window)
        create = window->ToWeakCallback([window](const std::wstring& name) { return window->CreateControl(name); });

    ui::Box* skin = ui::UiResources::CreateBoxFromXml(file, create);
    // The order matters: the skin is added before its parts are sought, and a missing required
    // part makes the whole build fail.
    is_built_ = skin && Add(skin) && FindParts(skin, parts);
    if (!is_built_) {
        // The callers' pointers are reset before RemoveAll, so none is left pointing at a removed
        // control.
        for (const SkinPart& part : parts)
            part.find(nullptr);
        RemoveAll();
        return false;
    }
    NameParts(*this);
    return true;
}
