#pragma once

#include <cstddef>
#include <string>

// Queues logs, packs and compresses them, and uploads the packs from threads of its own. A log is a list of named
// texts, kept in the order given. Each pack is one POST to ENDPOINT/PROJECT/LOGSTORE: JSON in an LZ4 frame, signed with
// the access key. What can't be sent now is tried again; what the service refuses is dropped.
//
// Results: 0 is success.

struct log_producer_config;
struct log_producer;
struct log_producer_client;

enum log_producer_result {
    LOG_PRODUCER_SUCCESS = 0,
    LOG_PRODUCER_FAILED = 1,  // not sent
    LOG_PRODUCER_INVALID = 2, // nothing to add to
    LOG_PRODUCER_FULL = 3,    // the buffer has no room for the log
};

// Runs on a sending thread after each attempt. `raw` is the pack before compression.
using log_producer_send_done = void (*)(const std::string& logstore, int result, std::size_t log_bytes,
                                        std::size_t compressed_bytes, const std::string& request_id,
                                        const std::string& error, const std::string& raw, void* user);

// Once before anything else, and once after the last producer is gone.
int log_producer_env_init();
void log_producer_env_destroy();

// A producer takes its configuration over.
log_producer_config* create_log_producer_config();
void log_producer_config_set_endpoint(log_producer_config* config,
                                      const std::string& endpoint); // https without a scheme
void log_producer_config_set_project(log_producer_config* config, const std::string& project);
void log_producer_config_set_logstore(log_producer_config* config, const std::string& logstore);
void log_producer_config_set_access_id(log_producer_config* config, const std::string& id);
void log_producer_config_set_access_key(log_producer_config* config, const std::string& key);
void log_producer_config_set_source(log_producer_config* config, const std::string& source);
void log_producer_config_set_certificate_file(log_producer_config* config, const std::string& path); // trusted as well
// A pack is sent when it has so many bytes or logs, or when its first log has waited so long.
void log_producer_config_set_packet_log_bytes(log_producer_config* config, std::size_t bytes);
void log_producer_config_set_packet_log_count(log_producer_config* config, std::size_t count);
void log_producer_config_set_packet_timeout(log_producer_config* config, int milliseconds);
void log_producer_config_set_max_buffer_limit(log_producer_config* config, std::size_t bytes);
void log_producer_config_set_send_thread_count(log_producer_config* config, int count);
// Times follow the service's clock, as its answers tell it.
void log_producer_start_time_sync(log_producer_config* config);

// Null when the configuration does not say where to send and with which key.
log_producer* create_log_producer(log_producer_config* config, log_producer_send_done done, void* user);
// Sends what is queued, as far as that takes no longer than a moment.
void destroy_log_producer(log_producer* producer);

log_producer_client* get_log_producer_client(log_producer* producer, const char* name);
int log_producer_client_add_log_with_len(log_producer_client* client, std::size_t pairs, const char* const* keys,
                                         const std::size_t* key_lengths, const char* const* values,
                                         const std::size_t* value_lengths, int flush);
