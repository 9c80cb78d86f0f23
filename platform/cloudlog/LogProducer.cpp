#include "platform/cloudlog/LogProducer.h"

#include "platform/cloudlog/Upload.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>
#include <vector>

struct log_producer_config {
    cloudlog::Target target;
    std::string source;
    std::size_t packet_bytes = 1 << 20;
    std::size_t packet_count = 1024;
    std::chrono::milliseconds packet_timeout{3000};
    std::size_t buffer_limit = 64 << 20;
    int send_threads = 1;
    bool follows_service_clock = false;
};

using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;

namespace {

constexpr auto kFirstRetry = 1s;
constexpr auto kLastRetry = 60s;
constexpr auto kTimeToFlush = 500ms;

void AppendJson(std::string& json, std::string_view text)
{
    json += '"';
    for (const char character : text) {
        if (character == '"' || character == '\\') {
            json += '\\';
            json += character;
        } else if (static_cast<unsigned char>(character) < 0x20) {
            char escaped[8];
            std::snprintf(escaped, sizeof escaped, "\\u%04x", character);
            json += escaped;
        } else {
            json += character;
        }
    }
    json += '"';
}

} // namespace

struct log_producer_client {
    log_producer_client(std::unique_ptr<log_producer_config> config, log_producer_send_done done, void* user)
        : config_(std::move(config)), done_(done), user_(user)
    {
        for (int i = 0; i < config_->send_threads; ++i)
            senders_.emplace_back([this] { SendLoop(); });
    }

    ~log_producer_client()
    {
        {
            const std::lock_guard lock(mutex_);
            closing_.Begin(kTimeToFlush);
        }
        changed_.notify_all();
        for (std::thread& sender : senders_)
            sender.join();
    }

    int Add(std::string json, bool flush)
    {
        const std::lock_guard lock(mutex_);
        if (buffered_bytes_ + json.size() > config_->buffer_limit)
            return LOG_PRODUCER_FULL;
        buffered_bytes_ += json.size();
        queued_bytes_ += json.size();
        queue_.push_back({std::move(json), Clock::now() + config_->packet_timeout});
        if (flush)
            queue_.front().due = Clock::now();
        if (flush || queue_.size() == 1 || IsPackFull())
            changed_.notify_all();
        return LOG_PRODUCER_SUCCESS;
    }

    std::int64_t Now() const { return std::time(nullptr) + clock_offset_; }

private:
    struct Log {
        std::string json;
        Clock::time_point due;
    };

    bool IsPackFull() const { return queue_.size() >= config_->packet_count || queued_bytes_ >= config_->packet_bytes; }

    void SendLoop()
    {
        cloudlog::Upload upload(config_->target, closing_);
        std::unique_lock lock(mutex_);
        while (WaitForPack(lock)) {
            std::size_t bytes = 0;
            const std::string pack = TakePack(bytes);
            if (!queue_.empty())
                changed_.notify_all(); // another thread watches over the rest
            lock.unlock();
            Send(upload, pack);
            lock.lock();
            buffered_bytes_ -= bytes;
        }
    }

    // False when the producer closes and nothing is left.
    bool WaitForPack(std::unique_lock<std::mutex>& lock)
    {
        while (!closing_.HasBegun() && !IsPackFull()) {
            if (queue_.empty()) {
                changed_.wait(lock);
                continue;
            }
            const Clock::time_point due = queue_.front().due; // the log itself may be gone when the wait ends
            if (due <= Clock::now())
                return true;
            changed_.wait_until(lock, due);
        }
        return !queue_.empty() && !closing_.IsOver();
    }

    std::string TakePack(std::size_t& bytes)
    {
        std::string pack = R"({"source":)";
        AppendJson(pack, config_->source);
        pack += R"(,"logs":[)";
        for (std::size_t count = 0; !queue_.empty() && count < config_->packet_count && bytes < config_->packet_bytes;
             ++count) {
            pack += count ? "," : "";
            pack += queue_.front().json;
            bytes += queue_.front().json.size();
            queue_.pop_front();
        }
        queued_bytes_ -= bytes;
        return pack + "]}";
    }

    void Send(cloudlog::Upload& upload, const std::string& pack)
    {
        const std::string compressed = cloudlog::Compress(pack);
        for (std::chrono::seconds pause = kFirstRetry;; pause = std::min<std::chrono::seconds>(pause * 2, kLastRetry)) {
            const cloudlog::Answer answer = upload.Post(compressed, Now());
            if (config_->follows_service_clock && answer.service_time != 0)
                clock_offset_ = answer.service_time - std::time(nullptr);
            if (done_)
                done_(config_->target.logstore, answer.error.empty() ? LOG_PRODUCER_SUCCESS : LOG_PRODUCER_FAILED,
                      pack.size(), compressed.size(), answer.request_id, answer.error, pack, user_);
            if (answer.error.empty() || !answer.try_again)
                return;
            std::unique_lock lock(mutex_);
            if (changed_.wait_for(lock, pause, [this] { return closing_.HasBegun(); }))
                return;
        }
    }

    const std::unique_ptr<log_producer_config> config_;
    const log_producer_send_done done_;
    void* const user_;
    std::atomic<std::int64_t> clock_offset_ = 0; // seconds

    std::mutex mutex_;
    std::condition_variable changed_;
    cloudlog::Closing closing_;
    std::deque<Log> queue_;
    std::size_t queued_bytes_ = 0;
    std::size_t buffered_bytes_ = 0; // queued, or being sent
    std::vector<std::thread> senders_;
};

struct log_producer {
    log_producer_client client;
};

// Producers share only the library that sends, and that comes with the first pack and stays.
int log_producer_env_init()
{
    return LOG_PRODUCER_SUCCESS;
}
void log_producer_env_destroy() {}

log_producer_config* create_log_producer_config()
{
    return new log_producer_config;
}

void log_producer_config_set_endpoint(log_producer_config* config, const std::string& endpoint)
{
    config->target.endpoint = endpoint;
}
void log_producer_config_set_project(log_producer_config* config, const std::string& project)
{
    config->target.project = project;
}
void log_producer_config_set_logstore(log_producer_config* config, const std::string& logstore)
{
    config->target.logstore = logstore;
}
void log_producer_config_set_access_id(log_producer_config* config, const std::string& id)
{
    config->target.access_id = id;
}
void log_producer_config_set_access_key(log_producer_config* config, const std::string& key)
{
    config->target.access_key = key;
}
void log_producer_config_set_certificate_file(log_producer_config* config, const std::string& path)
{
    config->target.certificate_file = path;
}
void log_producer_config_set_source(log_producer_config* config, const std::string& source)
{
    config->source = source;
}
void log_producer_config_set_packet_log_bytes(log_producer_config* config, std::size_t bytes)
{
    config->packet_bytes = std::max<std::size_t>(bytes, 1);
}
void log_producer_config_set_packet_log_count(log_producer_config* config, std::size_t count)
{
    config->packet_count = std::max<std::size_t>(count, 1);
}
void log_producer_config_set_packet_timeout(log_producer_config* config, int milliseconds)
{
    config->packet_timeout = std::chrono::milliseconds(milliseconds);
}
void log_producer_config_set_max_buffer_limit(log_producer_config* config, std::size_t bytes)
{
    config->buffer_limit = bytes;
}
void log_producer_config_set_send_thread_count(log_producer_config* config, int count)
{
    config->send_threads = std::max(count, 1);
}
void log_producer_start_time_sync(log_producer_config* config)
{
    config->follows_service_clock = true;
}

log_producer* create_log_producer(log_producer_config* config, log_producer_send_done done, void* user)
{
    std::unique_ptr<log_producer_config> owned(config);
    if (!owned || !owned->target.IsComplete())
        return nullptr;
    return new log_producer{{std::move(owned), done, user}};
}

void destroy_log_producer(log_producer* producer)
{
    delete producer;
}

log_producer_client* get_log_producer_client(log_producer* producer, const char*)
{
    return producer ? &producer->client : nullptr;
}

int log_producer_client_add_log_with_len(log_producer_client* client, std::size_t pairs, const char* const* keys,
                                         const std::size_t* key_lengths, const char* const* values,
                                         const std::size_t* value_lengths, int flush)
{
    if (!client)
        return LOG_PRODUCER_INVALID;
    std::string json = R"({"time":)" + std::to_string(client->Now()) + R"(,"contents":{)";
    for (std::size_t i = 0; i < pairs; ++i) {
        json += i ? "," : "";
        AppendJson(json, {keys[i], key_lengths[i]});
        json += ':';
        AppendJson(json, {values[i], value_lengths[i]});
    }
    return client->Add(json + "}}", flush != 0);
}
