/*
 * Checks how requests are signed and which header fields go with them. SignatureOf builds the
 * expected signature step by step from a text written out in the test, and the cases compare it
 * with what CDataCenterPrivate makes of a JSON body or of query parameters.
 */
#include <doctest/doctest.h>

#include <algorithm>

#include "ZQClient/data/http/DataCenterPrivate.h"
#include "utility/Encrypt.h"

using namespace utility::encrypt;

namespace {

const std::string kKey = "0123456789abcdef";

std::string SignatureOf(const std::string& text)
{
    // The order counts: encrypt, then Base64, then MD5 over the Base64 text.
    std::string digits = md5::GetMD5(base64::Base64Encode(aes::PKCS5Encode(text, kKey, std::string(16, '\0'))));
    // Taking unsigned char matters, because std::tolower is undefined for negative values.
    std::ranges::transform(digits, digits.begin(), [](unsigned char digit) { return std::tolower(digit); });
    return digits;
}

} // namespace

TEST_CASE("a signature covers the values of a body in the order of their names, then the time")
{
    // Each row pairs a body with the text it is signed as. In {"b":"x y","a":1} the name a comes
    // first, which gives 1 and then x%20y. A string directly under a name is percent-encoded,
    // while one inside an array or object keeps its characters, as "p q" and "(1)" show. In an
    // outer array the objects keep their places and the 5 is left out.
    for (const auto& [body, text] : std::initializer_list<std::pair<const char*, const char*>>{
             {"", ""},
             {"{}", ""},
             {"no JSON", ""},
             {R"("text")", ""},
             {R"({"a":""})", ""},
             {R"({"b":"x y","a":1})", "1x%20y"},
             {R"({"a":"","b":[2,"p q",{"d":"e","c":true}]})", "2p qtruee"},
             {R"([{"b":"2"},5,{"a":"1"}])", "21"},
             {R"json({"a":{"x": "(1)"},"b":null,"c":"(1)"})json", R"json({"x":"(1)"}null%281%29)json"},
             {R"({"a":"灯"})", "%E7%81%AF"},
         }) {
        INFO(body);
        CHECK(CDataCenterPrivate::SignJsonBody(kKey, body, 1700000000123) ==
              SignatureOf(std::string(text) + "1700000000123"));
    }
    // The names sort as navigationId, page, x, y, so the text is 12, 0, nothing, (1) and the time
    // 5. Here the brackets are not percent-encoded.
    CHECK(CDataCenterPrivate::SignQueryParams(kKey, {{"page", "0"}, {"navigationId", "12"}, {"x", ""}, {"y", "(1)"}},
                                              5) == SignatureOf("120(1)5"));
}

TEST_CASE("who asks is told in twelve fields, and the key of the request only in a sealed form")
{
    const auto first = CDataCenterPrivate::BuildHeaders("", "", {});
    // Without a token there is one field less than the twelve.
    CHECK(first.fields.size() == 11);
    CHECK_FALSE(first.fields.contains("token"));
    CHECK(first.key.size() == 16);
    // Two calls with the same arguments must differ, since every request gets a key of its own.
    CHECK(first.key != CDataCenterPrivate::BuildHeaders("", "", {}).key);
    for (const auto& [name, value] : CDataCenterPrivate::BuildHeaders("secret", "", {}).fields)
        CHECK((value == "secret") == (name == "token"));
}
