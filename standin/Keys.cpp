/*
 * Keeps a small certificate authority, a server certificate and several keys in one folder, and
 * does the private-key work with them. The constructor loads each file, or makes and writes it
 * when it is missing, so that later runs present the same identity to clients that were set up
 * earlier. It has to go from the authority's key to its certificate and then to the server's,
 * because each step signs with what the one before gave. WriteServiceFile hands clients the
 * matching public halves and shared texts; the other methods unwrap, seal and sign with the loaded
 * keys.
 */
#include "standin/Keys.h"

#include <functional>
#include <stdexcept>

#include <boost/json.hpp>
#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/rsa.h>
#include <openssl/x509v3.h>

#include "standin/Cipher.h"
#include "standin/Common.h"

namespace standin {

namespace fs = std::filesystem;
namespace json = boost::json;

namespace {

using Key = std::shared_ptr<EVP_PKEY>;
using Certificate = std::shared_ptr<X509>;
using Text = std::unique_ptr<BIO, decltype(&BIO_free_all)>;

// Stands around calls that return a new object, so that a null becomes an exception before a smart
// pointer takes the object over. It does not change who owns the object.
template <typename T>
T* Require(T* made)
{
    if (!made)
        throw std::runtime_error("the encryption library failed");
    return made;
}

// Lets "write" fill a BIO in memory and returns the result as a string. The bytes belong to the
// BIO, so they are copied into the string before it is freed.
std::string Written(const std::function<int(BIO*)>& write)
{
    Text text(BIO_new(BIO_s_mem()), BIO_free_all);
    if (!write(text.get()))
        throw std::runtime_error("a key could not be written");
    char* bytes = nullptr;
    const long size = BIO_get_mem_data(text.get(), &bytes);
    return {bytes, static_cast<std::size_t>(size)};
}

// The private key in "file"; made there the first time.
Key KeptKey(const fs::path& file, const std::function<EVP_PKEY*()>& make)
{
    // An existing file is never replaced: if it does not hold a readable key, Require throws.
    // Making a new key silently would cut off clients that know the old one.
    if (fs::exists(file)) {
        const std::string pem = ReadWhole(file);
        // The BIO reads straight from the string's memory without copying it, so "pem" has to live
        // until the key is parsed.
        Text text(BIO_new_mem_buf(pem.data(), static_cast<int>(pem.size())), BIO_free_all);
        return Key(Require(PEM_read_bio_PrivateKey(text.get(), nullptr, nullptr, nullptr)), EVP_PKEY_free);
    }
    Key key(Require(make()), EVP_PKEY_free);
    WriteWhole(file, Written([&](BIO* text) {
                   return PEM_write_bio_PrivateKey(text, key.get(), nullptr, nullptr, 0, nullptr, nullptr);
               }));
    return key;
}

EVP_PKEY* MakeCurveKey()
{
    return EVP_EC_gen("P-256");
}
// 1024 bits make blocks of 128 bytes. Unwrap and SealDomainList have that length, and the 117
// bytes that fit into a block, written into them, so a change of size has to be made there as
// well.
EVP_PKEY* MakeRsaKey()
{
    return EVP_RSA_gen(1024);
}

// Adds one extension, given in the text form of OpenSSL's configuration files. The context names
// both certificates because values such as "hash" and "keyid" are worked out from them.
// X509_add_ext stores a copy, so the extension made here is freed.
void Extend(X509* certificate, X509* issuer, int what, const char* value)
{
    X509V3_CTX context;
    X509V3_set_ctx(&context, issuer, certificate, nullptr, nullptr, 0);
    X509_EXTENSION* extension = Require(X509V3_EXT_conf_nid(nullptr, &context, what, value));
    X509_add_ext(certificate, extension, -1);
    X509_EXTENSION_free(extension);
}

// A certificate for "key", signed by "issuer", or by itself when it is the authority.
Certificate Certify(const Key& key, const char* name, X509* issuer, const Key& issuerKey)
{
    Certificate certificate(Require(X509_new()), X509_free);
    X509* made = certificate.get();
    // The field counts from zero: 2 stands for X.509 version 3, the one that allows extensions.
    X509_set_version(made, 2);
    // The shift clears the highest bit, which keeps the serial number within 63 bits.
    ASN1_INTEGER_set_uint64(X509_get_serialNumber(made), std::hash<std::string>()(cipher::RandomBytes(8)) >> 1);
    // Starting a day in the past lets clients accept the new certificate even when their clocks
    // run up to a day behind. It ends 3650 days from now.
    X509_gmtime_adj(X509_getm_notBefore(made), -24 * 3600);
    X509_gmtime_adj(X509_getm_notAfter(made), 10L * 365 * 24 * 3600);
    X509_set_pubkey(made, key.get());
    X509_NAME_add_entry_by_txt(X509_get_subject_name(made), "CN", MBSTRING_UTF8,
                               reinterpret_cast<const unsigned char*>(name), -1, -1, 0);
    X509* signer = issuer ? issuer : made;
    X509_set_issuer_name(made, X509_get_subject_name(signer));
    // The order matters. The public key must be set already, as its hash becomes the subject key
    // identifier. The authority key identifier is taken from the signer's, and when the authority
    // signs itself the signer is this very certificate, so its own must be there first.
    Extend(made, signer, NID_subject_key_identifier, "hash");
    Extend(made, signer, NID_authority_key_identifier, "keyid");
    if (issuer) {
        Extend(made, signer, NID_basic_constraints, "critical,CA:FALSE");
        Extend(made, signer, NID_key_usage, "critical,digitalSignature");
        Extend(made, signer, NID_ext_key_usage, "serverAuth");
        Extend(made, signer, NID_subject_alt_name, "DNS:localhost,IP:127.0.0.1,IP:::1");
    } else {
        Extend(made, signer, NID_basic_constraints, "critical,CA:TRUE");
        Extend(made, signer, NID_key_usage, "critical,keyCertSign,cRLSign");
    }
    // Signing comes last because the signature covers everything set above; a later change would
    // make it invalid.
    if (!X509_sign(made, issuerKey.get(), EVP_sha256()))
        throw std::runtime_error("a certificate could not be signed");
    return certificate;
}

// Works like KeptKey, but does not compare a certificate it finds with the current key. A key file
// and the certificate made from it therefore have to be removed together.
Certificate KeptCertificate(const fs::path& file, const std::function<Certificate()>& make)
{
    if (fs::exists(file)) {
        const std::string pem = ReadWhole(file);
        Text text(BIO_new_mem_buf(pem.data(), static_cast<int>(pem.size())), BIO_free_all);
        return Certificate(Require(PEM_read_bio_X509(text.get(), nullptr, nullptr, nullptr)), X509_free);
    }
    Certificate certificate = make();
    WriteWhole(file, Written([&](BIO* text) { return PEM_write_bio_X509(text, certificate.get()); }));
    return certificate;
}

// The text is read back from the file even when it was just made, so the first run and later ones
// return the same thing.
std::string KeptText(const fs::path& file, std::size_t randomBytes)
{
    if (!fs::exists(file))
        WriteWhole(file, cipher::ToHex(cipher::RandomBytes(randomBytes)));
    return ReadWhole(file);
}

} // namespace

Keys::Keys(const fs::path& folder)
    : authority_(folder / "ca.pem"), certificate_(folder / "server.pem"), certificateKey_(folder / "server.key")
{
    // The authority's private key is needed only to sign here; it stays in its file and is not
    // kept as a member.
    const Key authorityKey = KeptKey(folder / "ca.key", MakeCurveKey);
    const Certificate authority = KeptCertificate(
        authority_, [&] { return Certify(authorityKey, "Vemo stand-in authority", nullptr, authorityKey); });
    const Key serverKey = KeptKey(certificateKey_, MakeCurveKey);
    // The returned certificate is dropped, since only the file is needed: CertificateFile() gives
    // out its path.
    KeptCertificate(certificate_, [&] { return Certify(serverKey, "localhost", authority.get(), authorityKey); });

    request_ = KeptKey(folder / "request.key", MakeRsaKey);
    domainList_ = KeptKey(folder / "domains.key", MakeRsaKey);
    update_ = KeptKey(folder / "update.key", [] { return EVP_PKEY_Q_keygen(nullptr, nullptr, "ED25519"); });
    userTypeKey_ = KeptText(folder / "usertype.txt", 8);
    downloadSigningKey_ = KeptText(folder / "download.txt", 16);
}

std::string Keys::Unwrap(const std::string& wrapped) const
{
    using Context = std::unique_ptr<EVP_PKEY_CTX, decltype(&EVP_PKEY_CTX_free)>;
    const Context context(Require(EVP_PKEY_CTX_new(request_.get(), nullptr)), EVP_PKEY_CTX_free);
    // The size goes in as the room in the buffer and comes back as the length of the decrypted
    // text, to which the buffer is then cut. An input that is not exactly one block of 128 bytes,
    // or a step that reports failure, gives an empty string.
    std::string plain(128, '\0');
    std::size_t size = plain.size();
    if (wrapped.size() != 128 || EVP_PKEY_decrypt_init(context.get()) <= 0 ||
        EVP_PKEY_CTX_set_rsa_padding(context.get(), RSA_PKCS1_PADDING) <= 0 ||
        EVP_PKEY_decrypt(context.get(), reinterpret_cast<unsigned char*>(plain.data()), &size,
                         reinterpret_cast<const unsigned char*>(wrapped.data()), wrapped.size()) <= 0)
        return {};
    plain.resize(size);
    return plain;
}

std::string Keys::SealDomainList(const std::string& plain) const
{
    using Context = std::unique_ptr<EVP_PKEY_CTX, decltype(&EVP_PKEY_CTX_free)>;
    std::string sealed;
    // PKCS #1 padding takes at least 11 of a block's 128 bytes, which leaves 117 for text. A list
    // of 250 bytes is cut into 117, 117 and 16 and becomes three blocks, 384 bytes before Base64.
    // An empty list gives no block.
    for (std::size_t at = 0; at < plain.size(); at += 117) {
        const std::string piece = plain.substr(at, 117);
        const Context context(Require(EVP_PKEY_CTX_new(domainList_.get(), nullptr)), EVP_PKEY_CTX_free);
        std::string block(128, '\0');
        std::size_t size = block.size();
        // No digest is set, so the piece itself is padded and signed, and whoever has the public
        // key can recover the text from the block.
        if (EVP_PKEY_sign_init(context.get()) <= 0 ||
            EVP_PKEY_CTX_set_rsa_padding(context.get(), RSA_PKCS1_PADDING) <= 0 ||
            EVP_PKEY_sign(context.get(), reinterpret_cast<unsigned char*>(block.data()), &size,
                          reinterpret_cast<const unsigned char*>(piece.data()), piece.size()) <= 0)
            throw std::runtime_error("the domain list could not be sealed");
        sealed += block;
    }
    return cipher::ToBase64(sealed);
}

std::string Keys::SignPackage(const std::string& package) const
{
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(Require(EVP_MD_CTX_new()), EVP_MD_CTX_free);
    std::string signature(64, '\0');
    std::size_t size = signature.size();
    // Ed25519 takes no separate digest and signs the whole package in one call, which is why the
    // package has to be in memory as a whole. Its signature always has 64 bytes.
    if (EVP_DigestSignInit(context.get(), nullptr, nullptr, nullptr, update_.get()) != 1 ||
        EVP_DigestSign(context.get(), reinterpret_cast<unsigned char*>(signature.data()), &size,
                       reinterpret_cast<const unsigned char*>(package.data()), package.size()) != 1)
        throw std::runtime_error("the package could not be signed");
    return signature;
}

std::string Keys::PublicText(const Key& key)
{
    return Written([&](BIO* text) { return PEM_write_bio_PUBKEY(text, key.get()); });
}

void Keys::WriteServiceFile(const fs::path& file, const std::string& host) const
{
    json::error_code error;
    // With an error code, parse does not throw on broken JSON but returns null. Such a file counts
    // as unknown and is overwritten, like one without an "api_host" text.
    const json::value known = fs::exists(file) ? json::parse(ReadWhole(file), error) : json::value();
    const json::value* other = known.is_object() ? known.get_object().if_contains("api_host") : nullptr;
    // Only a file that leads to this machine's loopback address may be replaced. The check comes
    // before anything is written, so a refused file stays as it was. A file written for a "host"
    // that begins differently is refused the next time too.
    if (other && other->is_string() && !other->get_string().starts_with("127.0.0.1:"))
        throw std::runtime_error(file.string() + " leads to another service; --config names another file");

    // Clients get the authority's certificate, not the server's, so they would accept any server
    // certificate it signs. Its path is made absolute because a client may run in another working
    // directory.
    const json::object service{
        {"configuration_host", host},
        {"api_host", host},
        {"web_address", "https://" + host},
        {"certificate_file", fs::absolute(authority_).string()},
        {"request_key", PublicText(request_)},
        {"domain_list_key", PublicText(domainList_)},
        {"user_type_key", userTypeKey_},
        {"download_signing_key", downloadSigningKey_},
        {"download_address_vector", cipher::ToHex(DownloadAddressVector())},
        {"request_key_seed", 5489},
        {"send_plain_request_key", false},
        {"bullet_comment_host", host},
        {"update_key", PublicText(update_)},
        {"cloud_log", {{"address", ""}, {"access_key_id", ""}, {"access_key_secret", ""}}},
    };
    fs::create_directories(file.parent_path());
    WriteWhole(file, json::serialize(service) + "\n");
}

} // namespace standin
