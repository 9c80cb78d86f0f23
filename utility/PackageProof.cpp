/*
 * Checks a detached signature over a whole file with OpenSSL. ReadSignature and IsProved both open
 * their files through OpenPlainFile, so the same refusal of links and special files holds for
 * package and signature. IsProved looks at key and signature length first and touches the package
 * only when both fit.
 */
#include "utility/PackageProof.h"

#include <openssl/evp.h>
#include <openssl/pem.h>
#include <sys/mman.h>
#include <sys/stat.h>

#include <memory>

namespace utility::package {

File OpenPlainFile(const std::string& path)
{
    // O_PATH gets hold of the file without opening it for reading, so a pipe can't block here.
    // With O_NOFOLLOW a link yields the link itself, which S_ISREG then refuses.
    const File place(open(path.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC));
    struct stat status = {};
    if (!place || fstat(place.Get(), &status) != 0 || !S_ISREG(status.st_mode))
        return {};
    // The very file that was looked at, whatever has its name by now.
    return File(open(("/proc/self/fd/" + std::to_string(place.Get())).c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC));
}

std::string ReadSignature(const std::string& path)
{
    std::string signature(kSignatureSize + 1, '\0'); // one more shows a file that is no signature
    const ssize_t size = ReadFully(OpenPlainFile(path), signature.data(), signature.size());
    signature.pop_back();
    return size == kSignatureSize ? signature : "";
}

bool IsProved(const std::string& path, const std::string& signature, const std::string& public_key)
{
    const std::unique_ptr<BIO, decltype(&BIO_free)> text(
        BIO_new_mem_buf(public_key.data(), static_cast<int>(public_key.size())), BIO_free);
    const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(
        PEM_read_bio_PUBKEY(text.get(), nullptr, nullptr, nullptr), EVP_PKEY_free);
    if (!key || !EVP_PKEY_is_a(key.get(), "ED25519") || signature.size() != kSignatureSize)
        return false;

    const File file = OpenPlainFile(path);
    struct stat status = {};
    if (!file || fstat(file.Get(), &status) != 0 || status.st_size > kLargestSize)
        return false;
    const auto size = static_cast<std::size_t>(status.st_size);
    // A mapping of length 0 fails, so an empty file is never proved.
    void* const place = mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file.Get(), 0);
    if (place == MAP_FAILED)
        return false;
    const auto unmap = [size](void* content) { munmap(content, size); };
    // Declared before the context, so the mapping goes only after verification has finished with
    // it.
    const std::unique_ptr<void, decltype(unmap)> content(place, unmap);

    const auto bytes = [](const void* data) { return static_cast<const unsigned char*>(data); };
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    // Ed25519 takes no separate digest, hence the null arguments, and OpenSSL verifies it only in
    // one call over contiguous bytes, hence the mapping. Only 1 means a match: 0 and negative
    // results are failures.
    return context && EVP_DigestVerifyInit(context.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
           EVP_DigestVerify(context.get(), bytes(signature.data()), signature.size(), bytes(place), size) == 1;
}

} // namespace utility::package
