/*
 * Works out which comments are in flight at a time of the film, in which lane and how far along.
 * Add files the texts under their second, MoveTo launches those whose start has come and drops
 * those that have left, and JumpTo builds the flights anew by replaying the last few seconds. A
 * replay needs the clock set back and the lanes freed first.
 */
#include "ZQClient/ui/player/DanmuTracks.h"

#include <algorithm>
#include <limits>

#include "ZQClient/data/env/EnvManager.h"
#include "utility/String.h"

namespace {

constexpr double kPixelsPerMs = 3.0 / 16; // whole pixels at each step of the screen
constexpr int kCommentGap = 48;           // between two in a lane
constexpr int kUsualWidth = 400;
constexpr std::size_t kLongestComment = 60;
constexpr std::size_t kMostInSecond = 16;
constexpr int kLastSecond = 24 * 3600;

int TimeFor(int pixels)
{
    return static_cast<int>(pixels / kPixelsPerMs);
}

} // namespace

DanmuDisplayMode GetDanmuSetting()
{
    const int mode = CZQClientEnvManager::GetInstance().GetSettings().danmu.danmu_switch;
    // A stored number other than 1 or 2 counts as DANMU_ALL, so the result can serve as an index
    // from 0 to 2.
    return mode == DANMU_SELECTION || mode == DANMU_OFF ? static_cast<DanmuDisplayMode>(mode) : DANMU_ALL;
}

std::wstring CDanmuTracks::ShownText(const std::wstring& text)
{
    std::wstring shown = text.size() > kLongestComment ? text.substr(0, kLongestComment) + L'…' : text;
    std::ranges::replace_if(
        shown, [](wchar_t character) { return character < L' ' || character == 0x2028 || character == 0x2029; }, L' ');
    return shown.find_first_not_of(L' ') == std::wstring::npos ? std::wstring() : shown;
}

void CDanmuTracks::Add(const channel::DanmuMap& comments)
{
    for (const auto& [second, list] : comments) {
        // Relies on ascending seconds: whatever follows is later still. The limit also keeps
        // second * 1000 within an int.
        if (second > kLastSecond)
            break;
        std::vector<std::wstring>& texts = texts_[second];
        for (auto comment = list.begin(); comment != list.end() && texts.size() < kMostInSecond; ++comment) {
            std::wstring text = ShownText(utility::string::s2ws(comment->d));
            if (!text.empty() && std::ranges::find(texts, text) == texts.end())
                texts.push_back(std::move(text));
        }
    }
    // Comments already due get into mid-flight only by a replay, which is done here when it
    // disturbs no others.
    if (flights_.empty())
        JumpTo(time_ms_);
}

void CDanmuTracks::Clear()
{
    texts_.clear();
    JumpTo(time_ms_);
}

void CDanmuTracks::SetRoom(int width, int lanes)
{
    const auto count = static_cast<std::size_t>(std::max(lanes, 0));
    if (width == width_ && count == lane_free_ms_.size())
        return;
    width_ = width;
    lane_free_ms_.resize(count);
    JumpTo(time_ms_);
}

void CDanmuTracks::MoveTo(int time_ms)
{
    // Those of one second are spread over it.
    for (auto second = texts_.lower_bound(time_ms_ / 1000); second != texts_.end() && second->first * 1000 <= time_ms;
         ++second) {
        const std::vector<std::wstring>& texts = second->second;
        for (std::size_t i = 0; i < texts.size(); ++i) {
            // Four texts in second 10 start at 10000, 10250, 10500 and 10750. A start equal to the
            // old time is left out, as the move that ended there has dealt with it.
            const int start = second->first * 1000 + static_cast<int>(i * 1000 / texts.size());
            if (start > time_ms_ && start <= time_ms)
                Launch(texts[i], start);
        }
    }
    time_ms_ = time_ms;
    std::erase_if(flights_,
                  [this](const Flight& flight) { return GetDistance(flight) >= width_ + flight.picture.width; });
}

void CDanmuTracks::JumpTo(int time_ms)
{
    flights_.clear();
    std::ranges::fill(lane_free_ms_, std::numeric_limits<int>::min());
    // At a width of 1280 the replay begins 8960 ms back, enough for a comment 400 wide to cross.
    time_ms_ = time_ms - TimeFor(width_ + kUsualWidth);
    MoveTo(time_ms);
}

void CDanmuTracks::Launch(const std::wstring& text, int start_ms)
{
    const auto lane = std::ranges::find_if(lane_free_ms_, [start_ms](int free_ms) { return free_ms <= start_ms; });
    if (lane == lane_free_ms_.end())
        return;
    // A picture 200 wide holds its lane for 248 pixels of flight, which is 1322 ms.
    flights_.push_back({painter_(text), static_cast<int>(lane - lane_free_ms_.begin()), start_ms});
    *lane = start_ms + TimeFor(flights_.back().picture.width + kCommentGap);
}

int CDanmuTracks::GetDistance(const Flight& flight) const
{
    return static_cast<int>((time_ms_ - flight.start_ms) * kPixelsPerMs);
}
