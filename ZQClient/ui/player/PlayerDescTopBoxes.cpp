/*
 * Fills a poster, a title, a score and a tag line from one drama record, for two panels with
 * different layouts. Each CustomInit loads its own layout through BuildHead, and SetAlbumData then
 * writes the texts and asks for the poster, whose arrival ends in ShowPoster. The selector panel
 * runs the base SetAlbumData first and adds the shortened introduction. Data set before the layout
 * stands is dropped, not kept for later.
 */
#include "ZQClient/ui/player/PlayerDescTopBoxes.h"

#include "ZQClient/data/http/PictureLoader.h"
#include "ZQClient/net/NetManager.h"
#include "ZQClient/ui/EpisodeTexts.h"
#include "utility/String.h"

namespace {
constexpr std::size_t kMostCharacters = 28;
} // namespace

std::wstring FormatYearAndTags(const channel::DramaDetailStruct& detail)
{
    // A year of 0 or less is left out together with its separator, so two tags alone give "Drama /
    // Mystery".
    std::wstring text = detail.year > 0 ? std::to_wstring(detail.year) : L"";
    for (const channel::TagStruct& tag : detail.tagList)
        text += (text.empty() ? L"" : L" / ") + utility::string::s2ws(tag.name);
    return text;
}

bool CPlayerShortDescTopBox::BuildHead(const std::wstring& file, std::initializer_list<SkinPart> more)
{
    return BuildSkin(file, {{L"short_desc_poster", poster_},
                            {L"default_poster_image", placeholder_},
                            {L"short_desc_title", title_},
                            {L"short_desc_tag_text", tags_},
                            {L"short_desc_score_text", score_}}) &&
           FindParts(this, more);
}

bool CPlayerShortDescTopBox::CustomInit()
{
    return BuildHead(L"ctx/PlayerShotDescTopUI.xml");
}

void CPlayerShortDescTopBox::SetAlbumData(const channel::DramaDetailStruct& detail)
{
    if (!IsBuilt())
        return;
    title_->SetText(utility::string::s2ws(detail.name));
    tags_->SetText(FormatYearAndTags(detail));
    const std::wstring score = FormatScoreId(detail.score);
    score_->SetTextId(score);
    score_->SetVisible(!score.empty());

    wanted_poster_.Forget();
    // The old picture goes first, so a drama without a cover address ends with the placeholder.
    ShowPoster({});
    const std::string& url = detail.coverVerticalUrl;
    if (!url.empty()) // in the size of the cards, which have mostly fetched it
        wanted_poster_.Load(url + BuildImageThumbnailSuffix("jpg", 382, 534), PictureCachePath(url),
                            [this](const std::wstring& path) { ShowPoster(path); });
}

void CPlayerShortDescTopBox::ShowPoster(const std::wstring& path)
{
    poster_->SetBkImage(path);
    placeholder_->SetVisible(path.empty());
}

bool CPlayerSelectorTopBox::CustomInit()
{
    return BuildHead(L"ctx/PlayerSelectorTopUI.xml", {{L"selector_short_desc_text", short_desc_}});
}

void CPlayerSelectorTopBox::SetAlbumData(const channel::DramaDetailStruct& detail)
{
    CPlayerShortDescTopBox::SetAlbumData(detail);
    SetShortDesc(utility::string::s2ws(detail.introduction));
}

void CPlayerSelectorTopBox::SetShortDesc(const std::wstring& text)
{
    // Still null when the layout has not been built; SetAlbumData calls this in that case too.
    if (!short_desc_)
        return;
    // A text of 28 characters stays whole; one of 29 becomes its first 28 and three dots.
    short_desc_->SetText(text.size() <= kMostCharacters ? text : text.substr(0, kMostCharacters) + L"...");
}

void CPlayerSelectorTopBox::Reset()
{
    // Goes through the virtual method, so the introduction is replaced as well as the head.
    SetAlbumData({});
}
