#include "utility/Encrypt.h"

#include <doctest/doctest.h>

#include <cstdlib>
#include <string>

#include "utility/FileSystem.h"
#include "utility/String.h"

using namespace utility::encrypt;

namespace {

const std::string kKey = "0123456789abcdef";
const std::string kZeros(16, '\0');

// A 1024-bit key pair made for these tests.
const std::string kPrivateKey = R"(-----BEGIN PRIVATE KEY-----
MIICdgIBADANBgkqhkiG9w0BAQEFAASCAmAwggJcAgEAAoGBAN8X6w20Afjafv5B
zOrateD7hnJ9TcibB5iK3Mm9CZEpeTI2iUyQKkIKJWfr8QAuA/avJHMteYUY7+9p
s1hxMSOkgDWXu4JBeSHnjMeCBDxvmoxCvBRs6gj11YZ3Db3XarByx0lja9RYnNMP
dAa9RjnGLolL+6oEKRntjwAEVER1AgMBAAECgYBzCMFCOpx9tiSfdEx2mToJfYjR
Bj2SgCYFiSzZtWj2ef0tYCOh4AB6NwMct/N4FUIj9CGGZl9vuvEVcVpx80PTVzJh
jh8DzXxykq6Q2aA0LT9rDOi99vPnbkemp9JKE0095XnFxPE5cowSoIz9vZuj3VO0
XHhnRXd7935vioS6bQJBAP5jW7KuYrC864crwPotjoHvQFC1utH5+v+N2S4jeieZ
Py6wghMBdzgLYcVPyykf4dsWI7lmlKE3aAFiqoBhDysCQQDggcwJB93QQwDgiINC
pKzAMj61XnwXY7rjKKICRB5bj4a25hDnrwxV/KKQUQwg7EvOKPeBn12RMdGQ0wiM
YSrfAkAiPFT28yktB//arTTHdqIbMovBUPPXloEFK53y66tg8Orj6bVXwXa+ACok
V9zLqBLJXW1pYjjWiZJhvVmc9XMJAkBFc6HdAVP7Q18YFuMUUMEoS+LeVLZqve1o
rH9B2DTT+ligaBe+tIZKa3cW0hvAa5kf08iNjvFxI0pDVSWF1+FdAkEAw74dAFk2
onfF8pPlWhRJ5dsT3VPEpszqT3Ew9/hV/et5f06Q+reiAufYJq8btJUcN1b4ZVXg
qHiEoifaRr8vmw==
-----END PRIVATE KEY-----
)";
const std::string kPublicKey = R"(-----BEGIN PUBLIC KEY-----
MIGfMA0GCSqGSIb3DQEBAQUAA4GNADCBiQKBgQDfF+sNtAH42n7+Qczq2rXg+4Zy
fU3ImweYitzJvQmRKXkyNolMkCpCCiVn6/EALgP2ryRzLXmFGO/vabNYcTEjpIA1
l7uCQXkh54zHggQ8b5qMQrwUbOoI9dWGdw2912qwcsdJY2vUWJzTD3QGvUY5xi6J
S/uqBCkZ7Y8ABFREdQIDAQAB
-----END PUBLIC KEY-----
)";
// "hello from the service" as a signature-style block of the private key, in Base64
const std::string kSigned =
    "p4JzYxPSkk7uk2wj0J94yR5kKdy6kQgb9VqX8m2BkOytgrPF0tu0r9zazkcSpwFk7D3TbbH9fDC/"
    "WqT7iiTBUbDBVwE6lDeSsenbThFIMWgpiUWe3ea4CbTNn2RDft13XPleHaiDgiEKBKqasrgn3QRnr+VVNORLQz3miOmbxsk=";

} // namespace

TEST_CASE("Digests")
{
    CHECK(md5::GetMD5(std::string()) == "D41D8CD98F00B204E9800998ECF8427E");
    CHECK(md5::GetMD5("message digest") == "F96B697D7CB7938D525A2F31AAF161D0");
    CHECK(hex::HexEncode(sha1::GetSHA1("abc")) == "A9993E364706816ABA3E25717850C26C9CD0D89D");
    CHECK(sha1::GetSHA1("") == "");
    CHECK(sha256::GetSHA256("abc") == "BA7816BF8F01CFEA414140DE5DAE2223B00361A396177A9CB410FF61F20015AD");
    CHECK(hex::HexEncode(hmac::HMacSha256("what do ya want for nothing?", "Jefe")) ==
          "5BDCC146BF60754E6A042426089575C75A003F089D2739839DEC58B964EC3843");
}

TEST_CASE("Base64")
{
    for (const auto& [data, text] : {std::pair<std::string, std::string>{"", ""},
                                     {"a", "YQ=="},
                                     {"ab", "YWI="},
                                     {"abc", "YWJj"},
                                     {"\xFB\xFF\xFE", "+//+"}}) {
        CHECK(base64::Base64Encode(data) == text);
        CHECK(base64::Base64Decode(text) == data);
    }
    CHECK(base64::Base64Decode("YWJj\nYWJj") == "abc");
    CHECK(base64::Base64Decode("YWJjY") == "abc");
}

TEST_CASE("Encoding for addresses")
{
    CHECK(url::UrlEncode("a b&c~!'()*/\xE4\xB8\xAD") == "a%20b%26c~!'()*%2F%E4%B8%AD");
    CHECK(url::ZimZimSortValueEncode("a'b(c)~d*e!f-._\xE3\x80\x81") == "a%27b%28c%29%7Ed*e!f-._%E3%80%81");
}

TEST_CASE("AES in a chain")
{
    const std::string data = "0123456789abcdefXYZ";
    const std::string cipher = aes::AESEncode(data, kKey, kKey);
    CHECK(cipher.size() == 32);
    CHECK(aes::AESDecode(cipher + "rest", kKey, kKey) == data + std::string(13, '\0'));
    CHECK(aes::AESEncode(std::string(32, 'a'), kKey, kKey).size() == 48);
    CHECK(aes::AESEncode("", std::string(32, 'k'), kZeros).size() == 16);
    // The standard's example
    const std::string example = aes::AESEncode("\x6b\xc1\xbe\xe2\x2e\x40\x9f\x96\xe9\x3d\x7e\x11\x73\x93\x17\x2a",
                                               "\x2b\x7e\x15\x16\x28\xae\xd2\xa6\xab\xf7\x15\x88\x09\xcf\x4f\x3c",
                                               std::string("\0\1\2\3\4\5\6\7\x8\x9\xa\xb\xc\xd\xe\xf", 16));
    CHECK(hex::HexEncode(example.substr(0, 16)) == "7649ABAC8119B246CEE98E9B12E9197D");
    CHECK(aes::AESEncode(data, "short", kKey) == "");
    CHECK(aes::AESDecode(cipher, kKey, "short") == "");
}

TEST_CASE("AES as the service uses it")
{
    for (const std::string data : {"", "a", "0123456789abcdef", "0123456789abcdefghij"}) {
        const std::string cipher = aes::PKCS5Encode(data, kKey, kKey);
        CHECK(cipher.size() == (data.size() / 16 + 1) * 16);
        CHECK(aes::PKCS5Decode(cipher, kKey, kZeros) == data);
    }
    // Every block is combined with the same vector, which does not chain. It makes 17 of the padding's 16.
    CHECK(aes::PKCS5Decode(aes::PKCS5Encode(std::string(32, 'a'), kKey, kZeros), kKey, std::string(16, '\1')) ==
          std::string(31, 'a' ^ 1));
    CHECK(aes::PKCS5Encode("a", kKey, "short") == "");
    CHECK(aes::PKCS5Encode("a", "short", kKey) == "");
    for (const std::string damaged : {"", "not a block", "0123456789abcdef"})
        CHECK(aes::PKCS5Decode(damaged, kKey, kZeros) == "");
}

TEST_CASE("RSA")
{
    const std::string cipher = rsa::RSAPubEncode("a key", kPublicKey);
    CHECK(cipher.size() == 128);
    CHECK(rsa::RSAPriDecode(cipher, kPrivateKey) == "a key");
    CHECK(rsa::RSAPubEncode(std::string(118, 'a'), kPublicKey) == "");
    CHECK(rsa::RSAPubEncode("a", "no key") == "");

    const std::string block = base64::Base64Decode(kSigned);
    CHECK(rsa::RSAPubDecode(block, kPublicKey) == "hello from the service");
    CHECK(rsa::RSAPubDecode(block + block + "x", kPublicKey) == "hello from the servicehello from the service");
    CHECK(rsa::RSAPubDecode(block, "no key") == "");
}

TEST_CASE("Tags of files and buffers agree at every block boundary")
{
    constexpr std::size_t kBlock = 4 * 1024 * 1024;
    const std::wstring path = utility::string::s2ws(std::getenv("HOME")) + L"/content";
    CHECK(etag::GetEtag(nullptr, 0) == "Fto5o-5ea0sNMlW_75VgGJCv2AcJ");
    CHECK(etag::GetETag(path) == "Fto5o-5ea0sNMlW_75VgGJCv2AcJ");
    for (std::size_t size : {std::size_t{1}, kBlock, kBlock + 1, 2 * kBlock}) {
        const std::string content(size, 'v');
        REQUIRE(utility::fs::FileSystem::save_local_string_file(path, content));
        const std::string tag = etag::GetEtag(content.data(), content.size());
        CHECK(etag::GetETag(path) == tag);
        CHECK(tag.size() == 28);
        CHECK(tag[0] == (size > kBlock ? 'l' : 'F'));
        CHECK(md5::GetMD5(path) == md5::GetMD5(content));
    }
    std::string version;
    const std::wstring other = L"/proc/version"; // holds something else than its size says
    REQUIRE(utility::fs::FileSystem::load_local_string_file(other, version));
    CHECK(etag::GetETag(other) == etag::GetEtag(version.data(), version.size()));
}
