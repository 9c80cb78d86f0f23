#pragma once

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <list>
#include <span>
#include <string>
#include <thread>

#include <boost/json.hpp>

#include "standin/Catalogue.h"
#include "standin/Common.h"
#include "standin/Films.h"
#include "standin/Http.h"
#include "standin/Keys.h"
#include "standin/Pictures.h"
#include "standin/Signature.h"
#include "standin/Store.h"
#include "standin/Weather.h"

namespace standin {

// An answer that is no success: its code and what it says.
struct Refusal {
    std::string code;
    std::string message;
};

class Service;

// One request to an endpoint, proven and read.
struct Call {
    Service& service;
    const Request& request;
    boost::json::value body;
    Language language = Language::English;
    std::uint64_t user = 0; // 0 when nobody is signed in

    const Catalogue& GetCatalogue() const;

    // A member of the body: its text, whatever its kind; its number, also from a text.
    std::string Text(std::string_view name) const;
    std::int64_t Number(std::string_view name) const;
    std::int64_t NumberParameter(const std::string& name) const;
    std::size_t PageSize(std::int64_t asked) const; // so many, unless that is more than a page holds

    // Runs "use" with what is kept of the signed-in user; refuses when there is none.
    template <typename Use>
    auto Change(Use use);
    template <typename Use>
    auto Look(Use use);
    void RequireUser() const;

    std::string Address(const std::string& path) const;
};

struct Endpoint {
    const char* method;
    const char* path;
    boost::json::value (*answer)(Call&);
    Proof proof = Proof::Common;
    const char* success = "00000";
    bool sealed = false; // may be encrypted with the request's key
};

std::span<const Endpoint> PageEndpoints();
std::span<const Endpoint> PlaybackEndpoints();
std::span<const Endpoint> SignInEndpoints();
std::span<const Endpoint> PersonalEndpoints();
std::span<const Endpoint> SearchEndpoints();
std::span<const Endpoint> MembershipEndpoints();

// Settles an open order, as its payment page does; false when there is no such order. The payer's profile tells of it
// so many seconds late.
bool Pay(Service& service, const std::string& orderNumber, bool succeeds, int late);

class Service {
public:
    // "folder" keeps accounts and keys, "cache" pictures and films; "data" holds the catalogue.
    Service(const std::filesystem::path& folder, const std::filesystem::path& cache, const std::filesystem::path& data);

    const Keys& GetKeys() const { return keys_; }
    const Catalogue& GetCatalogue() const { return *shown_; }
    Store& GetStore() { return store_; }
    Films& GetFilms() { return films_; }

    // Where clients find it; set before the first request.
    void SetHost(const std::string& host) { host_ = host; }
    const std::string& Host() const { return host_; }

    // What the control path has set under this name, else null.
    boost::json::value Wish(const std::string& name) const;

    // Draws the pictures of all channel pages and makes the beginnings of their first films, in the background.
    void PrepareAll();

    Answer Handle(const Request& request);

private:
    void OpenAccounts(); // those that it begins with, when there are none
    Answer Dispatch(Request request, const boost::json::value& weather, std::string& remark);
    Answer AnswerCall(const Endpoint& endpoint, const Request& request, const boost::json::value& weather,
                      std::string& remark);
    Answer AnswerFile(const Request& request);
    Answer AnswerPage(const Request& request);
    Answer Control(const Request& request);
    boost::json::value AnswerControl(const Request& request, const boost::json::value& body);
    std::uint64_t UserOf(const std::string& token);
    std::int64_t Clock() const; // as it tells and judges the time of requests
    void ShowTitles(std::size_t count);

    std::filesystem::path files_;
    Keys keys_;
    std::filesystem::path data_;
    Catalogue catalogue_;
    std::list<Catalogue> larger_; // those that were wished for; a request may still read one
    std::atomic<const Catalogue*> shown_ = &catalogue_;
    Store store_;
    Pictures pictures_;
    Films films_;
    Weather weather_;
    std::string host_;
    mutable std::mutex wishesMutex_;
    boost::json::object wishes_;
    std::atomic<bool> prepared_ = false;
    std::jthread preparing_;
};

template <typename Use>
auto Call::Change(Use use)
{
    RequireUser();
    return service.GetStore().Change([&](boost::json::object& state) {
        return use(state.at("users").as_object().at(std::to_string(user)).as_object());
    });
}

template <typename Use>
auto Call::Look(Use use)
{
    RequireUser();
    return service.GetStore().Look([&](const boost::json::object& state) {
        return use(state.at("users").as_object().at(std::to_string(user)).as_object());
    });
}

} // namespace standin
