#include <doctest/doctest.h>
#include <gdk-pixbuf/gdk-pixbuf.h>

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
    CHECK(FormatIntoShortBuffer(buffer, L"%d", 1234567890) == -1);
    CHECK(std::wstring(buffer).empty());
}

TEST_CASE("The QR picture is one that the picture loader reads")
{
    QrBitmap qr;
    CHECK(qr.Encode("") == 0);
    CHECK(qr.File().empty());
    REQUIRE(qr.Encode("vemo") == 84);
    REQUIRE(qr.File().size() == 21222);
    CHECK(qr.Encode(std::string(5000, 'x')) == 0);
    CHECK(qr.File().size() == 21222);

    GdkPixbufLoader* loader = gdk_pixbuf_loader_new();
    REQUIRE(gdk_pixbuf_loader_write(loader, reinterpret_cast<const guchar*>(qr.File().data()), 21222, nullptr));
    REQUIRE(gdk_pixbuf_loader_close(loader, nullptr));
    GdkPixbuf* picture = gdk_pixbuf_loader_get_pixbuf(loader);
    CHECK(gdk_pixbuf_get_height(picture) == 84);
    const auto pixel = [&](int module_x, int module_y) {
        return gdk_pixbuf_read_pixels(picture)[(module_y * 4 + 3) * gdk_pixbuf_get_rowstride(picture) +
                                               (module_x * 4 + 3) * gdk_pixbuf_get_n_channels(picture)];
    };
    // The finder patterns are at the top and at the lower left.
    CHECK(pixel(0, 0) == 0);
    CHECK(pixel(1, 1) == 255);
    CHECK(pixel(3, 3) == 0);
    CHECK(pixel(20, 0) == 0);
    CHECK(pixel(3, 17) == 0);
    CHECK(pixel(7, 0) == 255);
    g_object_unref(loader);
}
