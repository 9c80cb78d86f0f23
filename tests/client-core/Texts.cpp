/*
 * Pins which texts are joined, in which order and with which separators, and what gives an empty
 * text. Text ids come out in brackets here, so the checks need no language.
 */
#include <doctest/doctest.h>

#include "ZQClient/ui/EpisodeTexts.h"
#include "ZQClient/ui/QrBitmap.h"
#include "utility/String.h"

using utility::string::ws2s;

TEST_CASE("Episode texts")
{
    CHECK(ws2s(FormatEpisodeCountText(1, 3)) ==
          "[STRID_ALBUM_EPISOEDS_UPDATE_FORE]3[STRID_ALBUM_EPISOEDS_UPDATE_BACK]");
    CHECK(ws2s(FormatEpisodeCountText(2, 12)) == "[STRID_ALBUM_EPISODES_ALL_FORE]12[STRID_ALBUM_EPISODES_ALL_BACK]");
    CHECK(FormatEpisodeCountText(1, 0).empty());
    CHECK(FormatEpisodeCountText(3, 5).empty());

    CHECK(ws2s(FormatAlbumEpisodeStatusText(1, 30)) == "[STRID_ALBUM_EPISODES_COMING]");
    CHECK(ws2s(FormatAlbumEpisodeStatusText(3, 5)) ==
          "[STRID_DRAMA_UPDATING] · [STRID_ALBUM_EPISOEDS_UPDATE_FORE]5[STRID_ALBUM_EPISOEDS_UPDATE_BACK]");
    CHECK(ws2s(FormatAlbumEpisodeStatusText(4, 0)) ==
          "[STRID_ALBUM_EPISODES_ALL_FORE]0[STRID_ALBUM_EPISODES_ALL_BACK] ·[STRID_DRAMA_COMPLETED]");
    CHECK(FormatAlbumEpisodeStatusText(5, 1).empty());
    CHECK(FormatScore(9.95F) == L"9.9"); // the float lies below
    CHECK(FormatScoreId(0).empty());

    wchar_t buffer[10];
    CHECK(FormatIntoShortBuffer(buffer, L"%.1lf", 8.25) == 3);
    // Ten digits and the terminator need eleven places, one more than the buffer has. The result
    // is then -1, and the buffer reads as an empty string.
    CHECK(FormatIntoShortBuffer(buffer, L"%d", 1234567890) == -1);
    CHECK(std::wstring(buffer).empty());
}

TEST_CASE("A QR code has its three corners, and what is too long changes nothing")
{
    QrBitmap qr;
    CHECK_FALSE(qr.Encode(""));
    REQUIRE(qr.Encode("vemo"));
    CHECK_FALSE(qr.Encode(std::string(5000, 'x')));
    // The failed call just before left the code for "vemo" in place.
    REQUIRE(qr.CountModules() == 21);
    // A corner is 7 modules wide, so in 21 columns the right one starts at 14. Of the light ones
    // below, (1, 1) lies in a corner's ring and (7, 0) beside the corner.
    for (const auto& [column, row] : {std::pair{0, 0}, {3, 3}, {20, 0}, {3, 17}})
        CHECK(qr.IsDark(column, row));
    for (const auto& [column, row] : {std::pair{1, 1}, {7, 0}})
        CHECK_FALSE(qr.IsDark(column, row));
}
