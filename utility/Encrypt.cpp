#include "utility/Encrypt.h"

#include <openssl/bio.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/pem.h>
#include <openssl/rsa.h>

#include <algorithm>
#include <memory>
#include <string_view>
#include <vector>

#include "utility/File.h"
#include "utility/String.h"

namespace utility::encrypt {

namespace {

template <auto Free>
struct Deleter {
    template <class T>
    void operator()(T* handle) const
    {
        Free(handle);
    }
};
using DigestContext = std::unique_ptr<EVP_MD_CTX, Deleter<EVP_MD_CTX_free>>;
using CipherContext = std::unique_ptr<EVP_CIPHER_CTX, Deleter<EVP_CIPHER_CTX_free>>;
using Key = std::unique_ptr<EVP_PKEY, Deleter<EVP_PKEY_free>>;
using KeyContext = std::unique_ptr<EVP_PKEY_CTX, Deleter<EVP_PKEY_CTX_free>>;
using Bio = std::unique_ptr<BIO, Deleter<BIO_free>>;

constexpr std::size_t kBlock = 16;
constexpr std::string_view kDigits = "0123456789ABCDEF";

const unsigned char* Bytes(const std::string& text)
{
    return reinterpret_cast<const unsigned char*>(text.data());
}
unsigned char* Bytes(std::string& text)
{
    return reinterpret_cast<unsigned char*>(text.data());
}

// A digest that is fed piece by piece.
class Digest {
public:
    explicit Digest(const EVP_MD* kind) : context_(EVP_MD_CTX_new())
    {
        EVP_DigestInit_ex(context_.get(), kind, nullptr);
    }

    Digest& Add(const void* data, std::size_t size)
    {
        EVP_DigestUpdate(context_.get(), data, size);
        return *this;
    }
    std::string Finish()
    {
        std::string result(EVP_MAX_MD_SIZE, '\0');
        unsigned int size = 0;
        EVP_DigestFinal_ex(context_.get(), Bytes(result), &size);
        result.resize(size);
        return result;
    }

private:
    DigestContext context_;
};

std::string DigestOf(const EVP_MD* kind, const std::string& data)
{
    return Digest(kind).Add(data.data(), data.size()).Finish();
}

std::string PercentEncoded(const std::string& text, std::string_view kept)
{
    std::string result;
    for (char character : text) {
        auto byte = static_cast<unsigned char>(character);
        bool letter_or_digit = (byte >= '0' && byte <= '9') || ((byte | 0x20) >= 'a' && (byte | 0x20) <= 'z');
        if (letter_or_digit || kept.find(character) != std::string_view::npos)
            result += character;
        else
            result.append({'%', kDigits[byte >> 4], kDigits[byte & 0xF]});
    }
    return result;
}

enum class Direction { Decrypt = 0, Encrypt = 1 };

// Runs whole blocks through a cipher, without padding; empty on failure. iv may be null for ECB.
std::string RunCipher(const EVP_CIPHER* cipher, Direction direction, const std::string& blocks, const std::string& key,
                      const unsigned char* iv)
{
    CipherContext context(EVP_CIPHER_CTX_new());
    std::string result(blocks.size() + kBlock, '\0');
    int size = 0;
    if (!EVP_CipherInit_ex(context.get(), cipher, nullptr, Bytes(key), iv, static_cast<int>(direction)) ||
        !EVP_CIPHER_CTX_set_padding(context.get(), 0) ||
        !EVP_CipherUpdate(context.get(), Bytes(result), &size, Bytes(blocks), static_cast<int>(blocks.size())))
        return "";
    result.resize(static_cast<std::size_t>(size));
    return result;
}

const EVP_CIPHER* ChainedCipher(const std::string& key, const std::string& iv)
{
    if (iv.size() < kBlock)
        return nullptr;
    return key.size() == 16   ? EVP_aes_128_cbc()
           : key.size() == 24 ? EVP_aes_192_cbc()
           : key.size() == 32 ? EVP_aes_256_cbc()
                              : nullptr;
}

Key ReadKey(const std::string& pem, bool is_private)
{
    Bio text(BIO_new_mem_buf(pem.data(), static_cast<int>(pem.size())));
    // The empty password keeps OpenSSL from asking for one on the terminal.
    void* no_password = const_cast<char*>("");
    return Key(is_private ? PEM_read_bio_PrivateKey(text.get(), nullptr, nullptr, no_password)
                          : PEM_read_bio_PUBKEY(text.get(), nullptr, nullptr, no_password));
}

// Reading a key takes longer than using it, and every request uses the same one.
const Key& ReadPublicKey(const std::string& pem)
{
    thread_local std::string last_pem;
    thread_local Key last;
    if (pem != last_pem) {
        last = ReadKey(pem, false);
        last_pem = pem;
    }
    return last;
}

using KeyInit = int (*)(EVP_PKEY_CTX*);
using KeyOperation = int (*)(EVP_PKEY_CTX*, unsigned char*, std::size_t*, const unsigned char*, std::size_t);

// One block through an RSA key; empty on failure.
std::string RunKey(const Key& key, KeyInit init, KeyOperation operation, std::string_view data)
{
    KeyContext context(key ? EVP_PKEY_CTX_new(key.get(), nullptr) : nullptr);
    if (!context || init(context.get()) <= 0 || EVP_PKEY_CTX_set_rsa_padding(context.get(), RSA_PKCS1_PADDING) <= 0)
        return "";
    std::size_t size = static_cast<std::size_t>(EVP_PKEY_get_size(key.get()));
    std::string result(size, '\0');
    if (operation(context.get(), Bytes(result), &size, reinterpret_cast<const unsigned char*>(data.data()),
                  data.size()) <= 0)
        return "";
    result.resize(size);
    return result;
}

constexpr std::uint64_t kTagBlock = 4 * 1024 * 1024;

// The tag of a content whose blocks have these SHA-1 digests.
std::string Tag(const std::vector<std::string>& digests)
{
    std::string tag = "\x16" + digests.front();
    if (digests.size() > 1) {
        Digest all(EVP_sha1());
        for (const std::string& digest : digests)
            all.Add(digest.data(), digest.size());
        tag = "\x96" + all.Finish();
    }
    tag = base64::Base64Encode(tag);
    std::replace(tag.begin(), tag.end(), '+', '-');
    std::replace(tag.begin(), tag.end(), '/', '_');
    return tag;
}

} // namespace

std::string md5::GetMD5(const std::string& data)
{
    return hex::HexEncode(DigestOf(EVP_md5(), data));
}

std::string md5::GetMD5(const std::wstring& path)
{
    File file = OpenToRead(path);
    if (!file)
        return "";
    Digest digest(EVP_md5());
    char buffer[64 * 1024];
    for (ssize_t size = 0; (size = ReadFully(file, buffer, sizeof buffer)) > 0;)
        digest.Add(buffer, static_cast<std::size_t>(size));
    return hex::HexEncode(digest.Finish());
}

std::string sha1::GetSHA1(const std::string& data)
{
    return data.empty() ? "" : DigestOf(EVP_sha1(), data);
}

std::string sha256::GetSHA256(const std::string& data)
{
    return hex::HexEncode(DigestOf(EVP_sha256(), data));
}

std::string hmac::HMacSha256(const std::string& data, const std::string& key)
{
    std::string result(32, '\0');
    HMAC(EVP_sha256(), key.data(), static_cast<int>(key.size()), Bytes(data), data.size(), Bytes(result), nullptr);
    return result;
}

std::string base64::Base64Encode(const std::string& data)
{
    std::string result((data.size() + 2) / 3 * 4 + 1, '\0'); // one more for the zero that OpenSSL adds
    int size = EVP_EncodeBlock(Bytes(result), Bytes(data), static_cast<int>(data.size()));
    result.resize(static_cast<std::size_t>(size));
    return result;
}

std::string base64::Base64Decode(const std::string& text)
{
    constexpr std::string_view kAlphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    std::string result;
    result.reserve(text.size() / 4 * 3);
    std::uint32_t bits = 0;
    int count = 0;
    for (char character : text) {
        auto value = kAlphabet.find(character);
        if (value == std::string_view::npos)
            break;
        bits = (bits << 6) | static_cast<std::uint32_t>(value);
        count += 6;
        if (count >= 8) {
            count -= 8;
            result += static_cast<char>(bits >> count);
        }
    }
    return result;
}

std::string hex::HexEncode(const std::string& data)
{
    std::string result;
    result.reserve(data.size() * 2);
    for (char character : data) {
        auto byte = static_cast<unsigned char>(character);
        result += kDigits[byte >> 4];
        result += kDigits[byte & 0xF];
    }
    return result;
}

std::string url::UrlEncode(const std::string& text)
{
    return PercentEncoded(text, "!'()*-._~");
}

std::string url::ZimZimSortValueEncode(const std::string& text)
{
    return PercentEncoded(string::ws2s(string::s2ws(text)), "!*-._");
}

std::string aes::AESEncode(const std::string& data, const std::string& key, const std::string& iv)
{
    const EVP_CIPHER* cipher = ChainedCipher(key, iv);
    std::string blocks = data;
    blocks.resize((data.size() / kBlock + 1) * kBlock);
    return cipher ? RunCipher(cipher, Direction::Encrypt, blocks, key, Bytes(iv)) : "";
}

std::string aes::AESDecode(const std::string& data, const std::string& key, const std::string& iv)
{
    const EVP_CIPHER* cipher = ChainedCipher(key, iv);
    std::string blocks = data.substr(0, data.size() / kBlock * kBlock);
    return cipher ? RunCipher(cipher, Direction::Decrypt, blocks, key, Bytes(iv)) : "";
}

std::string aes::PKCS5Encode(const std::string& data, const std::string& key, const std::string& iv)
{
    if (iv.size() < kBlock || key.size() < kBlock)
        return "";
    std::size_t padding = kBlock - data.size() % kBlock;
    return RunCipher(EVP_aes_128_ecb(), Direction::Encrypt, data + std::string(padding, static_cast<char>(padding)),
                     key, nullptr);
}

std::string aes::PKCS5Decode(const std::string& data, const std::string& key, const std::string& iv)
{
    if (iv.size() < kBlock || key.size() < kBlock)
        return "";
    std::string result =
        RunCipher(EVP_aes_128_ecb(), Direction::Decrypt, data.substr(0, data.size() / kBlock * kBlock), key, nullptr);
    for (std::size_t i = 0; i < result.size(); ++i)
        result[i] ^= iv[i % kBlock];
    std::size_t padding = result.empty() ? 0 : static_cast<unsigned char>(result.back());
    return padding > result.size() ? "" : result.substr(0, result.size() - padding);
}

std::string rsa::RSAPubEncode(const std::string& data, const std::string& public_key)
{
    return RunKey(ReadPublicKey(public_key), EVP_PKEY_encrypt_init, EVP_PKEY_encrypt, data);
}

std::string rsa::RSAPubDecode(const std::string& data, const std::string& public_key)
{
    const Key& key = ReadPublicKey(public_key);
    std::string result;
    std::size_t size = key ? static_cast<std::size_t>(EVP_PKEY_get_size(key.get())) : 0;
    for (std::size_t begin = 0; size > 0 && begin < data.size(); begin += size) {
        std::string piece = RunKey(key, EVP_PKEY_verify_recover_init, EVP_PKEY_verify_recover,
                                   std::string_view(data).substr(begin, size));
        if (piece.empty())
            break;
        result += piece;
    }
    return result;
}

std::string rsa::RSAPriDecode(const std::string& data, const std::string& private_key)
{
    return RunKey(ReadKey(private_key, true), EVP_PKEY_decrypt_init, EVP_PKEY_decrypt, data);
}

std::string etag::GetEtag(const void* data, std::uint64_t size)
{
    std::vector<std::string> digests;
    const char* bytes = static_cast<const char*>(data);
    do {
        std::uint64_t block = std::min(size, kTagBlock);
        digests.push_back(Digest(EVP_sha1()).Add(bytes, block).Finish());
        bytes += block;
        size -= block;
    } while (size > 0);
    return Tag(digests);
}

std::string etag::GetETag(const std::wstring& path)
{
    File file = OpenToRead(path);
    std::vector<std::string> digests;
    std::vector<char> buffer(64 * 1024); // a part of the block
    std::uint64_t block = 0;
    do {
        Digest digest(EVP_sha1());
        block = 0;
        for (ssize_t size = 0; block < kTagBlock && (size = ReadFully(file, buffer.data(), buffer.size())) > 0;) {
            digest.Add(buffer.data(), static_cast<std::size_t>(size));
            block += static_cast<std::uint64_t>(size);
        }
        if (block > 0 || digests.empty())
            digests.push_back(digest.Finish());
    } while (block == kTagBlock);
    return Tag(digests);
}

} // namespace utility::encrypt
