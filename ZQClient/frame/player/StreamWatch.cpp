#include "ZQClient/frame/player/StreamWatch.h"

namespace {

constexpr int kLeastBytesInSecond = 4000;
constexpr int kFull = 10000;
constexpr int kLongestSeek = 20;    // looks that a buffer may take to fill
constexpr int kSurelyBuffering = 3; // until then it may only have begun slowly

} // namespace

void CStreamWatch::Begin(int position_ms, int longest_start)
{
    *this = {}; // what an earlier stream did tells nothing of this one
    longest_start_ = longest_start;
    way_to_ms_ = position_ms;
    arrivals_.Restart();
}

void CStreamWatch::OnBuffering(int hundredths, int position_ms)
{
    silence_ = 0;
    if (hundredths == 0) {
        buffers_since_ = looks_;
        way_to_ms_ = position_ms;
    }
    buffering_ = looks_ - buffers_since_;
    buffered_ = hundredths;
}

void CStreamWatch::OnPicture()
{
    longest_start_ = silence_ = 0;
    buffered_ = kFull;
}

void CStreamWatch::Look()
{
    ++silence_;
    if (++looks_ < longest_start_ && arrivals_.TakeBytes() >= kLeastBytesInSecond)
        silence_ = 0;
}

bool CStreamWatch::TakesTooLong() const
{
    const int longest = longest_start_ > 0 ? longest_start_ : kLongestSeek;
    return buffering_ > kSurelyBuffering && buffering_ * (kFull - buffered_) > longest * buffered_;
}

bool CStreamWatch::GoesAstray(int wished_ms) const
{
    return is_open_ && buffered_ == 0 && looks_ - buffers_since_ > kSurelyBuffering && way_to_ms_ != wished_ms;
}
