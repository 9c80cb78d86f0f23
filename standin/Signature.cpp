/*
 * Rebuilds the text that a client signed and compares the result with its headers. Check chooses
 * by the endpoint's proof: the common one unwraps the request's own AES key and tests "sign" and
 * "usertype" with it, the download one tests an HMAC over headers, path and parameters, and any
 * other asks for nothing. An empty problem means that the request passed; after the common proof
 * the key comes along, for sealing the answer.
 */
#include "standin/Signature.h"

#include <algorithm>
#include <map>

#include "standin/Cipher.h"

namespace standin {

namespace json = boost::json;

namespace {

// Letters, digits and "!*-._" stay; every other byte becomes "%" and two upper-case digits.
std::string Escaped(std::string_view text)
{
    static constexpr char digits[] = "0123456789ABCDEF";
    std::string escaped;
    for (unsigned char byte : text) {
        if (std::isalnum(byte) || std::string_view("!*-._").find(static_cast<char>(byte)) != std::string_view::npos) {
            escaped += static_cast<char>(byte);
        } else {
            escaped += '%';
            // The high half of the byte, then the low one: a space, 0x20, becomes "%20". The byte
            // must be unsigned, or the shift could give a negative index.
            escaped += digits[byte >> 4];
            escaped += digits[byte & 15];
        }
    }
    return escaped;
}

std::string ObjectText(const json::object& object)
{
    // The map sorts the members by name, so their order in the body does not matter. Only values
    // enter the text: {"b":"x y","a":1} gives "1x%20y".
    std::map<std::string_view, const json::value*> members;
    for (const auto& member : object)
        members[member.key()] = &member.value();
    std::string text;
    for (const auto& [name, value] : members) {
        if (value->is_string()) {
            text += Escaped(value->as_string());
        } else if (value->is_array()) {
            // Texts inside an array are not escaped, but those of an object inside it are: ["a
            // b",{"c":"d e"}] gives "a bd%20e". An object that is itself a member goes in as JSON.
            for (const json::value& element : value->as_array()) {
                if (element.is_string())
                    text += std::string_view(element.as_string());
                else
                    text += element.is_object() ? ObjectText(element.as_object()) : json::serialize(element);
            }
        } else {
            text += json::serialize(*value);
        }
    }
    return text;
}

Proven CheckCommon(const Request& request, const Keys& keys)
{
    for (const char* name :
         {"aesKey", "clientType", "currentTime", "deviceId", "lang", "sign", "timezone", "usertype", "versionCode"}) {
        if (request.Header(name).empty())
            return {std::string("the header ") + name + " is missing", {}};
    }
    const std::string key = keys.Unwrap(cipher::FromBase64(request.Header("aesKey")));
    // The length of an AES-128 key; anything else is refused before it is used.
    if (key.size() != 16)
        return {"aesKey is not wrapped for this service", {}};

    std::string text;
    // Parameters, when there are any, are signed in place of the body: their values alone, joined
    // without a separator.
    if (!request.parameters.empty()) {
        for (const auto& [name, value] : request.parameters)
            text += value;
    } else {
        boost::system::error_code error;
        text = SignedText(json::parse(request.body, error));
    }
    // The time is part of the signed text, so it cannot be altered without breaking the sign.
    text += request.Header("currentTime");
    if (request.Header("sign") != cipher::ToHex(cipher::Md5(cipher::ToBase64(cipher::Aes(key, text)))))
        return {"sign does not match", {}};

    const std::string device = cipher::ToBase64(cipher::Aes(keys.UserTypeKey(), request.Header("deviceId")));
    if (request.Header("usertype") != cipher::ToHex(cipher::HmacSha256(key, device)))
        return {"usertype does not match", {}};
    return {{}, key};
}

Proven CheckDownload(const Request& request, const Keys& keys)
{
    std::string text = "GET\n";
    for (const char* name : {"aliId", "ct", "cv", "t"})
        text += std::string(name) + ":" + request.Header(name) + "\n";
    text += request.path + "?";
    std::string separator;
    for (const auto& [name, value] : request.parameters) {
        // A parameter without a value goes in without "=": x=1 and an empty y give "x=1&y".
        text += separator + name + (value.empty() ? "" : "=" + value);
        separator = "&";
    }
    if (request.Header("x-ca-sign") != cipher::ToBase64(cipher::HmacSha256(keys.DownloadSigningKey(), text)))
        return {"x-ca-sign does not match", {}};
    return {};
}

} // namespace

std::string SignedText(const json::value& body)
{
    // In an array only the objects count: [1,{"a":"b"}] gives "b". Any other body, also one that
    // could not be parsed, gives an empty text.
    if (body.is_object())
        return ObjectText(body.as_object());
    std::string text;
    if (body.is_array()) {
        for (const json::value& element : body.as_array()) {
            if (element.is_object())
                text += ObjectText(element.as_object());
        }
    }
    return text;
}

Proven Check(const Request& request, const Keys& keys, Proof proof)
{
    if (proof == Proof::Common)
        return CheckCommon(request, keys);
    return proof == Proof::Download ? CheckDownload(request, keys) : Proven();
}

} // namespace standin
