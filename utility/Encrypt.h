#pragma once

#include <cstdint>
#include <string>

// Digests, encodings and ciphers over bytes. Hexadecimal digits are upper case. A failure gives the empty text.
namespace utility::encrypt {

namespace md5 {
std::string GetMD5(const std::string& data);  // 32 digits
std::string GetMD5(const std::wstring& path); // of a file's content
} // namespace md5

namespace sha1 {
std::string GetSHA1(const std::string& data); // 20 bytes; empty for no data
}

namespace sha256 {
std::string GetSHA256(const std::string& data); // 64 digits
}

namespace hmac {
std::string HMacSha256(const std::string& data, const std::string& key); // 32 bytes
}

namespace base64 {
std::string Base64Encode(const std::string& data);
std::string Base64Decode(const std::string& text); // up to the first character that is not Base64
} // namespace base64

namespace hex {
std::string HexEncode(const std::string& data);
}

namespace url {
std::string UrlEncode(const std::string& text); // keeps letters, digits and !'()*-._~
// As above, but ' ( ) ~ are encoded too: how the service expects the values that it sorts by.
std::string ZimZimSortValueEncode(const std::string& text);
} // namespace url

namespace aes {
// CBC; the key's length chooses AES-128, -192 or -256. Zeros fill the last block, and one block is always added.
std::string AESEncode(const std::string& data, const std::string& key, const std::string& iv);
std::string AESDecode(const std::string& data, const std::string& key, const std::string& iv);
// AES-128 with PKCS#7 padding, block by block. The service's form: encoding leaves the IV out (it must still have
// 16 bytes), decoding combines every block with the same IV. Decoding gives nothing for damaged data.
std::string PKCS5Encode(const std::string& data, const std::string& key, const std::string& iv);
std::string PKCS5Decode(const std::string& data, const std::string& key, const std::string& iv);
} // namespace aes

namespace rsa {
// Keys are PEM texts; padding is PKCS#1 version 1.5.
std::string RSAPubEncode(const std::string& data, const std::string& public_key);
std::string RSAPubDecode(const std::string& data, const std::string& public_key); // any number of blocks
std::string RSAPriDecode(const std::string& data, const std::string& private_key);
} // namespace rsa

// The tag that the storage service gives a content: SHA-1 over blocks of 4 MiB, in Base64 for addresses.
namespace etag {
std::string GetETag(const std::wstring& path);
std::string GetEtag(const void* data, std::uint64_t size);
} // namespace etag

} // namespace utility::encrypt
