#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include <boost/json.hpp>

// The accounts in the store's state. Every function is called while the store is held.
namespace standin::accounts {

using State = boost::json::object;

struct NewAccount {
    std::string email;
    std::string countryCode;
    std::string mobile;
    std::string password;
    std::string name;
};

std::uint64_t Create(State& state, const NewAccount& account);
std::uint64_t FindByEmail(const State& state, const std::string& email); // 0 when there is none
std::uint64_t FindByMobile(const State& state, const std::string& countryCode, const std::string& mobile);

boost::json::object& Get(State& state, std::uint64_t user);

// A new token that signs this user in. Only a digest of it is kept.
std::string GiveToken(State& state, std::uint64_t user);
std::uint64_t UserOf(const State& state, const std::string& token);
void DropToken(State& state, const std::string& token);
void DropTokens(State& state, std::uint64_t user); // all

// A code for "whom" ("mira@example.org", "+351 912555018"), as it would go out by e-mail or phone.
std::string GiveCode(State& state, const std::string& whom);
bool HasCode(const State& state, const std::string& whom, const std::string& code);
void DropCode(State& state, const std::string& whom);

// Lengthens the membership by so many days, from today when it has run out.
void AddMembership(boost::json::object& user, int days);

} // namespace standin::accounts
