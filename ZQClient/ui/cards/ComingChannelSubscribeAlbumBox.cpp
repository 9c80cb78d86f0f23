/*
 * Builds the wide card of an upcoming title and derives its measures from the width alone.
 * CustomInit finds the controls and wires the mouse and the buttons; SetAlbumData does nothing
 * until that has succeeded. A record is split there: the common fields go to the base card, the
 * reminder state to buttons_, and the trailer's address with its ticks stays here for the hover
 * handler. ShowPoster passes one picture file to both the poster and the ground behind the card.
 */
#include "ZQClient/ui/cards/ComingChannelSubscribeAlbumBox.h"

#include "ZQClient/net/NetManager.h"
#include "ZQClient/ui/EpisodeTexts.h"
#include "ZQClient/ui/cards/PreviewOwner.h"
#include "uikit/core/Window.h"
#include "uikit/render/Image.h"
#include "uikit/render/RenderContext.h"
#include "utility/String.h"
#include "utility/Time.h"

using utility::string::s2ws;

namespace {

constexpr int kWidestNarrowCard = 1150;
constexpr int kWidestSmallCard = 740; // in the smallest window
constexpr int kHighestLowCard = 280;  // has room for two lines of the introduction
constexpr double kShape = 0.2849162;  // height over width
constexpr double kPosterShape = 0.5625;

// Each row holds attribute lists for one named control. Either narrow or wide is applied, and
// small then goes on top of narrow, so it lists only the differences: a small title gets height 26
// and an 18 point font but keeps the narrow margin.
struct Look {
    const wchar_t* control;
    const wchar_t* narrow;
    const wchar_t* wide;
    const wchar_t* small = L""; // what is not as in a narrow one
};
constexpr Look kLooks[] = {
    {L"album_bk", LR"(padding="16,16,16,16" childmargin="16")", LR"(padding="24,24,24,24" childmargin="24")"},
    {L"title", LR"(height="28" margin="0,0,0,0" font="system_bold_20")",
     LR"(height="36" margin="0,13,0,0" font="system_bold_24")", LR"(height="26" font="system_bold_18")"},
    {L"tag", LR"(margin="0,10,0,0")", LR"(margin="0,5,0,0")", LR"(margin="0,4,0,0")"},
    {L"desc", LR"(font="system_12" height="60")", LR"(font="system_14" height="66")"},
    {L"up_time_box_bk", LR"(height="70")", LR"(height="96")", LR"(height="56")"},
    {L"up_time_box", LR"(maxwidth="400" padding="16,0,16,0")", LR"(maxwidth="520" padding="24,0,24,0")",
     LR"(padding="12,0,12,0")"},
    {L"up_time_ico", LR"(bkimage="main/ic_date_36.png" width="36" height="36" visible="true")",
     LR"(bkimage="main/ic_date_48.png" width="48" height="48" visible="true")", LR"(visible="false")"},
    {L"up_time", LR"(font="system_bold_18")", LR"(font="system_bold_24")", LR"(font="system_bold_16")"},
    {L"subscribe",
     LR"(width="150" height="30" font="system_bold_12" normalimage="file='main/coming_collect_30_normal.png' corner='8,8,8,8'" )"
     LR"(hotimage="file='main/coming_collect_30_hot.png' corner='8,8,8,8'")",
     LR"(width="190" height="40" font="system_bold_16" normalimage="file='main/coming_collect_40_normal.png' corner='8,8,8,8'" )"
     LR"(hotimage="file='main/coming_collect_40_hot.png' corner='8,8,8,8'")",
     LR"(width="112")"},
    {L"un_subscribe",
     LR"(width="150" height="30" font="system_bold_12" normalimage="file='main/coming_collect_30_selected.png' corner='8,8,8,8'")",
     LR"(width="190" height="40" font="system_bold_16" normalimage="file='main/coming_collect_40_selected.png' corner='8,8,8,8'")",
     LR"(width="112")"},
};

std::wstring TagLine(const channel::ComingSoonStruct& record)
{
    // A releaseTime below 1 is left out together with its separator. With 2025 and the tags A and
    // B the line reads "2025 / ", the kind, " / A / B"; the kind is always present, so no
    // separator is left dangling.
    std::wstring line = record.releaseTime >= 1 ? std::to_wstring(record.releaseTime) + L" / " : L"";
    line += TextOf(record.category == 0 ? L"STRID_FILM" : L"STRID_TV_SHOW");
    for (const channel::TagStruct& tag : record.tagList)
        line += L" / " + s2ws(tag.name);
    return line;
}

} // namespace

// The card's ground: the middle band of the poster, so soft that only its colours are left.
class CComingChannelSubscribeAlbumBox::Ground : public ui::HBox {
public:
    void ShowPicture(const std::wstring& path)
    {
        using Effect = ui::ImageInfo::Effect;
        // The picture may become ready after this call, so the callback asks for another paint
        // then. It is weak because the ground may be gone by that time.
        const auto repaint = ToWeakCallback([this] { Invalidate(); });
        picture_ = path.empty() ? nullptr : ui::UiResources::GetImage(path, 64, 32, repaint, Effect::Colours);
        Invalidate();
    }

protected:
    void PaintBkImage(ui::IRenderContext& context) override
    {
        // Until the picture is ready nothing is drawn; the callback given in ShowPicture brings
        // the paint that shows it.
        if (!picture_ || !picture_->IsReady())
            return;
        const int height = picture_->GetHeight();
        // The source is the middle half of the height: of a picture 32 high, rows 8 to 24 are
        // stretched over the whole card.
        context.DrawImage(paint_rect_, picture_->GetFrameBitmap(0), picture_->HasAlpha(), item_rect_,
                          {0, height / 4, picture_->GetWidth(), height * 3 / 4});
    }

private:
    std::shared_ptr<ui::ImageInfo> picture_;
};

bool CComingChannelSubscribeAlbumBox::CustomInit()
{
    ui::Button* subscribe = nullptr;
    ui::Button* un_subscribe = nullptr;
    // Because this maker is passed, BuildSkin does not turn to the window's own; PosterGround is
    // the one name it answers.
    const auto create = [](const std::wstring& name) { return name == L"PosterGround" ? new Ground : nullptr; };
    if (!BuildSkin(L"ctx/ComingChannelSubscribeAlbumUI.xml",
                   {{L"poster", poster_},
                    {L"default_poster_image", placeholder_, SkinPart::Optional},
                    {L"title", title_},
                    {L"desc", desc_},
                    {L"album_bk", album_bk_},
                    {L"tag", tag_},
                    {L"up_time", up_time_},
                    {L"sub_count", sub_count_},
                    {L"subscribe", subscribe},
                    {L"un_subscribe", un_subscribe}},
                   create))
        return false;
    load_only_in_window_ = false;
    BindPlayClick();
    When(*poster_, ui::EventType::MouseHover, [this] { OnPosterMouseHover(); });
    When(*poster_, ui::EventType::MouseLeave, [this] { OnPosterMouseLeave(); });
    // The count's label is written through this callback, which is why SetAlbumData passes
    // reserveNum to buttons_ and never touches the label.
    buttons_.show_count = [this](const std::wstring& text) { sub_count_->SetText(text); };
    buttons_.Attach(subscribe, un_subscribe, [this] { ReportContentClick(*this, GetContent()); });
    return true;
}

void CComingChannelSubscribeAlbumBox::SetFixedWidth(int width, bool arrange, bool need_dpi_scale)
{
    CAlbumBox::SetFixedWidth(width, arrange, need_dpi_scale);
    // A width of zero or less reaches the base but leaves the height and all the looks as they
    // were.
    if (width <= 0)
        return;
    // The fraction is cut off: a width of 1000 gives a height of 284.
    const int height = static_cast<int>(width * kShape);
    SetFixedHeight(height);
    // Before the build only the width and height are kept. The looks need a call after it, since
    // CustomInit does not apply them.
    if (!IsBuilt())
        return;
    const bool is_wide = width > kWidestNarrowCard;
    const bool is_small = width <= kWidestSmallCard;
    for (const Look& look : kLooks)
        if (auto* control = FindSubControl<ui::Control>(look.control)) {
            control->ApplyAttributeList(is_wide ? look.wide : look.narrow);
            if (is_small)
                control->ApplyAttributeList(look.small);
        }
    // This must follow the loop, which has just set the height of desc to 60 or 66. A width of 986
    // gives height 280 and a shortened text; 987 gives 281 and keeps the 60. A small card has room
    // for a single line.
    if (height <= kHighestLowCard)
        desc_->SetFixedHeight(is_small ? 18 : 35);
    // The 48 and 32 are the upper and lower padding of album_bk in kLooks and must change with it.
    // At width 1000 the poster is 284 - 32 = 252 high, so 252 / 0.5625 = 448 wide. The max keeps a
    // very low card from getting a negative width.
    poster_->SetFixedWidth(static_cast<int>(std::max(height - (is_wide ? 48 : 32), 0) / kPosterShape));
}

void CComingChannelSubscribeAlbumBox::SetAlbumData(const channel::ComingSoonStruct& record, std::uint64_t load_ticks)
{
    if (!IsBuilt())
        return;
    media_url_ = record.mediaUrl;
    load_ticks_ = load_ticks;
    // The introduction travels as the subtitle, and the upright cover stands in when there is no
    // horizontal one.
    SetAlbumData({.id = record.id,
                  .category = record.category,
                  .title = record.title,
                  .subTitle = record.introduction,
                  .imageUrl = record.coverHorizontalUrl.empty() ? record.coverVerticalUrl : record.coverHorizontalUrl});
    tag_->SetText(TagLine(record));
    up_time_->SetText(record.onlineTime.empty() ? TextOf(L"STRID_SUBSCRIBE_ONLINE_DATE") : s2ws(record.onlineTime));
    buttons_.Show(GetContent(), record.reserved, record.reserveNum);
    HandlePosterImage();
}

void CComingChannelSubscribeAlbumBox::Clear()
{
    CAlbumBox::Clear();
    media_url_.clear();
    if (!IsBuilt())
        return;
    // The ground, the tag line, the date and the buttons belong to this card, so they are emptied
    // here after the base has done its part. The emptied media_url_ also keeps a hover from
    // starting the former title's trailer.
    album_bk_->ShowPicture({});
    for (ui::Label* label : {tag_, up_time_})
        label->SetText({});
    buttons_.Show({}, false);
}

std::string CComingChannelSubscribeAlbumBox::GetPosterUrlSuffix() const
{
    return BuildImageThumbnailSuffix("jpg", 640, 360);
}

void CComingChannelSubscribeAlbumBox::ShowPoster(const std::wstring& path)
{
    CAlbumBox::ShowPoster(path);
    album_bk_->ShowPicture(path);
}

void CComingChannelSubscribeAlbumBox::OnPosterMouseHover()
{
    auto* owner = dynamic_cast<CPreviewOwner*>(GetWindow());
    // The address counts as usable for kPreviewAddressLife after the service gave it. A card that
    // has stood longer shows no trailer until SetAlbumData brings a new record and new ticks.
    const bool is_fresh = utility::time::GetTickCountInMS() - load_ticks_ <= kPreviewAddressLife;
    if (owner && album_.id != 0 && !media_url_.empty() && is_fresh)
        owner->PreviewDrama(poster_, {.url = media_url_, .kind = PREVIEW_COMING_SOON});
}

void CComingChannelSubscribeAlbumBox::OnPosterMouseLeave()
{
    if (auto* owner = dynamic_cast<CPreviewOwner*>(GetWindow()))
        owner->StopPreviewIfLeft();
}
