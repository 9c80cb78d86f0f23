#include "utility/PackageProof.h"

#include <openssl/evp.h>
#include <openssl/pem.h>
#include <sys/stat.h>

#include <memory>
#include <optional>

namespace utility::package {

namespace {

std::optional<std::string> ReadPlainFile(const std::string& path, std::int64_t largest)
{
    const File file = OpenPlainFile(path);
    struct stat status = {};
    if (!file || fstat(file.Get(), &status) != 0 || status.st_size > largest)
        return {};
    std::string content(static_cast<std::size_t>(status.st_size) + 1, '\0'); // one more shows a file that grows
    if (ReadFully(file, content.data(), content.size()) != status.st_size)
        return {};
    content.pop_back();
    return content;
}

const unsigned char* Bytes(const std::string& text)
{
    return reinterpret_cast<const unsigned char*>(text.data());
}

} // namespace

File OpenPlainFile(const std::string& path)
{
    const File place(open(path.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC));
    struct stat status = {};
    if (!place || fstat(place.Get(), &status) != 0 || !S_ISREG(status.st_mode))
        return {};
    // The very file that was looked at, whatever has its name by now.
    return File(open(("/proc/self/fd/" + std::to_string(place.Get())).c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC));
}

std::string ReadSignature(const std::string& path)
{
    const std::string signature = ReadPlainFile(path, kSignatureSize).value_or("");
    return signature.size() == kSignatureSize ? signature : "";
}

bool IsProved(const std::string& path, const std::string& signature, const std::string& public_key)
{
    const std::unique_ptr<BIO, decltype(&BIO_free)> text(
        BIO_new_mem_buf(public_key.data(), static_cast<int>(public_key.size())), BIO_free);
    const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(
        PEM_read_bio_PUBKEY(text.get(), nullptr, nullptr, nullptr), EVP_PKEY_free);
    if (!key || !EVP_PKEY_is_a(key.get(), "ED25519") || signature.size() != kSignatureSize)
        return false;
    const std::optional<std::string> content = ReadPlainFile(path, kLargestSize);
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    return content && context && EVP_DigestVerifyInit(context.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
           EVP_DigestVerify(context.get(), Bytes(signature), signature.size(), Bytes(*content), content->size()) == 1;
}

} // namespace utility::package
