#pragma once

#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <memory>
#include <string>
#include <thread>
#include <vector>

// A certificate authority and what it signs, made when a test needs them.
struct Certificate {
    std::shared_ptr<EVP_PKEY> key;
    std::shared_ptr<X509> certificate;

    // Signed by the issuer, or by itself without one. The names are those of the subject extension, "DNS:localhost".
    static Certificate Make(const std::string& names, const Certificate* issuer = nullptr)
    {
        Certificate made{{EVP_RSA_gen(2048), EVP_PKEY_free}, {X509_new(), X509_free}};
        X509* x509 = made.certificate.get();
        static std::atomic<long> serial = 1;
        X509_set_version(x509, 2);
        ASN1_INTEGER_set(X509_get_serialNumber(x509), serial++);
        X509_gmtime_adj(X509_getm_notBefore(x509), -3600);
        X509_gmtime_adj(X509_getm_notAfter(x509), 3600);
        X509_set_pubkey(x509, made.key.get());
        const std::string name = issuer ? "server" : "test authority " + std::to_string(serial);
        X509_NAME_add_entry_by_txt(X509_get_subject_name(x509), "CN", MBSTRING_ASC,
                                   reinterpret_cast<const unsigned char*>(name.c_str()), -1, -1, 0);
        const Certificate& signer = issuer ? *issuer : made;
        X509_set_issuer_name(x509, X509_get_subject_name(signer.certificate.get()));
        const int kind = issuer ? NID_subject_alt_name : NID_basic_constraints;
        X509_EXTENSION* extension = X509V3_EXT_conf_nid(nullptr, nullptr, kind, issuer ? names.c_str() : "CA:TRUE");
        X509_add_ext(x509, extension, -1);
        X509_EXTENSION_free(extension);
        X509_sign(x509, signer.key.get(), EVP_sha256());
        return made;
    }

    std::string Pem() const
    {
        std::unique_ptr<BIO, decltype(&BIO_free)> text(BIO_new(BIO_s_mem()), BIO_free);
        PEM_write_bio_X509(text.get(), certificate.get());
        char* data = nullptr;
        long size = BIO_get_mem_data(text.get(), &data);
        return std::string(data, static_cast<std::size_t>(size));
    }
};

// The authority that this process's service.json names. Ask for it before the first request.
inline const Certificate& TrustedAuthority()
{
    static const Certificate authority = [] {
        Certificate made = Certificate::Make("");
        std::filesystem::path folder = std::filesystem::path(std::getenv("XDG_CONFIG_HOME")) / "vemo";
        std::filesystem::create_directories(folder);
        std::ofstream(folder / "ca.pem") << made.Pem();
        std::ofstream(folder / "service.json") << R"({"certificate_file":"ca.pem"})";
        return made;
    }();
    return authority;
}

// Answers requests over loopback as its handler says; with a certificate over TLS. A connection stays open until the
// client closes it or the handler drops it.
class TestServer {
public:
    class Client {
    public:
        Client(int socket, SSL_CTX* tls) : socket_(socket), tls_(tls ? SSL_new(tls) : nullptr, SSL_free)
        {
            if (tls_) {
                SSL_set_fd(tls_.get(), socket);
                is_open_ = SSL_accept(tls_.get()) == 1;
            }
        }
        ~Client() { Drop(); }

        void Send(const std::string& data)
        {
            for (std::size_t sent = 0; sent < data.size() && is_open_;) {
                const int size = static_cast<int>(std::min<std::size_t>(data.size() - sent, 1 << 20));
                const auto now =
                    tls_ ? SSL_write(tls_.get(), data.data() + sent, size)
                         : ::send(socket_, data.data() + sent, static_cast<std::size_t>(size), MSG_NOSIGNAL);
                is_open_ = now > 0;
                sent += is_open_ ? static_cast<std::size_t>(now) : 0;
            }
        }
        std::string Receive()
        {
            char buffer[4096];
            const auto size = !is_open_ ? 0
                              : tls_    ? SSL_read(tls_.get(), buffer, sizeof buffer)
                                        : ::recv(socket_, buffer, sizeof buffer, 0);
            return std::string(buffer, size > 0 ? static_cast<std::size_t>(size) : 0);
        }
        void SayGoodbye() { SSL_shutdown(tls_.get()); } // as TLS wants it before the connection is closed
        // Closes, or with reset breaks the connection off.
        void Drop(bool reset = false)
        {
            if (socket_ < 0)
                return;
            const linger at_once = {reset, 0};
            setsockopt(socket_, SOL_SOCKET, SO_LINGER, &at_once, sizeof at_once);
            close(socket_);
            socket_ = -1;
            is_open_ = false;
        }
        bool IsOpen() const { return is_open_; }
        bool WasResumed() const { return tls_ && SSL_session_reused(tls_.get()); }
        std::string ServerName() const // that the client asked for
        {
            const char* name = tls_ ? SSL_get_servername(tls_.get(), TLSEXT_NAMETYPE_host_name) : nullptr;
            return name ? name : "";
        }

    private:
        int socket_;
        std::unique_ptr<SSL, decltype(&SSL_free)> tls_;
        bool is_open_ = true;
    };
    using Handler = std::function<void(Client& client, const std::string& request)>;

    explicit TestServer(Handler handler, const Certificate* certificate = nullptr)
        : handler_(std::move(handler)), tls_(nullptr, SSL_CTX_free)
    {
        if (certificate) {
            tls_.reset(SSL_CTX_new(TLS_server_method()));
            SSL_CTX_use_certificate(tls_.get(), certificate->certificate.get());
            SSL_CTX_use_PrivateKey(tls_.get(), certificate->key.get());
            SSL_CTX_set_session_id_context(tls_.get(), reinterpret_cast<const unsigned char*>("test"), 4);
        }
        listener_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
        sockaddr_in address = {AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
        socklen_t size = sizeof address;
        if (bind(listener_, reinterpret_cast<sockaddr*>(&address), size) != 0 || listen(listener_, 100) != 0)
            std::abort();
        getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size);
        port_ = ntohs(address.sin_port);
        acceptor_ = std::thread([this] { Accept(); });
    }
    ~TestServer()
    {
        shutdown(listener_, SHUT_RDWR);
        acceptor_.join();
        close(listener_);
        for (std::thread& thread : connections_)
            thread.join();
    }

    // As web servers do, from now on. Nothing here speaks it, so whoever offers it gets no answer.
    void PreferHttp2()
    {
        const auto choose = [](SSL*, const unsigned char** chosen, unsigned char* size, const unsigned char* offered,
                               unsigned offered_size, void*) {
            static constexpr unsigned char http2[] = {2, 'h', '2'};
            const int found = SSL_select_next_proto(const_cast<unsigned char**>(chosen), size, http2, sizeof http2,
                                                    offered, offered_size);
            return found == OPENSSL_NPN_NEGOTIATED ? SSL_TLSEXT_ERR_OK : SSL_TLSEXT_ERR_NOACK;
        };
        SSL_CTX_set_alpn_select_cb(tls_.get(), choose, nullptr);
    }

    std::string Url(const std::string& target, const std::string& host = "127.0.0.1") const
    {
        return (tls_ ? "https://" : "http://") + host + ":" + std::to_string(port_) + target;
    }
    int Port() const { return port_; }
    int Connections() const { return count_; }

private:
    void Accept()
    {
        for (int socket = 0; (socket = accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC)) >= 0;) {
            ++count_;
            connections_.emplace_back([this, socket] { Serve(socket); });
        }
    }
    void Serve(int socket)
    {
        sigset_t lost_client; // ends this connection, not the test
        sigemptyset(&lost_client);
        sigaddset(&lost_client, SIGPIPE);
        pthread_sigmask(SIG_BLOCK, &lost_client, nullptr);
        const int at_once = 1; // as web servers do
        setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &at_once, sizeof at_once);
        Client client(socket, tls_.get());
        std::string request;
        for (std::string piece; !(piece = client.Receive()).empty();) {
            request += piece;
            const std::size_t end = request.find("\r\n\r\n");
            const std::size_t field = request.find("Content-Length: ");
            const std::size_t body = field == std::string::npos ? 0 : std::stoul(request.substr(field + 16));
            if (end != std::string::npos && request.size() >= end + 4 + body) {
                handler_(client, request);
                request.clear();
            }
        }
    }

    Handler handler_;
    std::unique_ptr<SSL_CTX, decltype(&SSL_CTX_free)> tls_;
    int listener_ = -1;
    int port_ = 0;
    std::atomic<int> count_ = 0;
    std::thread acceptor_;
    std::vector<std::thread> connections_;
};
