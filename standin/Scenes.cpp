#include "standin/Artwork.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <memory>
#include <numbers>
#include <random>

#include <cairo.h>

// Scenes for titles that have no drawing of their own. Each family is one picture idea; colours and seed make it a
// different picture for every title. Scenes are drawn in units of 300 by 420 for a poster and 360 high for a
// landscape, whose left half stays calm because a banner has its text there.
namespace standin::artwork {

namespace {

constexpr double kPi = std::numbers::pi;

struct Colour {
    double red = 0;
    double green = 0;
    double blue = 0;

    static Colour Read(const std::string& text)
    {
        const unsigned value = text.size() == 7 ? static_cast<unsigned>(std::stoul(text.substr(1), nullptr, 16)) : 0;
        return {(value >> 16) / 255.0, (value >> 8 & 255) / 255.0, (value & 255) / 255.0};
    }
    Colour Mix(const Colour& other, double part) const
    {
        return {red + (other.red - red) * part, green + (other.green - green) * part,
                blue + (other.blue - blue) * part};
    }
    Colour Light(double part) const { return Mix({1, 1, 1}, part); }
    Colour Dark(double part) const { return Mix({0, 0, 0}, part); }
};

struct Point {
    double x = 0;
    double y = 0;
};

// The canvas, the colours and the dice of one scene.
class Scene {
public:
    Scene(cairo_t* canvas, const std::vector<std::string>& colours, unsigned seed, double width, double height)
        : canvas_(canvas), dice_(seed)
    {
        const double scale = height > width ? width / 300 : height / 360;
        cairo_scale(canvas, scale, scale);
        wide = width / scale;
        high = height / scale;
        for (std::size_t i = 0; i < colours_.size(); ++i)
            colours_[i] = Colour::Read(i < colours.size() ? colours[i] : "#444444");
        centre = {IsPoster() ? wide / 2 : wide * 0.66, high * (IsPoster() ? 0.42 : 0.5)};
    }

    bool IsPoster() const { return high > wide; }
    // 0 the upper sky, 1 the lower sky, 2 what shines, 3 what stands in front of it
    const Colour& operator[](std::size_t which) const { return colours_[which]; }

    double Any(double least, double most) { return std::uniform_real_distribution<>(least, most)(dice_); }
    int Any(int least, int most) { return std::uniform_int_distribution<>(least, most)(dice_); }

    void Use(const Colour& colour, double alpha = 1)
    {
        cairo_set_source_rgba(canvas_, colour.red, colour.green, colour.blue, alpha);
    }

    // Fills everything from the top to "bottom" with a gradient.
    void Sky(const Colour& top, const Colour& low, double bottom = 0)
    {
        Gradient({0, 0}, {0, bottom > 0 ? bottom : high}, top, low, 1, 1);
        cairo_rectangle(canvas_, 0, 0, wide, high);
        cairo_fill(canvas_);
    }

    void Gradient(Point from, Point to, const Colour& first, const Colour& last, double firstAlpha, double lastAlpha)
    {
        const Pattern pattern(cairo_pattern_create_linear(from.x, from.y, to.x, to.y), cairo_pattern_destroy);
        cairo_pattern_add_color_stop_rgba(pattern.get(), 0, first.red, first.green, first.blue, firstAlpha);
        cairo_pattern_add_color_stop_rgba(pattern.get(), 1, last.red, last.green, last.blue, lastAlpha);
        cairo_set_source(canvas_, pattern.get());
    }

    void Glow(Point at, double radius, const Colour& colour, double alpha)
    {
        const Pattern pattern(cairo_pattern_create_radial(at.x, at.y, 0, at.x, at.y, radius), cairo_pattern_destroy);
        for (const auto& [stop, part] : {std::pair{0.0, 1.0}, {0.35, 0.45}, {1.0, 0.0}})
            cairo_pattern_add_color_stop_rgba(pattern.get(), stop, colour.red, colour.green, colour.blue, alpha * part);
        cairo_set_source(canvas_, pattern.get());
        Circle(at, radius);
        cairo_fill(canvas_);
    }

    void Circle(Point at, double radius)
    {
        cairo_new_sub_path(canvas_);
        cairo_arc(canvas_, at.x, at.y, radius, 0, 2 * kPi);
    }

    void Disc(Point at, double radius)
    {
        Circle(at, radius);
        cairo_fill(canvas_);
    }

    void Shape(std::initializer_list<Point> points)
    {
        cairo_new_path(canvas_);
        for (const Point& point : points)
            cairo_line_to(canvas_, point.x, point.y);
        cairo_close_path(canvas_);
        cairo_fill(canvas_);
    }

    void Line(Point from, Point to, double width)
    {
        cairo_set_line_width(canvas_, width);
        cairo_set_line_cap(canvas_, CAIRO_LINE_CAP_ROUND);
        cairo_move_to(canvas_, from.x, from.y);
        cairo_line_to(canvas_, to.x, to.y);
        cairo_stroke(canvas_);
    }

    // A soft line across the picture, filled down to the bottom.
    void Hills(double level, double swing, double waves, double shift)
    {
        cairo_new_path(canvas_);
        cairo_move_to(canvas_, 0, high);
        for (double x = 0; x <= wide + 4; x += 4) {
            const double turn = x / wide * waves * 2 * kPi + shift;
            cairo_line_to(canvas_, x, level + swing * (std::sin(turn) * 0.7 + std::sin(turn * 2.3 + 1) * 0.3));
        }
        cairo_line_to(canvas_, wide, high);
        cairo_close_path(canvas_);
        cairo_fill(canvas_);
    }

    void Stars(int count, double lowest)
    {
        for (int i = 0; i < count; ++i) {
            Use({1, 1, 1}, Any(0.25, 0.9));
            Disc({Any(0.0, wide), Any(0.0, lowest)}, Any(0.4, 1.3));
        }
    }

    // Somebody small, seen from afar, standing on "feet".
    void Figure(Point feet, double size)
    {
        Disc({feet.x, feet.y - size * 0.86}, size * 0.13);
        cairo_move_to(canvas_, feet.x - size * 0.20, feet.y);
        cairo_curve_to(canvas_, feet.x - size * 0.20, feet.y - size * 0.5, feet.x - size * 0.16, feet.y - size * 0.72,
                       feet.x, feet.y - size * 0.72);
        cairo_curve_to(canvas_, feet.x + size * 0.16, feet.y - size * 0.72, feet.x + size * 0.20, feet.y - size * 0.5,
                       feet.x + size * 0.20, feet.y);
        cairo_close_path(canvas_);
        cairo_fill(canvas_);
    }

    // Darkens the lower half, where a name or a banner's text stands.
    void Shade()
    {
        Gradient({0, high}, {0, high * 0.5}, Colour(), Colour(), 0.45, 0);
        cairo_rectangle(canvas_, 0, 0, wide, high);
        cairo_fill(canvas_);
    }
    bool IsLight() const { return colours_[0].red + colours_[0].green + colours_[0].blue > 1.9; }

    cairo_t* Canvas() const { return canvas_; }

    double wide = 0;
    double high = 0;
    Point centre;

private:
    using Pattern = std::unique_ptr<cairo_pattern_t, decltype(&cairo_pattern_destroy)>;

    cairo_t* canvas_;
    std::mt19937 dice_;
    std::array<Colour, 4> colours_;
};

// Where a poster's name stands; a dark ground asks for light letters, whatever the colours are.
enum class Place { Top, Bottom, DarkBottom };

Place Dunes(Scene& scene)
{
    scene.Sky(scene[0], scene[1], scene.high * 0.7);
    const double radius = scene.Any(58.0, 92.0);
    const Point sun{scene.centre.x + scene.Any(-30.0, 30.0), scene.high * 0.5};
    scene.Glow(sun, radius * 2.1, scene[2], 0.5);
    scene.Gradient({0, sun.y - radius}, {0, sun.y + radius}, scene[2].Light(0.35), scene[2], 1, 1);
    scene.Disc(sun, radius);
    const double shift = scene.Any(0.0, 6.0);
    for (int i = 0; i < 5; ++i) {
        scene.Use(scene[1].Mix(scene[3], 0.3 + i * 0.175));
        scene.Hills(scene.high * (0.56 + i * 0.095), 13 + i * 2, 0.8 + i * 0.17, shift + i * 1.7);
    }
    const int walkers = scene.Any(1, 5);
    scene.Use(scene[3].Dark(0.35));
    for (int i = 0; i < walkers; ++i)
        scene.Figure({scene.centre.x - 30 + i * 17.0, scene.high * 0.665 + i % 2 * 2.0}, 25 - i % 3 * 3.0);
    return Place::Top;
}

void Lighthouse(Scene& scene, Point foot)
{
    cairo_t* canvas = scene.Canvas();
    const Point lamp{foot.x, foot.y - 122};
    for (const int side : {-1, 1}) {
        scene.Gradient(lamp, {lamp.x + side * 210.0, lamp.y}, scene[2].Light(0.6), scene[2], 0.75, 0);
        scene.Shape({{lamp.x, lamp.y - 3},
                     {lamp.x + side * 220.0, lamp.y - 34},
                     {lamp.x + side * 220.0, lamp.y + 22},
                     {lamp.x, lamp.y + 3}});
    }
    scene.Use(scene[3].Dark(0.4));
    cairo_save(canvas);
    cairo_translate(canvas, foot.x, foot.y + 8);
    cairo_scale(canvas, 1, 0.36);
    scene.Disc({0, 0}, 62);
    cairo_restore(canvas);
    const Colour wall = scene[2].Light(0.75);
    for (int band = 0; band < 5; ++band) {
        const double low = foot.y - band * 21;
        const double high = low - 21;
        const auto half = [&](double y) { return 10 + (y - lamp.y) * 0.075; };
        scene.Use(band % 2 ? scene[1].Mix({0.75, 0.2, 0.15}, 0.6) : wall);
        scene.Shape({{foot.x - half(low), low},
                     {foot.x + half(low), low},
                     {foot.x + half(high), high},
                     {foot.x - half(high), high}});
    }
    scene.Glow(lamp, 34, scene[2].Light(0.5), 1);
    scene.Use(scene[3].Dark(0.5));
    scene.Line({lamp.x - 13, lamp.y + 15}, {lamp.x + 13, lamp.y + 15}, 4);
    scene.Shape({{lamp.x - 11, lamp.y - 8}, {lamp.x + 11, lamp.y - 8}, {lamp.x, lamp.y - 22}});
    scene.Line({lamp.x - 8, lamp.y - 8}, {lamp.x - 8, lamp.y + 14}, 1.6);
    scene.Line({lamp.x + 8, lamp.y - 8}, {lamp.x + 8, lamp.y + 14}, 1.6);
}

Place Sea(Scene& scene)
{
    scene.Sky(scene[0], scene[1], scene.high * 0.6);
    scene.Stars(50, scene.high * 0.35);
    const Point moon{scene.centre.x, scene.high * 0.45};
    const double radius = scene.Any(44.0, 66.0);
    scene.Glow(moon, radius * 2.6, scene[2], 0.5);
    scene.Use(scene[2].Light(0.3));
    scene.Disc(moon, radius);
    const double line = scene.high * 0.60;
    for (int row = 0; row < 9; ++row) {
        const double depth = row / 8.0;
        scene.Use(scene[1].Mix(scene[3], 0.25 + depth * 0.75));
        scene.Hills(line + row * row * 2.5 + row * 5, 2 + depth * 7, 2.6 - depth, row * 1.9);
        if (row > 5)
            continue;
        scene.Use(scene[2].Light(0.3), 0.5 - depth * 0.4);
        scene.Line({moon.x - 26 + row * 7.0, line + row * row * 2.5 + row * 5 + 6},
                   {moon.x + 30 - row * 5.0, line + row * row * 2.5 + row * 5 + 6}, 2.2);
    }
    const int what = scene.Any(0, 3);
    if (what == 3) {
        Lighthouse(scene, {scene.centre.x + (scene.Any(0, 1) ? 70 : -70), line + 24});
        return Place::Top;
    }
    // A boat, with a sail or with somebody in it.
    const Point boat{scene.centre.x + scene.Any(-70.0, 60.0), line + 30};
    scene.Use(scene[3].Dark(0.55));
    cairo_t* canvas = scene.Canvas();
    cairo_move_to(canvas, boat.x - 32, boat.y - 8);
    cairo_curve_to(canvas, boat.x - 20, boat.y + 10, boat.x + 20, boat.y + 10, boat.x + 32, boat.y - 8);
    cairo_close_path(canvas);
    cairo_fill(canvas);
    if (what == 0) {
        scene.Line({boat.x, boat.y - 6}, {boat.x, boat.y - 64}, 2);
        scene.Use(scene[2].Light(0.65));
        scene.Shape({{boat.x + 3, boat.y - 62}, {boat.x + 30, boat.y - 14}, {boat.x + 3, boat.y - 14}});
        scene.Use(scene[2].Mix(scene[3], 0.35));
        scene.Shape({{boat.x - 3, boat.y - 54}, {boat.x - 22, boat.y - 14}, {boat.x - 3, boat.y - 14}});
    } else {
        scene.Figure({boat.x - 6, boat.y - 5}, 30);
        scene.Line({boat.x + 1, boat.y - 20}, {boat.x + 26, boat.y - 40}, 1.6);
    }
    return Place::Top;
}

Place City(Scene& scene)
{
    scene.Sky(scene[0], scene[1]);
    scene.Stars(40, scene.high * 0.4);
    const Point moon{scene.centre.x + scene.Any(-50.0, 50.0), scene.high * 0.34};
    scene.Glow(moon, 120, scene[2], 0.35);
    scene.Use(scene[2].Light(0.45));
    scene.Disc(moon, scene.Any(20.0, 34.0));
    cairo_t* canvas = scene.Canvas();
    for (int layer = 0; layer < 3; ++layer) {
        const Colour wall = scene[1].Mix(scene[3], 0.35 + layer * 0.32);
        for (double x = scene.Any(-30.0, 0.0); x < scene.wide;) {
            const double width = scene.Any(30.0, 54.0);
            const double top = scene.high * (0.50 + layer * 0.1) + scene.Any(-46.0, 34.0);
            scene.Gradient({0, top}, {0, scene.high}, wall, wall.Dark(0.35), 1, 1);
            cairo_rectangle(canvas, x, top, width, scene.high);
            cairo_fill(canvas);
            if (scene.Any(0, 3) == 0) {
                scene.Use(wall);
                scene.Line({x + width / 2, top}, {x + width / 2, top - 20}, 1.5);
            }
            for (double y = top + 9; y < scene.high - 8; y += 13) {
                for (double column = x + 6; column < x + width - 8; column += 11) {
                    if (scene.Any(0, 9) > 3 + layer)
                        continue;
                    scene.Use(scene[2].Light(scene.Any(0.1, 0.6)), scene.Any(0.55, 1.0) * (0.45 + layer * 0.27));
                    cairo_rectangle(canvas, column, y, 5.5, 7.5);
                    cairo_fill(canvas);
                }
            }
            x += width + scene.Any(0.0, 7.0);
        }
    }
    return Place::Top;
}

Place Planet(Scene& scene)
{
    scene.Sky(scene[0].Dark(0.25), scene[0]);
    scene.Stars(130, scene.high);
    const double radius = scene.Any(66.0, 88.0);
    const Point at = scene.centre;
    scene.Glow(at, radius * 2.3, scene[1], 0.45);
    cairo_t* canvas = scene.Canvas();
    const double tilt = scene.Any(-0.5, -0.15);
    const auto ring = [&](bool front) {
        for (int i = 0; i < 6; ++i) {
            cairo_save(canvas);
            cairo_translate(canvas, at.x, at.y);
            cairo_rotate(canvas, tilt);
            cairo_scale(canvas, 1, 0.27);
            cairo_new_path(canvas);
            cairo_arc(canvas, 0, 0, radius * (1.42 + i * 0.09), front ? 0 : kPi, front ? kPi : 2 * kPi);
            cairo_restore(canvas);
            scene.Use(scene[2].Mix(scene[1], i % 3 * 0.3), 0.9 - i * 0.09);
            cairo_set_line_width(canvas, i % 2 ? 2 : 4.5);
            cairo_stroke(canvas);
        }
    };
    ring(false);
    cairo_save(canvas);
    scene.Circle(at, radius);
    cairo_clip(canvas);
    scene.Gradient({at.x - radius, at.y - radius}, {at.x + radius, at.y + radius}, scene[1].Light(0.35), scene[3], 1,
                   1);
    cairo_paint(canvas);
    for (int band = 0; band < 7; ++band) {
        scene.Use(band % 2 ? scene[2] : scene[3], 0.20);
        cairo_rectangle(canvas, at.x - radius, at.y - radius + scene.Any(0.0, 1.9) * radius, radius * 2,
                        scene.Any(4.0, 18.0));
        cairo_fill(canvas);
    }
    cairo_restore(canvas);
    ring(true);
    for (int i = 0; i < 3; ++i) {
        const double angle = scene.Any(0.0, 6.28);
        const Point moon{at.x + std::cos(angle) * radius * 1.9, at.y + std::sin(angle) * radius * 1.5};
        scene.Use(scene[2].Light(0.3 * i));
        scene.Disc(moon, scene.Any(3.0, 9.0));
    }
    return Place::Bottom;
}

void Leaf(Scene& scene, Point root, double angle, double length, const Colour& colour)
{
    cairo_t* canvas = scene.Canvas();
    cairo_save(canvas);
    cairo_translate(canvas, root.x, root.y);
    cairo_rotate(canvas, angle);
    scene.Gradient({0, 0}, {length, 0}, colour.Dark(0.35), colour.Light(0.08), 1, 1);
    cairo_move_to(canvas, 0, 0);
    cairo_curve_to(canvas, length * 0.25, -length * 0.30, length * 0.75, -length * 0.22, length, 0);
    cairo_curve_to(canvas, length * 0.75, length * 0.22, length * 0.25, length * 0.30, 0, 0);
    cairo_fill(canvas);
    scene.Use(colour.Light(0.3), 0.45);
    scene.Line({length * 0.05, 0}, {length * 0.93, 0}, 1);
    for (double at = 0.2; at < 0.85; at += 0.13) {
        for (const int side : {-1, 1})
            scene.Line({length * at, 0}, {length * (at + 0.10), side * length * 0.13 * std::sin(at * kPi)}, 0.7);
    }
    cairo_restore(canvas);
}

Place Jungle(Scene& scene)
{
    scene.Sky(scene[0], scene[1]);
    const Point at = scene.centre;
    scene.Glow(at, 190, scene[2], 0.65);
    scene.Gradient({0, at.y - 60}, {0, at.y + 60}, scene[2].Light(0.4), scene[2], 1, 1);
    scene.Disc(at, 54);
    // A bird before the sun.
    scene.Use(scene[3].Dark(0.4));
    cairo_t* canvas = scene.Canvas();
    const double lift = scene.Any(6.0, 22.0);
    cairo_move_to(canvas, at.x - 44, at.y - lift);
    cairo_curve_to(canvas, at.x - 22, at.y - lift - 12, at.x - 8, at.y - 10, at.x, at.y + 6);
    cairo_curve_to(canvas, at.x + 8, at.y - 12, at.x + 24, at.y - lift - 16, at.x + 46, at.y - lift - 2);
    cairo_curve_to(canvas, at.x + 24, at.y - lift + 2, at.x + 14, at.y + 8, at.x + 4, at.y + 18);
    cairo_curve_to(canvas, at.x - 4, at.y + 14, at.x - 16, at.y + 2, at.x - 44, at.y - lift);
    cairo_fill(canvas);
    const double reach = std::hypot(scene.wide, scene.high) / 2;
    for (int layer = 0; layer < 2; ++layer) {
        const int count = 17 + layer * 4;
        for (int i = 0; i < count; ++i) {
            const double angle = 2 * kPi * i / count + scene.Any(-0.12, 0.12);
            const Point root{scene.wide / 2 + std::cos(angle) * reach * 1.06,
                             scene.high / 2 + std::sin(angle) * reach * 1.06};
            const Colour green = scene[3].Mix(scene[1], scene.Any(0.0, 0.28) + (layer ? 0 : 0.25));
            const double inward = std::atan2(scene.high / 2 - root.y, scene.wide / 2 - root.x);
            Leaf(scene, root, inward + scene.Any(-0.35, 0.35), reach * (layer ? 0.5 : 0.66) * scene.Any(0.8, 1.1),
                 green);
        }
    }
    scene.Shade();
    return Place::DarkBottom;
}

Place Arcs(Scene& scene)
{
    scene.Sky(scene[0], scene[0].Mix(scene[3], 0.4));
    const Point at{scene.centre.x, scene.high * (scene.IsPoster() ? 0.70 : 0.62)};
    const int rings = scene.Any(7, 9);
    for (int i = 0; i < rings; ++i) {
        const double part = static_cast<double>(i) / (rings - 1);
        scene.Use(part < 0.5 ? scene[3].Mix(scene[1], part * 2) : scene[1].Mix(scene[2].Light(0.2), part * 2 - 1));
        scene.Disc(at, (scene.IsPoster() ? 166 : 210) * (1 - part * 0.86));
    }
    scene.Use(scene[0].Dark(0.55));
    cairo_rectangle(scene.Canvas(), 0, at.y, scene.wide, scene.high);
    cairo_fill(scene.Canvas());
    for (int i = 0; i < 12; ++i) {
        const double half = (scene.IsPoster() ? 150 : 190) * (1 - i / 13.0) * scene.Any(0.75, 1.05);
        scene.Use(scene[2].Mix(scene[1], i / 12.0), 0.85 - i * 0.055);
        scene.Line({at.x - half, at.y + 10 + i * 9.5}, {at.x + half, at.y + 10 + i * 9.5}, 3);
    }
    scene.Use(scene[0].Dark(0.75));
    const int dancers = scene.Any(1, 4);
    for (int i = 0; i < dancers; ++i)
        scene.Figure({at.x + (i - (dancers - 1) / 2.0) * 24, at.y + 1}, 40 - i % 2 * 5.0);
    return Place::Top;
}

Place Peaks(Scene& scene)
{
    scene.Sky(scene[0], scene[1], scene.high * 0.75);
    scene.Use(scene[2], 0.9);
    scene.Disc({scene.centre.x - scene.Any(30.0, 70.0), scene.high * 0.30}, scene.Any(18.0, 30.0));
    for (int layer = 0; layer < 3; ++layer) {
        const Colour rock = scene[1].Mix(scene[3], 0.35 + layer * 0.3);
        for (int i = 0; i < 4; ++i) {
            const double foot = scene.high * (0.80 + layer * 0.1);
            const Point top{scene.wide * (i + 0.5) / 4 + scene.Any(-40.0, 40.0),
                            scene.high * (0.34 + layer * 0.15) + scene.Any(-18.0, 40.0)};
            const double half = scene.Any(80.0, 130.0);
            const double ridge = top.x + scene.Any(-16.0, 16.0);
            scene.Use(rock.Light(0.14));
            scene.Shape({top, {top.x - half, foot}, {ridge, foot}});
            scene.Use(rock.Dark(0.16));
            scene.Shape({top, {ridge, foot}, {top.x + half, foot}});
            // Snow ends in a broken line.
            const double snow = 0.24;
            const double left = top.x - half * snow;
            const double right = top.x + half * snow;
            const double low = top.y + (foot - top.y) * snow;
            scene.Use(scene[2].Light(0.8), 0.95);
            scene.Shape({top, {left, low}, {top.x - half * 0.10, low - 9}, {top.x - 2, low + 8}});
            scene.Use(scene[2].Light(0.45).Mix(rock, 0.25), 0.95);
            scene.Shape({top, {top.x - 2, low + 8}, {top.x + half * 0.12, low - 7}, {right, low}});
        }
        scene.Use(rock.Dark(0.1));
        scene.Hills(scene.high * (0.78 + layer * 0.09), 7, 1.6, layer * 2.0);
    }
    scene.Use(scene[2]);
    scene.Figure({scene.centre.x + 16, scene.high * 0.885}, 24);
    return Place::Top;
}

Place Blocks(Scene& scene)
{
    scene.Sky(scene[0], scene[0]);
    const double size = scene.IsPoster() ? 62 : 72;
    const int columns = static_cast<int>(std::ceil(scene.wide / size));
    const int rows = static_cast<int>(std::ceil(scene.high / size));
    cairo_t* canvas = scene.Canvas();
    const double top = scene.IsPoster() ? scene.high - size * 4.75 : 0;
    const double left = (scene.wide - columns * size) / 2;
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            const double x = left + column * size;
            const double y = top + row * size;
            const std::size_t back = static_cast<std::size_t>(scene.Any(0, 3));
            const std::size_t front = (back + static_cast<std::size_t>(scene.Any(1, 3))) % 4;
            const int turn = scene.Any(0, 3);
            const int kind = scene.Any(0, 5);
            cairo_save(canvas);
            cairo_translate(canvas, x + size / 2, y + size / 2);
            cairo_rotate(canvas, turn * kPi / 2);
            cairo_rectangle(canvas, -size / 2, -size / 2, size + 0.4, size + 0.4);
            cairo_clip(canvas);
            scene.Use(scene[back]);
            cairo_paint(canvas);
            scene.Use(scene[front]);
            if (kind == 0) {
                scene.Disc({-size / 2, -size / 2}, size);
                scene.Use(scene[back]);
                scene.Disc({-size / 2, -size / 2}, size * 0.5);
            } else if (kind == 1) {
                scene.Disc({0, 0}, size * 0.36);
            } else if (kind == 2) {
                scene.Disc({0, -size / 2}, size / 2);
                scene.Disc({0, size / 2}, size / 2);
            } else if (kind == 3) {
                for (int i = 0; i < 4; ++i)
                    cairo_rectangle(canvas, -size / 2, -size / 2 + i * size / 4, size, size / 8);
                cairo_fill(canvas);
            } else if (kind == 4) {
                scene.Shape({{-size / 2, -size / 2}, {size / 2, -size / 2}, {-size / 2, size / 2}});
            } else {
                for (int i = 0; i < 8; ++i) {
                    cairo_move_to(canvas, 0, 0);
                    cairo_arc(canvas, 0, 0, size * 0.42, i * kPi / 4, i * kPi / 4 + kPi / 8);
                }
                cairo_fill(canvas);
            }
            cairo_restore(canvas);
        }
    }
    if (scene.IsPoster()) {
        scene.Use(scene[0]);
        cairo_rectangle(canvas, 0, 0, scene.wide, top);
        cairo_fill(canvas);
    }
    return Place::Top;
}

Place Road(Scene& scene)
{
    scene.Sky(scene[0], scene[1], scene.high * 0.55);
    const Point end{scene.centre.x, scene.high * 0.52};
    scene.Glow(end, 170, scene[2], 0.7);
    scene.Use(scene[2].Light(0.35));
    scene.Disc({end.x, end.y - 4}, 40);
    for (int layer = 0; layer < 2; ++layer) {
        scene.Use(scene[1].Mix(scene[3], 0.35 + layer * 0.25));
        scene.Hills(end.y - 12 + layer * 12, 14 - layer * 6, 2.2, layer * 2.4 + 1);
    }
    scene.Gradient({0, end.y}, {0, scene.high}, scene[1].Mix(scene[3], 0.7), scene[3], 1, 1);
    cairo_rectangle(scene.Canvas(), 0, end.y + 4, scene.wide, scene.high);
    cairo_fill(scene.Canvas());
    const double near = scene.high + 10;
    scene.Use(scene[3].Dark(0.45));
    scene.Shape({{end.x - 2, end.y + 4}, {end.x + 2, end.y + 4}, {end.x + 130, near}, {end.x - 130, near}});
    scene.Use(scene[2].Light(0.4));
    for (double at = 0.05; at < 1; at = at * 1.45 + 0.012) {
        const double next = at * 1.2;
        const auto y = [&](double part) { return end.y + 4 + (near - end.y - 4) * part; };
        scene.Shape({{end.x - 3.5 * at, y(at)},
                     {end.x + 3.5 * at, y(at)},
                     {end.x + 3.5 * next, y(next)},
                     {end.x - 3.5 * next, y(next)}});
    }
    // Lamps or trees on both sides, smaller with the distance.
    const bool lamps = scene.Any(0, 1) == 1;
    for (double at = 0.04; at < 0.9; at = at * 1.65 + 0.02) {
        const double y = end.y + 4 + (near - end.y) * at;
        for (const int side : {-1, 1}) {
            const Point foot{end.x + side * (8 + 175 * at), y};
            const double size = 26 + 190 * at;
            scene.Use(scene[3].Dark(0.55));
            if (lamps) {
                scene.Line(foot, {foot.x, foot.y - size}, 1 + 4 * at);
                scene.Line({foot.x, foot.y - size}, {foot.x - side * size * 0.16, foot.y - size}, 1 + 3 * at);
                scene.Glow({foot.x - side * size * 0.16, foot.y - size + 2}, 8 + size * 0.2, scene[2].Light(0.3), 0.9);
            } else {
                scene.Shape(
                    {{foot.x, foot.y - size * 0.8}, {foot.x - size * 0.17, foot.y}, {foot.x + size * 0.17, foot.y}});
            }
        }
    }
    return Place::Top;
}

Place Strings(Scene& scene)
{
    scene.Sky(scene[0], scene[0].Mix(scene[3], 0.5));
    const Point at = scene.centre;
    const double first = scene.Any(0.0, 6.0);
    const double knot = scene.Any(46.0, 74.0);
    cairo_t* canvas = scene.Canvas();
    for (double level = -20; level < scene.high + 60; level += 7.5) {
        cairo_new_path(canvas);
        for (double x = -4; x <= scene.wide + 4; x += 4) {
            const double away = std::hypot(x - at.x, (level - at.y) * 0.9);
            const double rise = std::exp(-away * away / (knot * knot * 2)) * knot * 1.15;
            cairo_line_to(canvas, x,
                          level - rise * (1 + 0.22 * std::sin(x / 13 + first)) +
                              std::sin(x / 60 + level / 50 + first) * 5);
        }
        const double part = std::clamp(level / scene.high, 0.0, 1.0);
        // Each line hides what lies behind it.
        cairo_path_t* path = cairo_copy_path(canvas);
        cairo_line_to(canvas, scene.wide + 4, scene.high + 80);
        cairo_line_to(canvas, -4, scene.high + 80);
        cairo_close_path(canvas);
        scene.Use(scene[0].Mix(scene[3], part * 0.5));
        cairo_fill(canvas);
        cairo_append_path(canvas, path);
        cairo_path_destroy(path);
        scene.Use(scene[1].Mix(scene[2], std::fabs(part * 2 - 1)));
        cairo_set_line_width(canvas, 2);
        cairo_stroke(canvas);
    }
    if (!scene.IsLight())
        scene.Shade();
    return Place::Bottom;
}

Place Table(Scene& scene)
{
    scene.Sky(scene[0], scene[0].Dark(0.18));
    cairo_t* canvas = scene.Canvas();
    // The cloth's pattern.
    scene.Use(scene[1], 0.14);
    for (double x = -scene.high; x < scene.wide; x += 26)
        scene.Line({x, scene.high}, {x + scene.high, 0}, 7);
    const auto plate = [&](Point at, double radius) {
        scene.Use({0, 0, 0}, 0.22);
        scene.Disc({at.x + 4, at.y + 7}, radius);
        scene.Use(scene[2].Light(0.75));
        scene.Disc(at, radius);
        scene.Gradient({at.x - radius, at.y - radius}, {at.x + radius, at.y + radius}, scene[2].Light(0.5),
                       scene[2].Light(0.85), 1, 1);
        scene.Disc(at, radius * 0.78);
        const int kind = scene.Any(0, 2);
        const int parts = scene.Any(5, 9);
        for (int i = 0; i < parts; ++i) {
            const double angle = 2 * kPi * i / parts;
            const Point food{at.x + std::cos(angle) * radius * 0.42, at.y + std::sin(angle) * radius * 0.42};
            if (kind == 0) {
                Leaf(scene, {at.x, at.y}, angle, radius * 0.7, scene[3]);
            } else {
                scene.Use(i % 2 ? scene[1] : scene[3]);
                scene.Disc(food, radius * 0.21);
                scene.Use({1, 1, 1}, 0.35);
                scene.Disc({food.x - radius * 0.06, food.y - radius * 0.07}, radius * 0.06);
            }
        }
        scene.Use(scene[1].Light(0.1));
        scene.Disc(at, radius * 0.19);
    };
    const Point main{scene.centre.x, scene.high * (scene.IsPoster() ? 0.37 : 0.48)};
    const double radius = scene.IsPoster() ? 86 : 104;
    plate(main, radius);
    plate({main.x + radius * 1.25, main.y - radius * 1.15}, radius * 0.5);
    plate({main.x - radius * 1.3, main.y + radius * 0.9}, radius * 0.42);
    // A fork on the left, a knife on the right.
    scene.Use(scene[2].Light(0.6));
    const double left = main.x - radius - 20;
    const double right = main.x + radius + 20;
    scene.Line({left, main.y - 20}, {left, main.y + radius * 0.75}, 5);
    for (const int tine : {-6, 0, 6})
        scene.Line({left + tine, main.y - 56}, {left + tine, main.y - 26}, 2.4);
    scene.Line({left - 6, main.y - 26}, {left + 6, main.y - 26}, 4);
    scene.Line({right, main.y - 2}, {right, main.y + radius * 0.75}, 5);
    cairo_move_to(canvas, right - 3, main.y);
    cairo_curve_to(canvas, right - 4, main.y - 40, right, main.y - 60, right + 4, main.y - 60);
    cairo_line_to(canvas, right + 4, main.y);
    cairo_close_path(canvas);
    cairo_fill(canvas);
    return Place::Bottom;
}

Place Stage(Scene& scene)
{
    scene.Sky(scene[0].Dark(0.6), scene[0].Dark(0.3));
    const double floor = scene.high * (scene.IsPoster() ? 0.60 : 0.68);
    const Point at{scene.centre.x, floor + 26};
    cairo_t* canvas = scene.Canvas();
    scene.Use(scene[3].Dark(0.3));
    cairo_rectangle(canvas, 0, floor, scene.wide, scene.high);
    cairo_fill(canvas);
    // Light falls from above and lies on the floor.
    const int lamps = scene.Any(1, 3);
    for (int i = 0; i < lamps; ++i) {
        const double from = at.x + (i - (lamps - 1) / 2.0) * 130;
        scene.Gradient({from, 0}, {at.x, at.y}, scene[2].Light(0.5), scene[2], 0.5, 0.10);
        scene.Shape({{from - 8, -4}, {from + 8, -4}, {at.x + 74, at.y}, {at.x - 74, at.y}});
    }
    cairo_save(canvas);
    cairo_translate(canvas, at.x, at.y);
    cairo_scale(canvas, 1, 0.24);
    scene.Use(scene[2].Light(0.35), 0.75);
    scene.Disc({0, 0}, 76);
    cairo_restore(canvas);
    // A microphone, or a chair that waits.
    scene.Use(scene[0].Dark(0.8));
    if (scene.Any(0, 1)) {
        scene.Line({at.x, at.y}, {at.x, at.y - 112}, 4);
        scene.Line({at.x - 18, at.y + 2}, {at.x + 18, at.y + 2}, 5);
        scene.Line({at.x, at.y - 112}, {at.x + 15, at.y - 128}, 6);
        scene.Use(scene[1].Light(0.2));
        scene.Disc({at.x + 19, at.y - 133}, 13);
        scene.Use(scene[0].Dark(0.7), 0.5);
        for (int i = -2; i <= 2; ++i)
            scene.Line({at.x + 19 + i * 4.5 - 5, at.y - 141}, {at.x + 19 + i * 4.5 + 5, at.y - 125}, 0.8);
    } else {
        for (const int side : {-1, 1}) {
            scene.Line({at.x + side * 20, at.y + 4}, {at.x + side * 17, at.y - 42}, 5);
            scene.Line({at.x + side * 17, at.y - 42}, {at.x + side * 19, at.y - 96}, 5);
        }
        scene.Line({at.x - 20, at.y - 42}, {at.x + 20, at.y - 42}, 8);
        scene.Line({at.x - 19, at.y - 94}, {at.x + 19, at.y - 94}, 9);
        scene.Line({at.x - 18, at.y - 72}, {at.x + 18, at.y - 72}, 5);
    }
    // Curtains.
    for (double x = 0; x < scene.wide * 0.19; x += 12) {
        for (const double edge : {x, scene.wide - x - 12}) {
            scene.Gradient({edge, 0}, {edge + 12, 0}, scene[1].Dark(0.12), scene[1].Dark(0.55), 1, 1);
            cairo_rectangle(canvas, edge, 0, 12.5, scene.high);
            cairo_fill(canvas);
        }
    }
    for (double x = 0; x < scene.wide; x += 30) {
        scene.Gradient({0, 0}, {0, 44}, scene[1].Dark(0.5), scene[1].Dark(0.05), 1, 1);
        scene.Disc({x + 15, 8}, 24);
    }
    return Place::DarkBottom;
}

Place Window(Scene& scene)
{
    scene.Sky(scene[3], scene[3].Dark(0.3));
    const double width = scene.IsPoster() ? 172 : 210;
    const double top = scene.high * 0.10;
    const double sill = scene.high * 0.68;
    const double left = scene.centre.x - width / 2;
    cairo_t* canvas = scene.Canvas();
    const auto arch = [&](double grow) {
        cairo_new_path(canvas);
        cairo_move_to(canvas, left - grow, sill + grow);
        cairo_line_to(canvas, left - grow, top + width / 2);
        cairo_arc(canvas, left + width / 2, top + width / 2, width / 2 + grow, kPi, 2 * kPi);
        cairo_line_to(canvas, left + width + grow, sill + grow);
        cairo_close_path(canvas);
    };
    scene.Glow({scene.centre.x, scene.high * 0.4}, 240, scene[2], 0.35);
    scene.Use(scene[3].Light(0.16));
    arch(9);
    cairo_fill(canvas);
    cairo_save(canvas);
    arch(0);
    cairo_clip(canvas);
    scene.Gradient({0, top}, {0, sill}, scene[0], scene[1], 1, 1);
    cairo_paint(canvas);
    scene.Use(scene[2].Light(0.3));
    scene.Disc({scene.centre.x + scene.Any(-40.0, 40.0), scene.high * 0.36}, scene.Any(20.0, 36.0));
    for (int i = 0; i < 3; ++i) {
        scene.Use(scene[1].Mix(scene[3], 0.25 + i * 0.22));
        scene.Hills(scene.high * (0.50 + i * 0.06), 9, 2.5, i * 2.0 + scene.Any(0.0, 2.0));
    }
    cairo_restore(canvas);
    scene.Use(scene[3].Light(0.16));
    scene.Line({scene.centre.x, top}, {scene.centre.x, sill}, 5);
    scene.Line({left, scene.high * 0.42}, {left + width, scene.high * 0.42}, 5);
    scene.Line({left - 18, sill + 8}, {left + width + 18, sill + 8}, 10);
    // Something on the sill: a plant and a cat.
    const double side = scene.Any(0, 1) ? 1 : -1;
    const Point pot{scene.centre.x + side * width * 0.3, sill + 2};
    for (int i = -3; i <= 3; ++i)
        Leaf(scene, {pot.x, pot.y - 18}, -kPi / 2 + i * 0.33, 50 - std::abs(i) * 4.0, scene[1].Mix(scene[3], 0.72));
    scene.Use(scene[2].Mix(scene[3], 0.25));
    scene.Shape({{pot.x - 13, pot.y - 22}, {pot.x + 13, pot.y - 22}, {pot.x + 9, pot.y}, {pot.x - 9, pot.y}});
    const Point cat{scene.centre.x - side * width * 0.2, sill + 3};
    scene.Use(scene[3].Dark(0.6));
    cairo_save(canvas);
    cairo_translate(canvas, cat.x, cat.y - 17);
    cairo_scale(canvas, 0.72, 1);
    scene.Disc({0, 0}, 19);
    cairo_restore(canvas);
    scene.Disc({cat.x, cat.y - 42}, 11);
    for (const int ear : {-1, 1})
        scene.Shape({{cat.x + ear * 10, cat.y - 58}, {cat.x + ear * 2, cat.y - 50}, {cat.x + ear * 11, cat.y - 42}});
    scene.Line({cat.x + 10, cat.y - 3}, {cat.x + 27, cat.y - 8}, 5);
    return Place::DarkBottom;
}

Place Rain(Scene& scene)
{
    scene.Sky(scene[0], scene[1], scene.high * 0.8);
    const double ground = scene.high * 0.74;
    const Point lamp{scene.centre.x + 52, scene.high * (scene.IsPoster() ? 0.37 : 0.24)};
    cairo_t* canvas = scene.Canvas();
    scene.Gradient(lamp, {lamp.x, ground}, scene[2].Light(0.4), scene[2], 0.5, 0.04);
    scene.Shape({{lamp.x - 10, lamp.y}, {lamp.x + 10, lamp.y}, {lamp.x + 96, ground + 12}, {lamp.x - 96, ground + 12}});
    scene.Glow(lamp, 66, scene[2].Light(0.4), 0.95);
    scene.Use(scene[3]);
    cairo_rectangle(canvas, 0, ground, scene.wide, scene.high);
    cairo_fill(canvas);
    for (int i = 0; i < 9; ++i) {
        scene.Use(scene[2], 0.32 - i * 0.03);
        scene.Line({lamp.x - 60 + i * 6.0, ground + 9 + i * 8}, {lamp.x + 60 - i * 7.0, ground + 9 + i * 8}, 2.5);
    }
    scene.Use(scene[3].Dark(0.5));
    scene.Line({lamp.x + 24, ground + 8}, {lamp.x + 24, lamp.y - 14}, 4);
    scene.Line({lamp.x + 24, lamp.y - 14}, {lamp.x, lamp.y - 10}, 4);
    // Umbrellas, each a half circle with a scalloped edge.
    const int people = scene.Any(1, 3);
    for (int i = 0; i < people; ++i) {
        const Point feet{scene.centre.x - 52 + i * 50.0, ground + 12 + i % 2 * 6.0};
        scene.Use(scene[3].Dark(0.55));
        scene.Figure(feet, 74);
        const Point top{feet.x, feet.y - 80};
        const Colour cloth = i % 2 ? scene[1].Light(0.25) : scene[2];
        scene.Use(cloth);
        cairo_new_path(canvas);
        cairo_arc(canvas, top.x, top.y + 14, 33, kPi, 2 * kPi);
        for (int fold = 3; fold > 0; --fold)
            cairo_arc_negative(canvas, top.x - 33 + (fold - 0.5) * 22, top.y + 14, 11, 0, kPi);
        cairo_fill(canvas);
        scene.Use(cloth.Dark(0.35));
        scene.Line({top.x, top.y - 18}, {top.x, top.y - 24}, 2);
    }
    scene.Use({1, 1, 1}, 0.28);
    for (int i = 0; i < 120; ++i) {
        const Point drop{scene.Any(-20.0, scene.wide), scene.Any(-20.0, scene.high)};
        scene.Line(drop, {drop.x - 4, drop.y + scene.Any(9.0, 22.0)}, 0.8);
    }
    return Place::Top;
}

// A face from the side, looking right, as high as "size".
void Profile(Scene& scene, Point chin, double size, bool mirrored)
{
    static constexpr std::array<Point, 22> outline{
        {{0.02, 0.30},   {0.00, 0.02},   {0.20, -0.02}, {0.34, 0.00},   {0.37, -0.07},  {0.33, -0.13},
         {0.40, -0.16},  {0.37, -0.20},  {0.40, -0.24}, {0.365, -0.28}, {0.46, -0.36},  {0.38, -0.50},
         {0.395, -0.60}, {0.37, -0.78},  {0.24, -0.94}, {0.02, -1.00},  {-0.22, -0.94}, {-0.36, -0.74},
         {-0.35, -0.48}, {-0.24, -0.26}, {-0.25, 0.02}, {-0.46, 0.30}}};
    cairo_t* canvas = scene.Canvas();
    cairo_new_path(canvas);
    const auto at = [&](std::size_t i) {
        const Point& point = outline[i % outline.size()];
        return Point{chin.x + (mirrored ? -1 : 1) * point.x * size, chin.y + point.y * size};
    };
    // Rounded through the middles of the outline's sides.
    for (std::size_t i = 0; i <= outline.size(); ++i) {
        const Point here = at(i);
        const Point next = at(i + 1);
        const Point middle{(here.x + next.x) / 2, (here.y + next.y) / 2};
        if (i == 0) {
            cairo_move_to(canvas, middle.x, middle.y);
            continue;
        }
        double x = 0;
        double y = 0;
        cairo_get_current_point(canvas, &x, &y);
        cairo_curve_to(canvas, (x + 2 * here.x) / 3, (y + 2 * here.y) / 3, (middle.x + 2 * here.x) / 3,
                       (middle.y + 2 * here.y) / 3, middle.x, middle.y);
    }
    cairo_close_path(canvas);
}

Place Faces(Scene& scene)
{
    scene.Sky(scene[0], scene[1]);
    const Point at{scene.centre.x, scene.high * 0.66};
    const double size = scene.IsPoster() ? 205 : 230;
    scene.Use(scene[2], 0.9);
    scene.Disc({at.x, at.y - size * 0.55}, size * 0.44);
    cairo_t* canvas = scene.Canvas();
    const bool facing = scene.Any(0, 1) == 1;
    for (int i = 0; i < 2; ++i) {
        const bool mirrored = i == 1;
        const double apart = (facing ? -0.50 : 0.16) * size;
        const Point chin{at.x + (mirrored ? -apart : apart), at.y + i * 12.0};
        const Colour shade = mirrored ? scene[1].Mix(scene[3], 0.5) : scene[3];
        Profile(scene, chin, size * 0.82, mirrored);
        cairo_save(canvas);
        cairo_clip(canvas);
        scene.Gradient({0, chin.y - size * 0.8}, {0, chin.y + size * 0.3}, shade, shade.Dark(0.35), facing ? 1 : 0.86,
                       1);
        cairo_paint(canvas);
        // A landscape inside the head.
        scene.Use(scene[2].Light(0.5), 0.8);
        scene.Disc({chin.x, chin.y - size * 0.56}, size * 0.07);
        for (int hill = 0; hill < 3; ++hill) {
            scene.Use(shade.Mix(scene[2], 0.30 - hill * 0.1));
            scene.Hills(chin.y - size * (0.44 - hill * 0.10), 6, 4, hill * 2.0 + i);
        }
        cairo_restore(canvas);
    }
    if (!scene.IsLight())
        scene.Shade();
    return Place::Bottom;
}

Place Whale(Scene& scene)
{
    scene.Sky(scene[0], scene[1]);
    for (int i = 0; i < 5; ++i) {
        const double from = scene.centre.x - 140 + i * 70.0;
        scene.Gradient({0, 0}, {0, scene.high * 0.8}, scene[2].Light(0.5), scene[2], 0.20, 0);
        scene.Shape({{from, -5}, {from + 26, -5}, {from - 40, scene.high}, {from - 120, scene.high}});
    }
    cairo_t* canvas = scene.Canvas();
    cairo_save(canvas);
    cairo_translate(canvas, scene.centre.x, scene.high * 0.42);
    cairo_rotate(canvas, scene.Any(-0.32, -0.08));
    const double size = (scene.IsPoster() ? 1 : 1.25) * scene.Any(0.8, 1.0);
    cairo_scale(canvas, scene.Any(0, 1) ? size : -size, size);
    const auto body = [&] {
        cairo_new_path(canvas);
        cairo_move_to(canvas, 112, -8);
        cairo_curve_to(canvas, 108, -56, 30, -66, -30, -40);
        cairo_curve_to(canvas, -62, -26, -86, -22, -106, -34);
        cairo_curve_to(canvas, -116, -48, -128, -56, -142, -54);
        cairo_curve_to(canvas, -132, -38, -130, -30, -120, -20);
        cairo_curve_to(canvas, -132, -12, -138, 0, -136, 12);
        cairo_curve_to(canvas, -118, 10, -108, 2, -98, -6);
        cairo_curve_to(canvas, -60, 26, 30, 48, 82, 30);
        cairo_curve_to(canvas, 102, 22, 112, 8, 112, -8);
        cairo_close_path(canvas);
    };
    body();
    scene.Gradient({0, -60}, {0, 40}, scene[3].Light(0.12), scene[3].Dark(0.3), 1, 1);
    cairo_fill(canvas);
    cairo_save(canvas);
    body();
    cairo_clip(canvas);
    scene.Use(scene[2].Light(0.55), 0.92);
    cairo_save(canvas);
    cairo_translate(canvas, 46, 44);
    cairo_scale(canvas, 1, 0.36);
    scene.Disc({0, 0}, 92);
    cairo_restore(canvas);
    scene.Use(scene[3], 0.55);
    for (int i = 0; i < 7; ++i)
        scene.Line({104 - i * 3.0, 12 + i * 4.6}, {-12 + i * 8.0, 17 + i * 4.6}, 1.2);
    cairo_restore(canvas);
    scene.Use(scene[3].Dark(0.35));
    cairo_move_to(canvas, 34, 22);
    cairo_curve_to(canvas, 26, 44, 4, 62, -20, 64);
    cairo_curve_to(canvas, -12, 46, -2, 28, 8, 18);
    cairo_fill(canvas);
    scene.Use({1, 1, 1});
    scene.Disc({80, -6}, 3.4);
    scene.Use({0, 0, 0});
    scene.Disc({81, -6}, 1.8);
    cairo_restore(canvas);
    for (int i = 0; i < 26; ++i) {
        const Point bubble{scene.Any(0.0, scene.wide), scene.Any(scene.high * 0.1, scene.high)};
        scene.Use({1, 1, 1}, scene.Any(0.10, 0.4));
        scene.Circle(bubble, scene.Any(1.5, 6.0));
        cairo_set_line_width(canvas, 1);
        cairo_stroke(canvas);
    }
    scene.Use(scene[3].Dark(0.45));
    scene.Hills(scene.high * 0.92, 8, 2, 1);
    for (double x = 6; x < scene.wide; x += scene.Any(14.0, 34.0)) {
        const double size = scene.Any(18.0, 54.0);
        cairo_move_to(canvas, x, scene.high);
        cairo_curve_to(canvas, x - 9, scene.high - size * 0.4, x + 11, scene.high - size * 0.7, x + 2,
                       scene.high - size);
        cairo_set_line_width(canvas, 4);
        cairo_stroke(canvas);
    }
    return Place::DarkBottom;
}

Place Balloons(Scene& scene)
{
    scene.Sky(scene[0], scene[1]);
    scene.Use(scene[1].Light(0.55));
    for (int i = 0; i < 6; ++i) {
        const Point cloud{scene.Any(0.0, scene.wide), scene.high * scene.Any(0.35, 0.86)};
        for (int puff = 0; puff < 5; ++puff)
            scene.Disc({cloud.x + puff * 13 - 26, cloud.y - (puff % 2) * 7}, 10 + (2 - std::abs(2 - puff)) * 4.0);
    }
    cairo_t* canvas = scene.Canvas();
    const auto balloon = [&](Point at, double size, std::size_t first) {
        cairo_save(canvas);
        cairo_translate(canvas, at.x, at.y);
        cairo_scale(canvas, size / 100, size / 100);
        const auto skin = [&](double narrow) {
            cairo_new_path(canvas);
            cairo_move_to(canvas, 0, 62);
            cairo_curve_to(canvas, -16 * narrow, 46, -52 * narrow, 24, -52 * narrow, -10);
            cairo_curve_to(canvas, -52 * narrow, -42, -28 * narrow, -60, 0, -60);
            cairo_curve_to(canvas, 28 * narrow, -60, 52 * narrow, -42, 52 * narrow, -10);
            cairo_curve_to(canvas, 52 * narrow, 24, 16 * narrow, 46, 0, 62);
            cairo_fill(canvas);
        };
        const Colour one = first % 2 ? scene[2] : scene[3];
        const Colour two = first % 2 ? scene[3].Mix(scene[2], 0.3) : scene[2].Light(0.5);
        for (const auto& [narrow, colour] :
             {std::pair{1.0, one}, {0.72, two}, {0.42, one.Light(0.12)}, {0.14, two.Light(0.2)}}) {
            scene.Use(colour);
            skin(narrow);
        }
        scene.Gradient({-52, 0}, {52, 0}, {1, 1, 1}, {0, 0, 0}, 0.12, 0.26);
        skin(1);
        scene.Use(scene[3].Dark(0.5));
        scene.Line({-9, 60}, {-7, 78}, 1.2);
        scene.Line({9, 60}, {7, 78}, 1.2);
        scene.Shape({{-9, 78}, {9, 78}, {7, 91}, {-7, 91}});
        cairo_restore(canvas);
    };
    const int more = scene.Any(2, 4);
    for (int i = 0; i < more; ++i)
        balloon({scene.wide * (i + 0.5) / more + scene.Any(-18.0, 18.0), scene.high * scene.Any(0.28, 0.66)},
                scene.Any(26.0, 46.0), static_cast<std::size_t>(i));
    balloon({scene.centre.x, scene.high * (scene.IsPoster() ? 0.56 : 0.46)}, 138,
            static_cast<std::size_t>(scene.Any(0, 1)));
    for (int i = 0; i < 2; ++i) {
        scene.Use(scene[1].Mix(scene[3], 0.5 + i * 0.35));
        scene.Hills(scene.high * (0.86 + i * 0.06), 9, 1.8, i * 2.2);
    }
    return Place::Top;
}

struct Family {
    const char* name;
    Place (*paint)(Scene&);
};
constexpr Family kFamilies[] = {{"dunes", Dunes},      {"sea", Sea},         {"city", City},   {"planet", Planet},
                                {"jungle", Jungle},    {"arcs", Arcs},       {"peaks", Peaks}, {"blocks", Blocks},
                                {"road", Road},        {"strings", Strings}, {"table", Table}, {"stage", Stage},
                                {"window", Window},    {"rain", Rain},       {"faces", Faces}, {"whale", Whale},
                                {"balloons", Balloons}};

} // namespace

Lettering Paint(cairo_t* canvas, const std::string& family, const std::vector<std::string>& colours, unsigned seed,
                double width, double height)
{
    cairo_save(canvas);
    Scene scene(canvas, colours, seed, width, height);
    const auto found = std::ranges::find(kFamilies, family, &Family::name);
    const Place place = (found == std::end(kFamilies) ? kFamilies[seed % std::size(kFamilies)] : *found).paint(scene);
    cairo_restore(canvas);

    Lettering lettering;
    lettering.box = place == Place::Top ? Box{20, 24, 260, 100} : Box{20, 286, 260, 80};
    lettering.colour = colours.size() > 4 && place != Place::DarkBottom ? colours[4] : "#ffffff";
    lettering.align = "middle";
    lettering.face = 1 + static_cast<int>(seed / 7 % 8);
    return lettering;
}

} // namespace standin::artwork
