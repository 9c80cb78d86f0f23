/*
 * Feeds the watch over a stream by hand with what an engine would report, and checks when it calls
 * the stream silent, too slow or astray. Time is counted in calls of Look, so no test has to wait
 * for a clock. Bytes are the exception: they travel over a real connection inside this process.
 */
#include <doctest/doctest.h>

#include <boost/asio.hpp>

#include "ZQClient/frame/player/StreamWatch.h"

namespace {

// A connection whose other end is here, too.
class Line {
public:
    Line()
    {
        // Port 0 lets the system choose a free one. The connection is made before it is accepted,
        // which works on one thread because the acceptor is listening already.
        tcp::acceptor acceptor(io_, {boost::asio::ip::address_v4::loopback(), 0});
        near_.connect(acceptor.local_endpoint());
        acceptor.accept(far_);
    }
    void Send(std::size_t bytes) { boost::asio::write(far_, boost::asio::buffer(std::string(bytes, 'x'))); }

private:
    using tcp = boost::asio::ip::tcp;
    boost::asio::io_context io_;
    tcp::socket near_{io_};
    tcp::socket far_{io_};
};

void Look(CStreamWatch& watch, int times)
{
    while (times-- > 0)
        watch.Look();
}

} // namespace

TEST_CASE("Whatever the engine tells of a film ends its silence")
{
    CStreamWatch watch;
    watch.Begin(0, 120);
    Look(watch, 8);
    CHECK(watch.Silence() == 8);
    watch.OnBuffering(5000, 0);
    CHECK(watch.Silence() == 0);
    Look(watch, 3);
    watch.OnPicture();
    CHECK(watch.Silence() == 0);
}

TEST_CASE("A stream may take long to begin as long as bytes arrive")
{
    // With 5000 bytes before each look the silence after nine looks is only 4, whereas 3000 are
    // too few to count. Once there has been a picture, bytes no longer help and all nine looks are
    // silent.
    const struct {
        std::size_t bytes; // before each look
        bool has_picture;
        int silence; // after nine looks
    } cases[] = {{5000, false, 4}, {3000, false, 9}, {5000, true, 9}};
    for (const auto& c : cases) {
        CAPTURE(c.bytes);
        CAPTURE(c.has_picture);
        CStreamWatch watch;
        watch.Begin(0, 6);
        Line line;
        if (c.has_picture)
            watch.OnPicture();
        for (int look = 0; look < 9; ++look) {
            line.Send(c.bytes);
            watch.Look();
        }
        CHECK(watch.Silence() == c.silence);
    }
}

TEST_CASE("A buffer that would take longer to fill than a seek may is not waited for")
{
    // What counts is the filling for each look: 1500 after four looks is 375 and 3000 after ten is
    // 300, both too slow, while 625 and 600 will do. After three looks it is too early to judge,
    // however little has come.
    const struct {
        int looks;
        int hundredths;
        bool takes_too_long;
    } cases[] = {{3, 1, false}, {4, 1500, true}, {4, 2500, false}, {10, 3000, true}, {10, 6000, false}};
    for (const auto& c : cases) {
        CAPTURE(c.looks);
        CAPTURE(c.hundredths);
        CStreamWatch watch;
        watch.Begin(0, 120);
        watch.OnPicture();
        watch.OnBuffering(0, 500'000);
        Look(watch, c.looks);
        watch.OnBuffering(c.hundredths, 500'000);
        CHECK(watch.TakesTooLong() == c.takes_too_long);
    }
}

TEST_CASE("An engine on its way to a far place hears of no other one until its buffer begins to fill")
{
    CStreamWatch watch;
    watch.Begin(500'000, 120);
    watch.OnBuffering(0, 500'000);
    Look(watch, 4);
    CHECK_FALSE(watch.GoesAstray(0)); // it has yet to open the film
    watch.OnOpened();
    CHECK(watch.GoesAstray(0));
    CHECK_FALSE(watch.GoesAstray(500'000));
    // Once the buffer fills, a place of 0 no longer counts as astray, although the film was to
    // begin at 500,000.
    watch.OnBuffering(100, 500'000);
    CHECK_FALSE(watch.GoesAstray(0));

    // So it is with the next film, whatever became of this one.
    watch.OnPicture();
    watch.Begin(500'000, 120);
    watch.OnOpened();
    Look(watch, 4);
    CHECK(watch.GoesAstray(0));
}
