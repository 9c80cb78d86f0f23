#include "ZQClient/pingback/PostLog.h"

#include "ZQClient/data/env/EnvManager.h"
#include "platform/cloudlog/LogProducer.h"
#include "platform/nbase/WorkerThreads.h"
#include "utility/Log.h"
#include "utility/ServiceConfig.h"

#include <arpa/inet.h>
#include <glog/logging.h>
#include <ifaddrs.h>
#include <net/if.h>

#include <memory>
#include <mutex>
#include <utility>
#include <vector>

namespace pingback {

namespace {

enum class State { Untried, Running, Failed };

// Guards the producer, so that nobody adds to one that is being destroyed.
std::mutex producer_mutex;
State state = State::Untried;
log_producer* producer = nullptr;

void log_post_done(const std::string&, int result, std::size_t, std::size_t, const std::string&,
                   const std::string& error, const std::string& raw, void*)
{
    const std::string& server = utility::GetServiceConfig().cloud_log.address;
    const std::string failure = utility::log::FailureToSay(server, error);
    if (result == LOG_PRODUCER_SUCCESS)
        LOG(INFO) << "pingback::log_post_done pingback success";
    else if (!failure.empty())
        LOG(INFO) << "pingback::log_post_done pingback fail, error message:" << server << ": " << failure;
    if (CZQClientEnvManager::GetInstance().extra_log)
        LOG(INFO) << "pingback::log_post_done [PINGBACK] " << utility::log::Masked(raw);
}

State init_log_post()
{
    const utility::ServiceConfig& service = utility::GetServiceConfig();
    if (service.cloud_log.address.empty())
        return State::Failed;
    if (log_producer_env_init() != LOG_PRODUCER_SUCCESS) {
        LOG(ERROR) << "pingback::init_log_post log producer env init failed.";
        return State::Failed;
    }

    log_producer_config* config = create_log_producer_config();
    log_producer_config_set_endpoint(config, service.cloud_log.address);
    log_producer_config_set_project(config, "event-tracking-project");
    log_producer_config_set_logstore(config, "event-tracking-windows-pc");
    log_producer_config_set_access_id(config, service.cloud_log.access_key_id);
    log_producer_config_set_access_key(config, service.cloud_log.access_key_secret);
    log_producer_config_set_certificate_file(config, service.certificate_file);
    log_producer_config_set_source(config, GetLocalAddress());
    log_producer_config_set_packet_log_bytes(config, 4 << 20);
    log_producer_config_set_packet_log_count(config, 4096);
    log_producer_config_set_packet_timeout(config, 3000);
    log_producer_config_set_max_buffer_limit(config, 64 << 20);
    log_producer_config_set_send_thread_count(config, 4);
    log_producer_start_time_sync(config);
    producer = create_log_producer(config, log_post_done, nullptr);
    return producer ? State::Running : State::Failed;
}

void AddToProducer(const FieldMap& fields)
{
    std::vector<const char*> keys;
    std::vector<const char*> values;
    std::vector<std::size_t> key_lengths;
    std::vector<std::size_t> value_lengths;
    for (const auto& [key, value] : fields) {
        keys.push_back(key.data());
        key_lengths.push_back(key.size());
        values.push_back(value.data());
        value_lengths.push_back(value.size());
    }

    const std::lock_guard lock(producer_mutex);
    if (!producer) {
        LOG(ERROR) << "pingback::AddToProducer create log producer by config fail.";
        return;
    }
    const int result =
        log_producer_client_add_log_with_len(get_log_producer_client(producer, nullptr), fields.size(), keys.data(),
                                             key_lengths.data(), values.data(), value_lengths.data(), 0);
    if (result != LOG_PRODUCER_SUCCESS)
        LOG(ERROR) << "pingback::AddToProducer add log error " << result;
}

} // namespace

void post_log(const FieldMap& fields)
{
    {
        const std::lock_guard lock(producer_mutex);
        if (state == State::Untried)
            state = init_log_post();
        if (state == State::Failed)
            return;
    }
    nbase::PostTaskToThread(uthread::PINGBACK, [fields] { AddToProducer(fields); });
}

void shutdown_log_post()
{
    log_producer* last = nullptr;
    {
        const std::lock_guard lock(producer_mutex);
        if (state != State::Running)
            return;
        last = std::exchange(producer, nullptr);
        state = State::Untried;
    }
    destroy_log_producer(last);
    log_producer_env_destroy();
}

std::string GetLocalAddress()
{
    ifaddrs* found = nullptr;
    if (getifaddrs(&found) != 0)
        return {};
    const std::unique_ptr<ifaddrs, decltype(&freeifaddrs)> addresses(found, freeifaddrs);
    for (const ifaddrs* one = found; one; one = one->ifa_next) {
        if (!one->ifa_addr || one->ifa_addr->sa_family != AF_INET || (one->ifa_flags & IFF_LOOPBACK))
            continue;
        char text[INET_ADDRSTRLEN] = "";
        inet_ntop(AF_INET, &reinterpret_cast<const sockaddr_in*>(one->ifa_addr)->sin_addr, text, sizeof text);
        return text;
    }
    return {};
}

} // namespace pingback
