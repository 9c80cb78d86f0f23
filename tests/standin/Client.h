#pragma once

#include <chrono>
#include <cstdio>
#include <fstream>
#include <map>
#include <sstream>
#include <string>

#include <boost/json.hpp>
#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/pem.h>
#include <openssl/rsa.h>

#include "tests/support/StandIn.h"

// A client that speaks to the stand-in as the real one does, with signing code of its own.
class Client {
public:
    explicit Client(const StandIn& service) : service_(service)
    {
        std::ifstream file(std::string(std::getenv("XDG_CONFIG_HOME")) + "/vemo/service.json");
        std::ostringstream text;
        text << file.rdbuf();
        settings = boost::json::parse(text.str());
    }

    using Parameters = std::map<std::string, std::string>;

    // The whole answer as JSON; null when it is none.
    boost::json::value Get(const std::string& path, const Parameters& parameters = {})
    {
        std::string query;
        std::string text;
        for (const auto& [name, value] : parameters) {
            query += (query.empty() ? "?" : "&") + name + "=" + value;
            text += value;
        }
        return Read(service_.Ask("GET", path + query, {}, Headers(text)));
    }

    // "signedText" is what the signature covers, without the time: every value in the order of the names.
    boost::json::value Post(const std::string& path, const std::string& body = {}, const std::string& signedText = {})
    {
        StandIn::Headers headers = Headers(signedText);
        headers.emplace_back("Body", body);
        return Read(service_.Ask("POST", path, body, headers));
    }

    StandIn::Headers Headers(const std::string& text)
    {
        const std::string time = std::to_string(
            std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::system_clock::now().time_since_epoch())
                .count());
        const std::string device = "3f1c9a70d4e84b1b";
        StandIn::Headers headers{
            {"Content-Type", "application/json"},
            {"aesKey", Base64(Wrap(key))},
            {"clientType", "windows_pc_vemo_default"},
            {"currentTime", time},
            {"deviceId", device},
            {"keke", "false"},
            {"lang", language},
            {"sign", Hex(Digest(Base64(Encrypt(key, text + time)), EVP_md5()))},
            {"timezone", "GMT+2"},
            {"usertype", Hex(Hmac(key, Base64(Encrypt(Setting("user_type_key"), device))))},
            {"versionCode", "100"},
        };
        if (!token.empty())
            headers.emplace_back("token", token);
        return headers;
    }

    std::string Setting(const char* name) const { return boost::json::value_to<std::string>(settings.at(name)); }

    static std::string Base64(const std::string& bytes)
    {
        std::string text(4 * ((bytes.size() + 2) / 3) + 1, '\0');
        text.resize(EVP_EncodeBlock(Raw(text), Raw(bytes), static_cast<int>(bytes.size())));
        return text;
    }

    static std::string FromBase64(const std::string& text)
    {
        std::string bytes(text.size() / 4 * 3, '\0');
        EVP_DecodeBlock(Raw(bytes), Raw(text), static_cast<int>(text.size()));
        return bytes.substr(0, bytes.size() - std::count(text.begin(), text.end(), '='));
    }

    static std::string Hmac(const std::string& key, const std::string& text)
    {
        std::string digest(32, '\0');
        HMAC(EVP_sha256(), key.data(), static_cast<int>(key.size()), Raw(text), text.size(), Raw(digest), nullptr);
        return digest;
    }

    // AES-128 in ECB mode; "fill" is whether the last block carries what fills it up.
    static std::string Encrypt(const std::string& key, const std::string& text)
    {
        return Cipher(key, text, true, true);
    }
    static std::string Decrypt(const std::string& key, const std::string& text, bool fill = false)
    {
        return Cipher(key, text, false, fill);
    }

    // What a domain list says: its blocks opened with the public key.
    std::string OpenDomainList(const std::string& text) const
    {
        const std::string blocks = FromBase64(text);
        std::string plain;
        EVP_PKEY* publicKey = PublicKey("domain_list_key");
        for (std::size_t at = 0; at < blocks.size(); at += 128) {
            EVP_PKEY_CTX* context = EVP_PKEY_CTX_new(publicKey, nullptr);
            std::string piece(128, '\0');
            std::size_t size = piece.size();
            EVP_PKEY_verify_recover_init(context);
            EVP_PKEY_CTX_set_rsa_padding(context, RSA_PKCS1_PADDING);
            if (EVP_PKEY_verify_recover(context, Raw(piece), &size, Raw(blocks) + at, 128) > 0)
                plain += piece.substr(0, size);
            EVP_PKEY_CTX_free(context);
        }
        EVP_PKEY_free(publicKey);
        return plain;
    }

    boost::json::value settings;
    std::string key = "0123456789abcdef";
    std::string token;
    std::string language = "en";

private:
    static std::string Cipher(const std::string& key, const std::string& text, bool encrypt, bool fill)
    {
        EVP_CIPHER_CTX* context = EVP_CIPHER_CTX_new();
        std::string bytes(text.size() + 16, '\0');
        int size = 0;
        int tail = 0;
        EVP_CipherInit_ex(context, EVP_aes_128_ecb(), nullptr, Raw(key), nullptr, encrypt);
        EVP_CIPHER_CTX_set_padding(context, fill);
        EVP_CipherUpdate(context, Raw(bytes), &size, Raw(text), static_cast<int>(text.size()));
        EVP_CipherFinal_ex(context, Raw(bytes) + size, &tail);
        EVP_CIPHER_CTX_free(context);
        return bytes.substr(0, size + tail);
    }

    static unsigned char* Raw(std::string& text) { return reinterpret_cast<unsigned char*>(text.data()); }
    static const unsigned char* Raw(const std::string& text)
    {
        return reinterpret_cast<const unsigned char*>(text.data());
    }

    static std::string Digest(const std::string& text, const EVP_MD* kind)
    {
        std::string digest(EVP_MD_get_size(kind), '\0');
        EVP_Digest(text.data(), text.size(), Raw(digest), nullptr, kind, nullptr);
        return digest;
    }

    static std::string Hex(const std::string& bytes)
    {
        std::string text;
        for (unsigned char byte : bytes) {
            char digits[3];
            std::snprintf(digits, sizeof(digits), "%02x", byte);
            text += digits;
        }
        return text;
    }

    EVP_PKEY* PublicKey(const char* name) const
    {
        const std::string pem = Setting(name);
        BIO* text = BIO_new_mem_buf(pem.data(), static_cast<int>(pem.size()));
        EVP_PKEY* publicKey = PEM_read_bio_PUBKEY(text, nullptr, nullptr, nullptr);
        BIO_free(text);
        return publicKey;
    }

    std::string Wrap(const std::string& plain) const
    {
        EVP_PKEY* publicKey = PublicKey("request_key");
        EVP_PKEY_CTX* context = EVP_PKEY_CTX_new(publicKey, nullptr);
        std::string wrapped(128, '\0');
        std::size_t size = wrapped.size();
        EVP_PKEY_encrypt_init(context);
        EVP_PKEY_CTX_set_rsa_padding(context, RSA_PKCS1_PADDING);
        EVP_PKEY_encrypt(context, Raw(wrapped), &size, Raw(plain), plain.size());
        EVP_PKEY_CTX_free(context);
        EVP_PKEY_free(publicKey);
        return wrapped;
    }

    static boost::json::value Read(const StandIn::Reply& reply)
    {
        boost::system::error_code error;
        boost::json::value value = boost::json::parse(reply.body, error);
        return error ? boost::json::value() : value;
    }

    const StandIn& service_;
};
