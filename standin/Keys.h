#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <string_view>

typedef struct evp_pkey_st EVP_PKEY;

namespace standin {

// The certificate authority and all keys of one stand-in, made on first use and kept in its folder.
class Keys {
public:
    explicit Keys(const std::filesystem::path& folder);

    const std::filesystem::path& CertificateFile() const { return certificate_; }
    const std::filesystem::path& CertificateKeyFile() const { return certificateKey_; }

    // The key that a client made for one request, from its wrapped form; empty when it was not wrapped for us.
    std::string Unwrap(const std::string& wrapped) const;

    // The domain list as clients read it: blocks sealed with the private key, in one line of Base64.
    std::string SealDomainList(const std::string& plain) const;

    const std::string& UserTypeKey() const { return userTypeKey_; }
    const std::string& DownloadSigningKey() const { return downloadSigningKey_; }
    // 16 bytes that every block of a download address is laid over with.
    static constexpr std::string_view DownloadAddressVector() { return "7c1f8d3e6a0b9f52"; }

    // The proof of an update package.
    std::string SignPackage(const std::string& package) const;

    // Writes the file that makes a client trust this service at "host" (name:port) and speak to it.
    void WriteServiceFile(const std::filesystem::path& file, const std::string& host) const;

private:
    using Key = std::shared_ptr<EVP_PKEY>;

    static std::string PublicText(const Key& key);

    std::filesystem::path authority_;
    std::filesystem::path certificate_;
    std::filesystem::path certificateKey_;
    Key request_;
    Key domainList_;
    Key update_;
    std::string userTypeKey_;
    std::string downloadSigningKey_;
};

} // namespace standin
