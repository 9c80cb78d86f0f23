/*
 * Checks how image and shadow strings are read and how picture files become bitmaps: cached,
 * scaled, animated, refused or repaired. Theme pictures are written through Toolkit and looked up
 * by their full path, while photographs lie outside the theme folder and are decoded in the
 * background. Tests that wait for a photograph run a UiLoop on their own thread, ask for the
 * picture from a task inside it and quit once it has been delivered. The Toolkit must exist before
 * a picture is requested.
 */
#include <cairo.h>
#include <doctest/doctest.h>
#include <gdk-pixbuf/gdk-pixbuf.h>

#include "Canvas.h"
#include "LayoutWindow.h"
#include "platform/nbase/Thread.h"
#include "tests/support/BadPictures.h"
#include "uikit/render/BoxShadow.h"
#include "uikit/render/Image.h"
#include "uikit/render/PictureDecoder.h"

using namespace ui;

namespace {

constexpr char kSvg[] =
    R"(<svg xmlns="http://www.w3.org/2000/svg" width="24" height="12"><rect width="24" height="12"/></svg>)";

// Two frames of one pixel, red and green, that stay for 2 and 10 hundredths of a second.
std::string MakeGif()
{
    // The length is passed because the text contains zero bytes, at which a plain C string would
    // end. The 19 bytes come before the first frame; each frame adds 23, which other tests rely on
    // when they cut the result apart.
    std::string gif("GIF89a\x01\x00\x01\x00\x80\x00\x00\xFF\x00\x00\x00\xFF\x00", 19);
    for (const auto& [delay, color] : {std::pair('\x02', '\x44'), std::pair('\x0A', '\x4C')}) {
        gif += std::string("\x21\xF9\x04\x00", 4) + delay + std::string("\x00\x00\x00", 3);
        gif += std::string("\x2C\x00\x00\x00\x00\x01\x00\x01\x00\x00\x02\x02", 12) + color + std::string("\x01\x00", 2);
    }
    return gif + ";";
}

std::wstring Full(const std::wstring& file)
{
    return UiResources::GetImageFullPath(file, L"");
}

// A picture that does not belong to the theme.
std::wstring WritePhotograph(const char* name, int width, int height)
{
    // The left half is red and the right half dark, so a single pixel tells which part of the file
    // was drawn.
    Canvas canvas(width, height, 0xFF203040);
    canvas->DrawColor({0, 0, width / 2, height}, 0xFFFF0000);
    const std::filesystem::path file = std::filesystem::path(std::getenv("HOME")) / name;
    cairo_surface_write_to_png(canvas->GetBitmap().get(), file.c_str());
    return TextUtil::MBCSToUnicode(file.string());
}

// Runs this thread as the one that pictures are delivered to, until it is told to stop.
class UiLoop : public nbase::FrameworkThread {
public:
    explicit UiLoop(std::function<void()> first) : FrameworkThread("ui", LoopKind::Ui), first_(std::move(first)) {}

    void Quit() { QuitNow(); }

private:
    void Init() override
    {
        // The thread must be registered under 0 before a task can be posted to that number.
        nbase::ThreadManager::RegisterThread(0);
        // Posted rather than called, so that it runs inside the loop and may end it with Quit.
        nbase::PostTaskToThread(0, first_);
    }
    // Gives the number back, since one test runs several loops after each other on the same
    // thread.
    void Cleanup() override { nbase::ThreadManager::UnregisterThread(); }

    std::function<void()> first_;
};

} // namespace

TEST_CASE("Image strings")
{
    // Each call also checks that reading a string leaves an already resolved file name alone.
    const auto parse = [](const wchar_t* text) {
        ImageDrawParams params;
        params.resolved_file = L"kept";
        params.SetImageString(text);
        CHECK(params.resolved_file == L"kept");
        return params;
    };
    // Text without a known attribute is taken as a file name as a whole, as is the one with the
    // capital F below.
    CHECK(parse(L"public/bk/bk_shadow.png").file == L"public/bk/bk_shadow.png");
    CHECK(parse(L"file='a.png' corner='4,5,6,7'").corner == UiRect(4, 5, 6, 7));
    CHECK(parse(L"file = 'a.png'  corner='4,5,6,7'").corner == UiRect(4, 5, 6, 7));
    // Attributes are separated by spaces. The comma ends the reading: the file before it counts,
    // the corner after it does not.
    CHECK(parse(L"file='a.png',corner='4,5,6,7'").corner == UiRect());
    CHECK(parse(L"file='a.png',corner='4,5,6,7'").file == L"a.png");
    CHECK(parse(L"File='a.png'").file == L"File='a.png'");
    // The value wraps at 256: 300 - 256 = 44. An empty or unclosed value gives 255.
    CHECK(parse(L"fade='300'").fade == 44);
    CHECK(parse(L"fade=''").fade == 255);
    CHECK(parse(L"fade='128").fade == 255);
    // The count comes last, so it is only found if the attributes before it have been passed over
    // properly.
    CHECK(parse(L"dest='1,2,3,4' xtiled='true' autosize='false' playcount='-5' tiledmargin='3'").play_count == -5);
    // Two numbers fill left and top, and the missing right and bottom become -1.
    CHECK(parse(L"source='1,2' xtiled='TRUE'").source == UiRect(1, 2, -1, -1));
    CHECK_FALSE(parse(L"xtiled='TRUE'").xtiled);
}

TEST_CASE("Shadow strings")
{
    BoxShadow shadow;
    // Unlike in image strings, a space before the equals sign keeps the attribute from being read.
    shadow.SetBoxShadowString(L"color ='black'");
    CHECK_FALSE(shadow.HasShadow());
    shadow.SetBoxShadowString(L"color='black' offset='0,4'  exclude='no' blursize='9'");
    CHECK(shadow.color == L"black");
    CHECK(shadow.offset == CPoint(0, 4));
    CHECK_FALSE(shadow.exclude);
    CHECK(shadow.blur_size == 9);
    CHECK(shadow.blur_radius == 2);
}

TEST_CASE("Vector pictures are drawn once for each size and stand in for other files")
{
    const Toolkit toolkit;
    Toolkit::Write("icon.svg", kSvg);
    // There is no icon.png; the drawing of the same name is found in its place.
    const auto own = UiResources::GetImage(Full(L"icon.png"));
    REQUIRE(own);
    CHECK(own->GetWidth() == 24);
    CHECK(own->GetHeight() == 12);
    CHECK(UiResources::GetImage(Full(L"icon.png")) == own);

    Image first;
    Image second;
    // Both images start with the shared picture. AdjustSvgSize gives each one a picture of its own
    // size and leaves the shared one at 24 by 12.
    first.picture = second.picture = own;
    first.AdjustSvgSize(48, 24);
    second.AdjustSvgSize(12, 6);
    CHECK(first.picture->GetWidth() == 48);
    CHECK(second.picture->GetWidth() == 12);
    CHECK(own->GetWidth() == 24);
    CHECK(GetSurfaceSize(first.GetCurrentBitmap()) == CSize(48, 24));
    // The size belongs to the cache key, so the version drawn for the first image is found again
    // instead of being drawn twice.
    CHECK(UiResources::GetImage(Full(L"icon.png"), 48, 24) == first.picture);
}

TEST_CASE("A drawing takes the accent from the theme")
{
    const Toolkit toolkit(L"en", R"(<Global><TextColor name="app_default_hot_color" value="#FF102030"/></Global>)");
    Toolkit::Write("tick.svg", R"(<svg xmlns="http://www.w3.org/2000/svg" width="1" height="1">
                                  <rect fill="currentColor" width="1" height="1"/></svg>)");
    const auto picture = UiResources::GetImage(Full(L"tick.svg"));
    REQUIRE(picture);
    // The colour is opaque, so the premultiplied value that cairo stores equals the plain one.
    const auto* pixel =
        reinterpret_cast<std::uint32_t*>(cairo_image_surface_get_data(picture->GetFrameBitmap(0).get()));
    CHECK(*pixel == 0xFF102030);
}

TEST_CASE("Nobody's pictures are forgotten")
{
    const Toolkit toolkit;
    Toolkit::Write("icon.svg", kSvg);
    auto picture = UiResources::GetImage(Full(L"icon.svg"));
    CHECK(UiResources::GetCachedImage(Full(L"icon.svg")) == picture);
    // The cache does not keep a picture alive: with the last outside pointer gone, the lookup
    // finds nothing.
    picture = nullptr;
    CHECK(UiResources::GetCachedImage(Full(L"icon.svg")) == nullptr);
}

TEST_CASE("What is no picture, or one too large, gives none")
{
    const Toolkit toolkit;
    const std::string huge(
        "\x89PNG\r\n\x1A\n\x00\x00\x00\x0DIHDR\x00\x00\xFF\xFF\x00\x00\xFF\xFF\x08\x06\x00\x00\x00\xB6\x05\xD9\x50",
        33);
    Toolkit::Write("huge.png", huge + std::string("\x00\x00\x10\x00IDAT", 8) + std::string(4096, '\0'));
    Toolkit::Write("text.png", "no picture");
    Toolkit::Write("empty.png", "");
    // The start of the file is kept once and the 46 bytes of both frames are repeated 50,000
    // times, which makes 100,000 frames in a file of little more than two megabytes.
    std::string frames = MakeGif().substr(0, 19);
    for (int i = 0; i < 50'000; ++i)
        frames += MakeGif().substr(19, 46);
    Toolkit::Write("frames.gif", frames + ";");
    // Stops inside the 19 bytes that precede the frames.
    Toolkit::Write("cut.gif", MakeGif().substr(0, 15));
    Toolkit::Write("text.svg", "<svg");
    Toolkit::Write("endless.svg", R"(<svg xmlns="http://www.w3.org/2000/svg" width="1e30" height="1e30"/>)");
    for (const wchar_t* file :
         {L"huge.png", L"text.png", L"empty.png", L"cut.gif", L"frames.gif", L"missing.png", L"text.svg", L""}) {
        const auto picture = UiResources::GetImage(Full(file));
        // Both answers are allowed: no picture at all, or one without frames.
        CHECK((!picture || picture->GetFrameCount() == 0));
    }
    const auto endless = UiResources::GetImage(Full(L"endless.svg"));
    CHECK((!endless || endless->GetFrameCount() == 0));
}

TEST_CASE("A picture from outside is a photograph that is decoded quickly")
{
    const Toolkit toolkit;
    const auto write = [](const std::string& name, const std::string& bytes) {
        const std::filesystem::path file = std::filesystem::path(std::getenv("HOME")) / name;
        std::ofstream(file, std::ios::binary) << bytes;
        return file.string();
    };
    // A width of 0 means that the header was not accepted; such a file is not decoded and counts
    // as having no frames.
    const auto count_frames = [](const std::string& file) {
        const PictureHeader header = ReadPictureHeader(file);
        return header.width > 0 ? DecodePicture(file, header, {}, ImageInfo::Effect::None).frames.size() : 0;
    };
    std::vector<bad_pictures::File> files = bad_pictures::All();
    // Position 32 is 19 bytes of start, 8 of the delay block and 5 into the frame's descriptor.
    // The frame thus claims a large size while the picture itself stays at one pixel.
    files.push_back({"large-frame.gif", MakeGif().replace(32, 4, "\x20\x4E\x20\x4E")});
    for (const auto& [name, bytes] : files) {
        CAPTURE(name);
        const std::string file = write(name, bytes);
        CHECK_FALSE(IsPicture(file));
        CHECK(count_frames(file) == 0);
    }
    // The same drawing that works inside the theme is refused when it lies outside.
    CHECK_FALSE(UiResources::GetImage(TextUtil::MBCSToUnicode(write("icon.svg", kSvg))));

    // Milder files of the same kinds must still pass, so the refusals above are not aimed at the
    // formats. The moving picture yields just one frame.
    for (const std::string& file : {write("few-passes.jpg", bad_pictures::Jpeg(700, 10)),
                                    write("few-frames.webp", bad_pictures::MovingWebp(300, 10))}) {
        CAPTURE(file);
        CHECK(IsPicture(file));
        CHECK(count_frames(file) == 1);
    }
}

TEST_CASE("The size of a JPEG file is found behind its other segments")
{
    const Toolkit toolkit;
    const std::unique_ptr<GdkPixbuf, decltype(&g_object_unref)> pixels(
        gdk_pixbuf_new(GDK_COLORSPACE_RGB, false, 8, 300, 200), g_object_unref);
    gdk_pixbuf_fill(pixels.get(), 0xFF0000FF);
    const std::filesystem::path file = std::filesystem::path(std::getenv("HOME")) / "poster.jpg";
    // The first nullptr declines an error object, the second ends the list of options.
    REQUIRE(gdk_pixbuf_save(pixels.get(), file.c_str(), "jpeg", nullptr, nullptr));
    const auto picture = UiResources::GetImage(TextUtil::MBCSToUnicode(file.string()));
    REQUIRE(picture);
    CHECK(picture->GetWidth() == 300);
    CHECK(picture->GetHeight() == 200);
}

TEST_CASE("A moving picture has its frames, their delays and an end")
{
    const Toolkit toolkit;
    Toolkit::Write("moving.gif", MakeGif());
    Image image;
    image.SetImageString(L"file='moving.gif' playcount='1'");
    image.picture = UiResources::GetImage(Full(image.params.file));
    REQUIRE(image.picture);
    REQUIRE(image.picture->GetFrameCount() == 2);
    // The first frame asks for 20 ms and is slowed to 100; the second asks for 100 and keeps it.
    CHECK(image.GetCurrentInterval() == 100); // 20 ms would be too fast
    CHECK(image.IncrementCurrentFrame());
    CHECK(image.GetCurrentInterval() == 100);
    CHECK(image.ContinuePlay());
    // Wraps from the last frame to the first. That completes the single round that playcount
    // allows, so ContinuePlay turns false.
    image.IncrementCurrentFrame();
    CHECK(image.GetCurrentFrameIndex() == 0);
    CHECK_FALSE(image.ContinuePlay());
    // An index past the two frames gives no bitmap rather than a neighbouring one.
    image.SetCurrentFrame(7);
    CHECK(image.GetCurrentBitmap() == nullptr);
}

TEST_CASE("A photograph tells its size at once and arrives later in the size in which it is drawn")
{
    const Toolkit toolkit;
    const std::wstring file = WritePhotograph("poster.png", 600, 300);
    std::shared_ptr<ImageInfo> poster;
    std::shared_ptr<ImageInfo> banner;
    UiLoop* loop = nullptr;
    int arrived = 0;
    // Two pictures are on their way, and the loop may stop only after both have arrived.
    const auto ready = [&] {
        if (++arrived == 2)
            loop->Quit();
    };
    UiLoop ui([&] {
        poster = UiResources::GetImage(file, 60, 30, ready);
        banner = UiResources::GetImage(file, 200, 100, ready, ImageInfo::Effect::GradedBlur);
        REQUIRE(poster);
        // The size is that of the file, not the 60 by 30 that was asked for, and it is known
        // before there is a bitmap.
        CHECK(poster->GetWidth() == 600);
        CHECK_FALSE(poster->IsReady());
        CHECK(poster->GetFrameBitmap(0) == nullptr);
    });
    // The callbacks reach the loop through this pointer, so it must be set before the loop runs.
    loop = &ui;
    ui.RunOnCurrentThread();

    CHECK(poster->IsReady());
    CHECK(GetSurfaceSize(poster->GetFrameBitmap(0)) == CSize(60, 30));
    CHECK_FALSE(poster->HasAlpha());
    // Its parts are still named in the pixels of the file.
    Canvas canvas(30, 30);
    // The source rectangle names the right half of the 600 pixel file although the bitmap is only
    // 60 wide, so the dark colour must appear.
    canvas->DrawImage({0, 0, 30, 30}, poster->GetFrameBitmap(0), false, {0, 0, 30, 30}, {300, 0, 600, 300});
    CHECK(canvas.At(15, 15) == 0xFF203040);

    Canvas soft(200, 100);
    soft->DrawImage({0, 0, 200, 100}, banner->GetFrameBitmap(0), false, {0, 0, 200, 100}, {0, 0, 600, 300});
    // The colours meet at x = 100. Close to the bottom the blur mixes them 3 pixels away, but
    // leaves the red untouched 20 pixels away.
    CHECK(soft.At(97, 95) != 0xFFFF0000);
    CHECK(soft.At(80, 95) == 0xFFFF0000);
}

TEST_CASE("A photograph that does not decode is repaired or forgotten, and a new file is a new picture")
{
    const Toolkit toolkit;
    const auto write_broken = [] {
        const std::wstring file = WritePhotograph("broken.png", 200, 100);
        // The first 40 bytes still hold the PNG header with the size, but not the pixels, so the
        // request succeeds and only the decoding fails.
        std::filesystem::resize_file(file, 40);
        return file;
    };
    const auto get = [](const std::wstring& file) {
        std::shared_ptr<ImageInfo> picture;
        UiLoop* running = nullptr;
        UiLoop loop([&] {
            picture = UiResources::GetImage(file, 0, 0, [&] { running->Quit(); });
            // When there is no picture, or it is ready at once, the loop is ended here rather than
            // left waiting for a callback.
            if (!picture || picture->IsReady())
                running->Quit();
        });
        running = &loop;
        loop.RunOnCurrentThread();
        REQUIRE(picture);
        return picture;
    };

    const std::wstring file = write_broken();
    const auto failed = get(file);
    CHECK(failed->GetFrameCount() == 0);
    // The failed picture is still held by the test, so it is gone from the cache because of the
    // failure and not for want of an owner.
    CHECK(UiResources::GetCachedImage(file) == nullptr);

    // The repair writes the whole file again and reports success, after which the same request has
    // to deliver a frame.
    SetPictureRepair([](const std::wstring&, auto done) { WritePhotograph("broken.png", 200, 100), done(true); });
    CHECK(get(file)->GetFrameCount() == 1);
    // The repair is set for the whole process, so it is removed before the next request.
    SetPictureRepair({});

    // Holding the old picture keeps its cache entry alive, so the new width below can only come
    // from noticing the changed file.
    const auto old = get(file);
    WritePhotograph("broken.png", 300, 100);
    // Two writes in quick succession might carry the same time, so it is moved on by a second.
    std::filesystem::last_write_time(file, std::filesystem::last_write_time(file) + std::chrono::seconds(1));
    CHECK(get(file)->GetWidth() == 300);
}
