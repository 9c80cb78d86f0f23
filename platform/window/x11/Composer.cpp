/*
 * Draws the children of redirected frames into those frames, on a thread of its own. Compose tells
 * the server to stop showing a frame's children by itself and sends the frame's id to a mailbox
 * window; the thread, on a second connection, then builds a Frame with a Layer for the children
 * that show. Events mark areas as spoilt and keep the layers up to date, and after a batch of them
 * Draw repaints what is spoilt. Once the thread runs, the frames belong to it alone. CanCompose
 * must have returned true before Compose is called, since there is no mailbox otherwise.
 */
#include "platform/window/x11/Composer.h"

#include <X11/extensions/Xcomposite.h>
#include <X11/extensions/Xdamage.h>
#include <X11/extensions/Xrender.h>
#include <X11/extensions/shape.h>
#include <cairo.h>
#include <glog/logging.h>
#include <poll.h>
#include <pthread.h>
#include <signal.h>

#include <algorithm>
#include <map>
#include <memory>
#include <ranges>
#include <thread>
#include <utility>
#include <vector>

#include "platform/window/x11/Server.h"
#include "platform/window/x11/Subjects.h"

namespace platform::x11 {

namespace {

// A desktop's compositor can miss what is drawn while it brings a window back or gives it a new size. So all is drawn
// once more after a new size, and after something has come or gone, which nothing else may ever draw again.
constexpr int AfterChange = 500; // milliseconds

// A set of pixels.
class Area {
public:
    Area() = default;
    Area(int x, int y, int width, int height) { Add(x, y, width, height); }
    // Starts from the empty region that region_ gets by default, so the copy owns its pixels. An
    // Area that has been moved from has no region and may only be assigned to or destroyed.
    Area(const Area& other) { *this += other; }
    Area(Area&&) = default;
    Area& operator=(Area&&) = default;

    bool IsEmpty() const { return cairo_region_is_empty(region_.get()); }
    void Add(int x, int y, int width, int height)
    {
        const cairo_rectangle_int_t rectangle{x, y, width, height};
        cairo_region_union_rectangle(region_.get(), &rectangle);
    }
    void operator+=(const Area& other) { cairo_region_union(region_.get(), other.region_.get()); }
    Area operator-(const Area& other) const { return With(cairo_region_subtract, other); }
    Area operator&(const Area& other) const { return With(cairo_region_intersect, other); }
    Area Moved(POINT by) const
    {
        Area result = *this;
        cairo_region_translate(result.region_.get(), by.x, by.y);
        return result;
    }

    template <typename Function>
    void ForEachRectangle(Function function) const
    {
        for (int i = 0; i < cairo_region_num_rectangles(region_.get()); ++i) {
            cairo_rectangle_int_t part;
            cairo_region_get_rectangle(region_.get(), i, &part);
            function(part.x, part.y, static_cast<unsigned>(part.width), static_cast<unsigned>(part.height));
        }
    }

private:
    Area With(decltype(&cairo_region_union) operation, const Area& other) const
    {
        // cairo changes its first operand in place, so the work is done on a copy and both
        // operands stay as they were.
        Area result = *this;
        operation(result.region_.get(), other.region_.get());
        return result;
    }

    std::unique_ptr<cairo_region_t, decltype(&cairo_region_destroy)> region_{cairo_region_create(),
                                                                             cairo_region_destroy};
};

// A child of a frame that shows, with all that lies inside it.
struct Layer {
    Picture picture = NoXid;
    Damage damage = NoXid;
    bool translucent = false;
    POINT place; // in the frame
    SIZE size;
    Area outline; // from its own corner, without the rows that can't be seen

    Area InFrame() const { return outline.Moved(place); }
};

// Changes gather in spoilt_, in the frame's own coordinates, until Draw takes them. While
// knows_order_ is false, order_ may be stale, and again_at_ is 0 when no later redraw is due.
class Frame {
public:
    Frame(Display* display, ::Window id, const XWindowAttributes& attributes);
    ~Frame();
    Frame(const Frame&) = delete;
    Frame& operator=(const Frame&) = delete;

    bool Holds(::Window child) const { return layers_.contains(child); }
    void AddLayer(::Window child);
    void RemoveLayer(::Window child);
    void Configure(const XConfigureEvent& event); // of the frame or of a child
    void ReadOutline(::Window child);
    void Spoil(::Window window, int x, int y, int width, int height); // a part of the frame or of a child
    void DropBack();
    bool Draw(); // what is spoilt; false when nothing was
    bool WillDrawAgain() const { return again_at_ != 0; }

private:
    Picture MakePicture(Drawable drawable, XRenderPictFormat* format);
    Picture Back();
    std::vector<::Window> ReadChildren(::Window window);
    void ReadOrder();
    void DrawAgain() { again_at_ = NowMilliseconds() + AfterChange; }
    void Copy(int operation, Picture from, POINT its_place, Picture to, const Area& area);
    void Blacken(Picture picture, const Area& area);

    Display* display_;
    ::Window id_;
    XRenderPictFormat* format_;
    SIZE size_;
    Picture front_;
    Picture back_ = NoXid; // where layers are blended, so that nobody sees half of the work
    std::map<::Window, Layer> layers_;
    std::vector<::Window> order_; // the lowest first
    bool knows_order_ = false;
    Area spoilt_;
    std::int64_t again_at_ = 0;
};

Frame::Frame(Display* display, ::Window id, const XWindowAttributes& attributes)
    : display_(display),
      id_(id),
      format_(XRenderFindVisualFormat(display, attributes.visual)),
      size_{attributes.width, attributes.height},
      front_(MakePicture(id, format_))
{
    // AddLayer clears knows_order_ but leaves order_ itself alone, so the loop can walk through
    // it.
    ReadOrder();
    for (const ::Window child : order_)
        AddLayer(child);
}

// The server has dropped what belonged to the windows.
Frame::~Frame()
{
    // The back picture stands on a pixmap, which does not go when the windows do, so it has to be
    // freed by hand.
    DropBack();
}

Picture Frame::MakePicture(Drawable drawable, XRenderPictFormat* format)
{
    XRenderPictureAttributes attributes{};
    // Reading a child then includes what its own subwindows show, and drawing into the frame is
    // not clipped by its children.
    attributes.subwindow_mode = IncludeInferiors;
    return XRenderCreatePicture(display_, drawable, format, CPSubwindowMode, &attributes);
}

Picture Frame::Back()
{
    if (back_)
        return back_;
    const Pixmap pixels = XCreatePixmap(display_, id_, static_cast<unsigned>(size_.cx), static_cast<unsigned>(size_.cy),
                                        static_cast<unsigned>(format_->depth));
    back_ = MakePicture(pixels, format_);
    XFreePixmap(display_, pixels); // goes with the picture
    return back_;
}

void Frame::DropBack()
{
    if (back_)
        XRenderFreePicture(display_, std::exchange(back_, NoXid));
}

void Frame::AddLayer(::Window child)
{
    XWindowAttributes attributes;
    // A child can be reported twice, once by the list in the constructor and once by a MapNotify,
    // or be gone by now. InputOnly windows have no pixels to draw.
    if (Holds(child) || !XGetWindowAttributes(display_, child, &attributes) || attributes.c_class != InputOutput ||
        attributes.map_state == IsUnmapped)
        return;
    XRenderPictFormat* format = XRenderFindVisualFormat(display_, attributes.visual);
    if (!format)
        return;
    // With raw rectangles each damage event carries its own area, so the damage never has to be
    // subtracted to get the next one.
    layers_[child] = {.picture = MakePicture(child, format),
                      .damage = XDamageCreate(display_, child, XDamageReportRawRectangles),
                      .translucent = format->direct.alphaMask != 0,
                      .place = {attributes.x, attributes.y},
                      .size = {attributes.width, attributes.height}};
    XShapeSelectInput(display_, child, ShapeNotifyMask);
    // Both masks serve ReadOutline: a change of VEMO_INK gives other rows, and a subwindow that is
    // mapped makes them useless.
    if (layers_[child].translucent)
        XSelectInput(display_, child, PropertyChangeMask | SubstructureNotifyMask);
    ReadOutline(child);
    knows_order_ = false;
    DrawAgain();
}

void Frame::RemoveLayer(::Window child)
{
    const auto layer = layers_.extract(child);
    if (!layer)
        return;
    // What lay beneath has to be drawn here now. order_ may keep the child's id, as Draw skips ids
    // without a layer.
    spoilt_ += layer.mapped().InFrame();
    DrawAgain();
    XDamageDestroy(display_, layer.mapped().damage);
    XRenderFreePicture(display_, layer.mapped().picture);
}

void Frame::Configure(const XConfigureEvent& event)
{
    if (event.window == id_ && (event.width != size_.cx || event.height != size_.cy)) {
        size_ = {event.width, event.height};
        // The back has the old size; the next Draw that blends makes a new one.
        DropBack();
        Spoil(id_, 0, 0, size_.cx, size_.cy);
        DrawAgain();
    }
    if (!Holds(event.window))
        return;
    Layer& layer = layers_[event.window];
    // The old place must be spoilt before it is overwritten. ReadOutline comes after the new place
    // and size, because it clips to the size and spoils the new rectangle.
    spoilt_ += layer.InFrame();
    layer.place = {event.x, event.y};
    layer.size = {event.width, event.height};
    ReadOutline(event.window);
    // A ConfigureNotify also tells of a new place in the stack, which the layer itself does not
    // hold.
    knows_order_ = false;
}

void Frame::ReadOutline(::Window child)
{
    Layer& layer = layers_[child];
    int count = 0;
    int ordering;
    const std::unique_ptr<XRectangle[], decltype(&XFree)> parts(
        XShapeGetRectangles(display_, child, ShapeBounding, &count, &ordering), XFree);
    Area outline;
    for (const XRectangle* part = parts.get(); part && part != parts.get() + count; ++part)
        outline.Add(part->x, part->y, part->width, part->height);
    layer.outline = outline & Area(0, 0, layer.size.cx, layer.size.cy);
    // The whole rectangle is spoilt, not just the new outline, so that pixels which have just left
    // the outline are drawn again without this layer.
    Spoil(child, 0, 0, layer.size.cx, layer.size.cy);

    const auto rows = ReadNumbers(child, GetServer().atoms.VEMO_INK, display_);
    if (rows.empty() || !ReadChildren(child).empty()) // it does not know what those show
        return;
    Area ink;
    // The second number is an end, not a length: 10 and 30 add 20 rows, 10 to 29. A last number
    // without a partner is passed over.
    for (std::size_t i = 0; i + 1 < rows.size(); i += 2)
        ink.Add(0, static_cast<int>(rows[i]), layer.size.cx, static_cast<int>(rows[i + 1] - rows[i]));
    layer.outline = layer.outline & ink;
}

std::vector<::Window> Frame::ReadChildren(::Window window)
{
    ::Window other;
    ::Window* first = nullptr;
    unsigned count = 0;
    if (!XQueryTree(display_, window, &other, &other, &first, &count) || !first)
        return {};
    const std::vector children(first, first + count);
    XFree(first);
    return children;
}

void Frame::ReadOrder()
{
    order_ = ReadChildren(id_);
    knows_order_ = true;
}

void Frame::Spoil(::Window window, int x, int y, int width, int height)
{
    // Events count from the corner of their own window. Damage at (5, 5) in a child placed at
    // (100, 50) spoils (105, 55) of the frame; the frame itself is no layer, so its corner is (0,
    // 0).
    const POINT corner = Holds(window) ? layers_[window].place : POINT();
    spoilt_.Add(corner.x + x, corner.y + y, width, height);
}

void Frame::Copy(int operation, Picture from, POINT its_place, Picture to, const Area& area)
{
    area.ForEachRectangle([&](int x, int y, unsigned width, unsigned height) {
        // The area is in the frame's coordinates, the source in its own: for a layer at (100, 50),
        // the frame's pixel (120, 60) is read from (20, 10).
        XRenderComposite(display_, operation, from, NoXid, to, x - its_place.x, y - its_place.y, 0, 0, x, y, width,
                         height);
    });
}

void Frame::Blacken(Picture picture, const Area& area)
{
    constexpr XRenderColor black{0, 0, 0, 0xFFFF};
    area.ForEachRectangle([&](int x, int y, unsigned width, unsigned height) {
        XRenderFillRectangle(display_, PictOpSrc, picture, &black, x, y, width, height);
    });
}

// What lies under something opaque is left out, and what has nothing above it goes straight to the frame.
bool Frame::Draw()
{
    // Each call of DrawAgain sets the time anew, so a run of changes ends in one full redraw, 500
    // ms after the last.
    if (again_at_ && NowMilliseconds() >= again_at_) {
        again_at_ = 0;
        Spoil(id_, 0, 0, size_.cx, size_.cy);
    }
    Area open = std::exchange(spoilt_, {}) & Area(0, 0, size_.cx, size_.cy);
    if (open.IsEmpty())
        return false;
    if (!knows_order_)
        ReadOrder();

    // Going down from the top, open holds the spoilt pixels that nothing opaque has covered yet,
    // so each part is what can be seen of its layer.
    std::vector<std::pair<const Layer*, Area>> seen; // the highest first
    // Take a film that fills a frame of 100 rows, under controls with ink in rows 80 to 99, all
    // spoilt. The controls' part and blended are those rows, the film's part is everything, and
    // open ends up empty. So rows 0 to 79 go straight to the frame and only the other 20 pass
    // through the back.
    Area blended;
    for (auto child = order_.rbegin(); child != order_.rend(); ++child) {
        if (!Holds(*child))
            continue;
        const Layer& layer = layers_[*child];
        const Area& part = seen.emplace_back(&layer, open & layer.InFrame()).second;
        if (layer.translucent)
            blended += part;
        else
            open = open - part;
    }

    // With nothing to blend there are no rectangles in the steps that use back, so NoXid never
    // reaches the server.
    const Picture back = blended.IsEmpty() ? NoXid : Back();
    // Where only see-through layers lie, they need a ground, or they would be blended with what an
    // earlier Draw left in the back.
    Blacken(back, open & blended);
    for (auto entry = seen.rbegin(); entry != seen.rend(); ++entry) {
        const auto& [layer, part] = *entry;
        Copy(layer->translucent ? PictOpOver : PictOpSrc, layer->picture, layer->place, back, part & blended);
    }
    Blacken(front_, open - blended);
    // Order does not matter here: a see-through layer has nothing left outside blended, and the
    // opaque parts do not overlap.
    for (const auto& [layer, part] : seen)
        Copy(PictOpSrc, layer->picture, layer->place, front_, part - blended);
    Copy(PictOpSrc, back, {}, front_, blended);
    return true;
}

class Composer {
public:
    bool Connect();
    ::Window GetMailbox() const { return mailbox_; }
    void Run();

private:
    void Adopt(::Window id);
    void Handle(const XEvent& event);
    Frame* FindFrame(::Window frame_or_child);
    bool ChangesOutline(const XEvent& event) const;

    Display* display_ = nullptr;
    bool lost_ = false;
    ::Window mailbox_ = NoXid; // new frames are told to it, so the server knows them by then
    int damage_events_ = 0;
    int shape_events_ = 0;
    std::map<::Window, Frame> frames_;
};

bool Composer::Connect()
{
    display_ = XOpenDisplay(DisplayString(TheDisplay()));
    if (!display_)
        return false;
    SetSecondDisplay(display_);
    // Without this, Xlib would end the whole process when the connection breaks. It keeps the
    // address of lost_, so a Composer must not be moved after this.
    XSetIOErrorExitHandler(
        display_, [](Display*, void* lost) { *static_cast<bool*>(lost) = true; }, &lost_);
    int other;
    if (!XCompositeQueryExtension(display_, &other, &other) || !XRenderQueryExtension(display_, &other, &other) ||
        !XDamageQueryExtension(display_, &damage_events_, &other) ||
        !XShapeQueryExtension(display_, &shape_events_, &other)) {
        XCloseDisplay(display_);
        return false;
    }
    mailbox_ = XCreateWindow(display_, DefaultRootWindow(display_), -1, -1, 1, 1, 0, 0, InputOnly, nullptr, 0, nullptr);
    // The mailbox must exist in the server before another connection sends to it.
    XSync(display_, False);
    return true;
}

void Composer::Run()
{
    while (!lost_) {
        // XPending also sends out waiting requests, and it may be the call that finds the
        // connection lost, so lost_ is looked at again after it.
        if (XPending(display_) == 0 && !lost_) {
            pollfd connection{ConnectionNumber(display_), POLLIN, 0};
            // While a redraw is due, it wakes every 125 ms to look at the clock; otherwise it
            // sleeps until the server has something to say.
            const bool is_due = std::ranges::any_of(frames_ | std::views::values, &Frame::WillDrawAgain);
            poll(&connection, 1, is_due ? AfterChange / 4 : -1);
        }
        // The count is taken once, so a steady stream of events can't keep Draw from its turn, and
        // many small damages end in one drawing.
        for (int count = XPending(display_); count > 0 && !lost_; --count) {
            XEvent event;
            XNextEvent(display_, &event);
            Handle(event);
        }
        bool drew = false;
        for (auto& [id, frame] : frames_)
            drew |= frame.Draw();
        if (drew) // a slow server gets fewer pictures, not a longer queue
            XSync(display_, False);
    }
}

void Composer::Adopt(::Window id)
{
    // Events are asked for before the children are listed, so a child that is mapped in between is
    // still reported.
    XSelectInput(display_, id, StructureNotifyMask | SubstructureNotifyMask | ExposureMask);
    XWindowAttributes attributes;
    // A frame that has gone already is left out, and one that is known keeps its Frame.
    if (XGetWindowAttributes(display_, id, &attributes))
        frames_.try_emplace(id, display_, id, attributes);
}

Frame* Composer::FindFrame(::Window frame_or_child)
{
    for (auto& [id, frame] : frames_) {
        if (id == frame_or_child || frame.Holds(frame_or_child))
            return &frame;
    }
    return nullptr;
}

bool Composer::ChangesOutline(const XEvent& event) const
{
    // ReadOutline reads the bounding shape only, so changes of other kinds make no difference.
    if (event.type == shape_events_ + ShapeNotify)
        return reinterpret_cast<const XShapeEvent&>(event).kind == ShapeBounding;
    return event.type == MapNotify ||
           (event.type == PropertyNotify && event.xproperty.atom == GetServer().atoms.VEMO_INK);
}

void Composer::Handle(const XEvent& event)
{
    const ::Window window = event.xany.window;
    if (event.type == ClientMessage && window == mailbox_)
        Adopt(static_cast<::Window>(event.xclient.data.l[0]));
    // For notices about children, window is the frame that they were reported to; for damage and
    // shapes it is the child.
    Frame* frame = FindFrame(window);
    if (!frame)
        return;
    if (event.type == damage_events_ + XDamageNotify) {
        const XRectangle& area = reinterpret_cast<const XDamageNotifyEvent&>(event).area;
        frame->Spoil(window, area.x, area.y, area.width, area.height);
    } else if (frame->Holds(window)) {
        // Whatever else a layer's window reports ends here, so news of its subwindows is not taken
        // for news of the frame's children.
        if (ChangesOutline(event))
            frame->ReadOutline(window);
    } else if (event.type == Expose) {
        frame->Spoil(window, event.xexpose.x, event.xexpose.y, event.xexpose.width, event.xexpose.height);
    } else if (event.type == ConfigureNotify && !event.xany.send_event) {
        frame->Configure(event.xconfigure);
    } else if (event.type == MapNotify && event.xmap.window != window) {
        frame->AddLayer(event.xmap.window);
    } else if (event.type == UnmapNotify && event.xunmap.window != window) {
        frame->RemoveLayer(event.xunmap.window);
    } else if (event.type == UnmapNotify) {
        // The frame itself is hidden, so the back's memory can go until something is blended
        // again.
        frame->DropBack();
    } else if (event.type == DestroyNotify) {
        // The id of a child erases nothing, as the keys are frames; its layer went with the
        // UnmapNotify that comes first. After this, frame may point to nothing.
        frames_.erase(event.xdestroywindow.window);
    }
}

// It works until the process ends, so it is never destroyed.
Composer* Start()
{
    auto composer = std::make_unique<Composer>();
    if (!composer->Connect()) {
        LOG(WARNING) << "Composer::Start the X server can't compose; every pop-up is a window of the desktop";
        return nullptr;
    }
    std::thread([running = composer.get()] {
        pthread_setname_np(pthread_self(), "composer");
        sigset_t for_others;
        sigemptyset(&for_others);
        for (const int signal : {SIGTERM, SIGINT, SIGHUP, SIGCHLD, SIGPIPE})
            sigaddset(&for_others, signal);
        // Signals sent to the process are then handled by another thread, not in the middle of
        // drawing.
        pthread_sigmask(SIG_BLOCK, &for_others, nullptr);
        running->Run();
    }).detach();
    return composer.release();
}

Composer* TheComposer()
{
    // Made once, even when several threads ask at the same time. A failure is kept too, and not
    // tried again.
    static Composer* const composer = Start();
    return composer;
}

} // namespace

bool CanCompose()
{
    return TheComposer() != nullptr;
}

void Compose(::Window frame)
{
    XCompositeRedirectSubwindows(TheDisplay(), frame, CompositeRedirectManual);
    XEvent event{};
    event.xclient.type = ClientMessage;
    event.xclient.window = TheComposer()->GetMailbox();
    event.xclient.format = 32;
    event.xclient.data.l[0] = static_cast<long>(frame);
    // With an empty mask, the event goes to the client that created the window, which is the
    // composer's own connection.
    XSendEvent(TheDisplay(), event.xclient.window, False, NoEventMask, &event);
}

} // namespace platform::x11
