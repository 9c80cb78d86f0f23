#pragma once

#include <string>
#include <string_view>

// The digests, encodings and ciphers that the service and its clients agree on.
namespace standin::cipher {

std::string ToBase64(std::string_view bytes);
std::string FromBase64(std::string_view text);
std::string ToHex(std::string_view bytes);
std::string FromHex(std::string_view text);

std::string Md5(std::string_view bytes);
std::string HmacSha256(std::string_view key, std::string_view bytes);

// AES-128 in ECB mode with PKCS#7 padding; the key has 16 bytes. A vector of 16 bytes is laid over every
// block alike, as download addresses have it.
std::string Aes(std::string_view key, std::string_view plain, std::string_view vector = {});

std::string RandomBytes(std::size_t count);

// What is kept of a password: salt and digest, both as hexadecimal digits.
std::string Scramble(std::string_view password);
bool Matches(std::string_view password, std::string_view scrambled);

} // namespace standin::cipher
