/*
 * Wraps OpenSSL for encodings, digests, AES and the keeping of passwords. Digests and ciphertext
 * are raw bytes in strings; callers turn them into text with ToHex or ToBase64. Scramble and
 * Matches belong together: both go through Stretch, and Matches takes apart the string that
 * Scramble has put together. Failures show in two ways, as an empty string from FromBase64 and Aes
 * and as an exception from RandomBytes and FromHex.
 */
#include "standin/Cipher.h"

#include <memory>
#include <stdexcept>

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/rand.h>

namespace standin::cipher {

namespace {

const unsigned char* Bytes(std::string_view text)
{
    return reinterpret_cast<const unsigned char*>(text.data());
}
unsigned char* Bytes(std::string& text)
{
    return reinterpret_cast<unsigned char*>(text.data());
}

// The number of rounds and the digest's length are not stored with the result, so changing either
// makes all kept passwords fail to match.
std::string Stretch(std::string_view password, const std::string& salt)
{
    std::string digest(32, '\0');
    PKCS5_PBKDF2_HMAC(password.data(), static_cast<int>(password.size()), Bytes(std::string_view(salt)),
                      static_cast<int>(salt.size()), 20000, EVP_sha256(), static_cast<int>(digest.size()),
                      Bytes(digest));
    return digest;
}

} // namespace

std::string ToBase64(std::string_view bytes)
{
    // The extra byte is for the zero that EVP_EncodeBlock writes at the end: 5 bytes need 8
    // characters and a buffer of 9, which is then cut to 8.
    std::string text(4 * ((bytes.size() + 2) / 3) + 1, '\0');
    text.resize(EVP_EncodeBlock(Bytes(text), Bytes(bytes), static_cast<int>(bytes.size())));
    return text;
}

std::string FromBase64(std::string_view text)
{
    if (text.empty() || text.size() % 4 != 0)
        return {};
    std::string bytes(text.size() / 4 * 3, '\0');
    if (EVP_DecodeBlock(Bytes(bytes), Bytes(text), static_cast<int>(text.size())) < 0)
        return {};
    // EVP_DecodeBlock counts padding as zero bytes, so they are cut here: "TWE=" decodes to 3
    // bytes, of which 2 remain.
    const std::size_t fill = (text.back() == '=') + (text[text.size() - 2] == '=');
    return bytes.substr(0, bytes.size() - fill);
}

std::string ToHex(std::string_view bytes)
{
    static constexpr char digits[] = "0123456789abcdef";
    std::string text;
    // Unsigned, since a negative char would index outside the digits.
    for (unsigned char byte : bytes) {
        text += digits[byte >> 4];
        text += digits[byte & 15];
    }
    return text;
}

// An odd last digit is dropped. A pair that does not start as a hexadecimal number makes stoi
// throw.
std::string FromHex(std::string_view text)
{
    std::string bytes;
    for (std::size_t i = 0; i + 1 < text.size(); i += 2)
        bytes += static_cast<char>(std::stoi(std::string(text.substr(i, 2)), nullptr, 16));
    return bytes;
}

std::string Md5(std::string_view bytes)
{
    std::string digest(16, '\0');
    EVP_Digest(bytes.data(), bytes.size(), Bytes(digest), nullptr, EVP_md5(), nullptr);
    return digest;
}

std::string HmacSha256(std::string_view key, std::string_view bytes)
{
    std::string digest(32, '\0');
    unsigned size = 0;
    HMAC(EVP_sha256(), key.data(), static_cast<int>(key.size()), Bytes(bytes), bytes.size(), Bytes(digest), &size);
    return digest;
}

std::string Aes(std::string_view key, std::string_view plain, std::string_view vector)
{
    // Between 1 and 16, so there is always padding: 20 bytes get 12 more, 32 get a whole block of
    // 16.
    const std::size_t fill = 16 - plain.size() % 16;
    std::string blocks = std::string(plain) + std::string(fill, static_cast<char>(fill));
    // The vector covers the padding too, which is why padding is done by hand and switched off in
    // OpenSSL below. A vector of another length is ignored.
    for (std::size_t i = 0; vector.size() == 16 && i < blocks.size(); ++i)
        blocks[i] ^= vector[i % 16];

    std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    std::string sealed(blocks.size(), '\0');
    int size = 0;
    if (key.size() != 16 || !EVP_EncryptInit_ex(context.get(), EVP_aes_128_ecb(), nullptr, Bytes(key), nullptr) ||
        !EVP_CIPHER_CTX_set_padding(context.get(), 0) ||
        !EVP_EncryptUpdate(context.get(), Bytes(sealed), &size, Bytes(blocks), static_cast<int>(blocks.size())))
        return {};
    return sealed;
}

std::string RandomBytes(std::size_t count)
{
    std::string bytes(count, '\0');
    if (RAND_bytes(Bytes(bytes), static_cast<int>(count)) != 1)
        throw std::runtime_error("no random bytes");
    return bytes;
}

std::string Scramble(std::string_view password)
{
    const std::string salt = RandomBytes(16);
    return ToHex(salt) + ToHex(Stretch(password, salt));
}

bool Matches(std::string_view password, std::string_view scrambled)
{
    // 32 digits of salt and 64 of digest. The check also ensures that the comparison below has 32
    // bytes on both sides.
    if (scrambled.size() != 96)
        return false;
    const std::string digest = Stretch(password, FromHex(scrambled.substr(0, 32)));
    // CRYPTO_memcmp takes equally long wherever the first difference lies.
    return CRYPTO_memcmp(digest.data(), FromHex(scrambled.substr(32)).data(), digest.size()) == 0;
}

} // namespace standin::cipher
