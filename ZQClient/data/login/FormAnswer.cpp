/*
 * Turns the answers to sign-in forms into a FormAnswer. Read joins the judgement of the answer
 * with the reason to show, and Logged adds the log line. The QR code's state goes without that
 * line, and its first data comes back as a record instead.
 */
#include "ZQClient/data/login/FormAnswer.h"

#include "ZQClient/data/json/Answer.h"

namespace login {

using namespace data;

constexpr auto Table(Of<QrCodeInfo>)
{
    using R = QrCodeInfo;
    return Record{kBreaksAll, Member("oauthKey", &R::oauthKey), Member("url", &R::url)};
}

namespace {

AnswerRules Rules(const char* caller)
{
    return {.parser = caller,
            .not_json = "json failed",
            .wrong_code = "json wrong code: ",
            .wrong_data = "json wrong data",
            .exception = "json exception: "};
}

FormAnswer Read(const char* caller, const std::string& answer, const ReadJson& read_data)
{
    const Judgement judgement = Judge(Rules(caller), answer, read_data);
    return {judgement.good, judgement.code, judgement.message, WhyNot(answer)};
}

FormAnswer Logged(const char* caller, FormAnswer answer)
{
    LOG(ERROR) << caller << " response " << (answer.code.empty() ? "empty" : answer.code);
    return answer;
}

} // namespace

FormAnswer JudgeFormAnswer(const char* caller, const std::string& answer)
{
    return Logged(caller, Read(caller, answer, nullptr));
}

FormAnswer ParseAccountCheck(const char* caller, const std::string& answer, bool& has_account)
{
    return Logged(caller, Read(caller, answer, [&](const JsonValue& data) {
                      // Runs only when the answer gets as far as its data; before that has_account
                      // keeps the caller's value. Data that is not a boolean sets it to false and
                      // makes the reader refuse.
                      has_account = data.is_bool() && data.get_bool();
                      return data.is_bool();
                  }));
}

QrCodeInfo ParseQrCodeInfo(const std::string& answer)
{
    return ParseRecord<QrCodeInfo>(Rules("login::ParseQrCodeInfo"), answer);
}

FormAnswer ParseQrCodeState(const std::string& answer, bool& is_granted)
{
    // Set first, because the reader below may not run at all.
    is_granted = false;
    return Read("login::ParseQrCodeState", answer, [&](const JsonValue& data) {
        // While it waits, a service may tell a status. Only who has a token is signed in.
        const JsonObject* login = data.if_object();
        for (const char* name : {"token", "jwtToken"}) {
            // Either name is enough. A token of "x" grants, while an empty text, a number or data
            // that is no object does not.
            const JsonValue* token = login ? login->if_contains(name) : nullptr;
            is_granted |= token && token->is_string() && !token->get_string().empty();
        }
        // Waiting is no error, so data without a token is accepted too.
        return true;
    });
}

} // namespace login
