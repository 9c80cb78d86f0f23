#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "ZQClient/data/pay/VipGoodsStruct.h"
#include "ZQClient/data/pay/VipPayStruct.h"

struct ViewerChange;
namespace login {
struct UserInfo;
}

// What several windows of the membership ask of the service, as whoever is signed in.
namespace vip {

std::uint64_t GetServiceTime(); // milliseconds; 0 while it is unknown

// What a payment or a code has added to the membership; 0 when nothing, or when somebody else has signed in.
std::chrono::milliseconds GetAddedTime(const ViewerChange& change);

// The viewer has, or may have, got time, which the account can know later. Asks for it until something has changed,
// less and less often for an hour.
void AwaitTime(int question = 1);

struct Stock {
    pay::VipGoodsPage page;
    std::vector<pay::PayChannel> channels;
    const wchar_t* why_not = nullptr; // a language id: one of the questions got no answer
};
// Calls back once: when both answers are there, or as soon as one is missing.
void RequestStock(std::function<void(Stock stock)> on_answer);

// Tells the service that the viewer has seen these offers.
struct SeenOffer {
    std::int64_t goods_id = 0;
    std::int64_t offer_id = 0;
    std::uint64_t end = 0;
};
void AcknowledgeOffers(const std::vector<SeenOffer>& offers);

} // namespace vip
