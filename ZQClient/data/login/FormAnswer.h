#pragma once

#include <string>

// The answers to what a viewer sends from the windows for signing in, for a new account and for a new password.
namespace login {

struct FormAnswer {
    bool good = false;
    std::string code;                 // empty when there was none to read
    std::string message;              // why the service refuses, for the viewer; may be empty
    const wchar_t* why_not = nullptr; // a language id, for then
};

struct QrCodeInfo {
    std::string oauthKey; // asks for the state, and so fetches the token
    std::string url;      // what the code says
};

inline constexpr char kQrCodeExpired[] = "A0412";

// The log gets who asks and the answer's code; its data may hold a token.
FormAnswer JudgeFormAnswer(const char* caller, const std::string& answer);
FormAnswer ParseAccountCheck(const char* caller, const std::string& answer, bool& has_account);
QrCodeInfo ParseQrCodeInfo(const std::string& answer); // empty after a failure
FormAnswer ParseQrCodeState(const std::string& answer, bool& is_granted);

} // namespace login
