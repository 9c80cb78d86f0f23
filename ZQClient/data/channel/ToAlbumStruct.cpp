/*
 * Makes cards out of the records of three other lists. Two templates copy the members that the
 * records share by name, and each overload then adds what its own list names or stores
 * differently, such as the picture.
 */
#include "ZQClient/data/channel/ToAlbumStruct.h"

#include <charconv>

#include "ZQClient/data/channel/DramaFilterStruct.h"
#include "ZQClient/data/channel/FollowingStruct.h"
#include "ZQClient/data/json/Digits.h"
#include "utility/String.h"

namespace channel {

namespace {

// Fits any record with these five members. The filtered list stops at this step because it keeps
// its id, score and title under other names or as text.
AlbumStruct WithMarksOf(const auto& drama)
{
    AlbumStruct album;
    album.hasRankInfo = drama.hasRankInfo;
    album.rankInfo = drama.rankInfo;
    album.resourceStatus = drama.resourceStatus;
    album.resourceNum = drama.resourceNum;
    album.cornerInfoList = drama.cornerInfoList;
    return album;
}

AlbumStruct WithDetailsOf(const auto& drama)
{
    AlbumStruct album = WithMarksOf(drama);
    album.id = drama.contentId;
    album.category = drama.category;
    album.title = drama.contentTitle;
    album.coverHorizontalUrl = drama.horizontalUrl;
    album.score = static_cast<float>(drama.score);
    album.introduction = drama.introduction;
    album.tagList = drama.tagList;
    return album;
}

} // namespace

AlbumStruct ToAlbumStruct(const FilteredDramaStruct& drama)
{
    AlbumStruct album = WithMarksOf(drama);
    album.id = data::WholeNumber(drama.id);
    // from_chars would also take a minus sign, so the check for a digit keeps "-1" out. "8.5"
    // gives 8.5, and text without a leading digit leaves the score at its first value.
    if (data::BeginsWithDigit(drama.score))
        std::from_chars(drama.score.data(), drama.score.data() + drama.score.size(), album.score);
    album.category = drama.domainType;
    album.title = utility::string::s2ws(drama.name);
    album.imageUrl = drama.coverVerticalUrl;
    return album;
}

AlbumStruct ToAlbumStruct(const FollowingDramaStruct& drama)
{
    AlbumStruct album = WithDetailsOf(drama);
    album.imageUrl = drama.horizontalUrl;
    album.releaseTime = drama.releaseTime;
    return album;
}

AlbumStruct ToAlbumStruct(const SingleFollowingRelateDrama& drama)
{
    AlbumStruct album = WithDetailsOf(drama);
    album.imageUrl = drama.verticalUrl;
    // This record has only a year, so the card shows it as the release time as well.
    album.year = album.releaseTime = drama.year;
    return album;
}

} // namespace channel
