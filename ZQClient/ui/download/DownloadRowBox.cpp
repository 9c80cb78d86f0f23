/*
 * Gives the download rows their common parts. A derived row calls BuildRow from its CustomInit
 * with its own skin and height, and HandlePosterImage once it knows the cover; the two formatters
 * are static and need no row.
 */
#include "ZQClient/ui/download/DownloadRowBox.h"

#include <cmath>

#include "ZQClient/core/Language.h"
#include "ZQClient/data/http/PictureLoader.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "uikit/core/TextUtil.h"
#include "utility/String.h"

// With a point, whatever the locale.
std::wstring CDownloadRowBox::FormatSize(std::int64_t bytes)
{
    // Rounds to whole hundredths of a megabyte first, so a carry reaches the front: 13107200 bytes
    // give 1250 and then "12.50M".
    const long long hundredths = std::llround(static_cast<double>(bytes) * 100 / (1024 * 1024));
    return ui::TextUtil::Printf(L"%lld.%02lldM", hundredths / 100, hundredths % 100);
}

std::wstring CDownloadRowBox::FormatTitle(const channel::DownloadTask& task)
{
    return utility::string::s2ws(task.title) + TextOf(L"STRID_DOWNLOAD_TITLE_GAP") + lang::NameEpisode(task.sort);
}

bool CDownloadRowBox::BuildRow(const std::wstring& file, int height, std::initializer_list<SkinPart> parts)
{
    if (!BuildSkin(file, parts))
        return false;
    SetFixedHeight(height);
    auto* root = FindSubControl<ui::HBox>(L"root");
    const auto light = [root](ui::EventArgs* event) {
        return root->SetBkColor(event->type == ui::EventType::MouseEnter ? L"white4" : L""), true;
    };
    // FindControl serves as a walk: the callback returns nullptr, so no control counts as found
    // and the search goes on. Each one visited gets both handlers, so entering a child lights the
    // row too.
    if (root)
        root->FindControl(
            [&light](ui::Control* control) {
                control->AttachEvent(ui::EventType::MouseEnter, light);
                control->AttachEvent(ui::EventType::MouseLeave, light);
                return nullptr;
            },
            0);
    return true;
}

void CDownloadRowBox::HandlePosterImage(const std::string& url)
{
    // The placeholder is hidden only here, when there is a picture to show. Either part may be
    // absent from the skin.
    const auto show = [this](const std::wstring& path) {
        if (auto* poster = FindSubControl<ui::ButtonBox>(L"poster"))
            poster->SetBkImage(path);
        if (ui::Control* placeholder = FindSubControl(L"default_poster_image"))
            placeholder->SetVisible(false);
    };
    wanted_poster_.Load(url, PictureCachePath(url), show, [this] { return DistanceFromView(*this); });
}
