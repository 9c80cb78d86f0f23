/*
 * Drives the log producer library against a local LogSink server, so that packing, signing,
 * retries, limits and the end of a producer are judged by what the receiver gets. A Producer makes
 * its config at once but the producer itself only in the first Add, so a test must change the
 * config before that. Logs go out in the background, so the tests wait on the sink before they
 * look at results. Failures go to one counter for the whole process, which each new Producer sets
 * back to zero.
 */
#include "LogSink.h"

#include "platform/cloudlog/LogProducer.h"
#include "utility/Encrypt.h"

#include <doctest/doctest.h>

namespace {

using namespace std::literals;

// Atomic because the callback that adds to it may run on a sending thread while the test reads it.
std::atomic<int> failed_attempts = 0;

// A producer for the sink. Packs wait for an hour unless a test says otherwise.
struct Producer {
    explicit Producer(const std::string& address) : config(create_log_producer_config())
    {
        failed_attempts = 0;
        log_producer_env_init();
        log_producer_config_set_endpoint(config, address);
        log_producer_config_set_project(config, "project");
        log_producer_config_set_logstore(config, "store");
        log_producer_config_set_access_id(config, "id");
        log_producer_config_set_access_key(config, "key");
        log_producer_config_set_packet_timeout(config, 3600000);
        log_producer_config_set_send_thread_count(config, 2);
    }
    ~Producer() { Destroy(); }

    void Destroy()
    {
        // The pointer is cleared before the call, so a test may destroy the producer early and the
        // destructor then finds nothing to do.
        if (producer)
            destroy_log_producer(std::exchange(producer, nullptr));
    }

    // Each log has two fields, with b before a, so that a reordering by name would show. Lengths
    // go along with the pointers, which lets the text hold zero bytes. The library's result is
    // returned for the test to check.
    int Add(const std::string& text, bool flush = false)
    {
        if (!producer)
            producer = create_log_producer(config, CountFailures, nullptr);
        const char* keys[] = {"b", "a"};
        const char* values[] = {text.data(), "2"};
        const std::size_t key_lengths[] = {1, 1};
        const std::size_t value_lengths[] = {text.size(), 1};
        return log_producer_client_add_log_with_len(get_log_producer_client(producer, nullptr), 2, keys, key_lengths,
                                                    values, value_lengths, flush);
    }

    static void CountFailures(const std::string&, int result, std::size_t, std::size_t, const std::string&,
                              const std::string&, const std::string&, void*)
    {
        // The comparison adds 1 for a failure and 0 for a success.
        failed_attempts += result != LOG_PRODUCER_SUCCESS;
    }

    log_producer_config* config;
    log_producer* producer = nullptr;
};

} // namespace

TEST_CASE("logs travel in packs, signed, with their texts intact")
{
    LogSink sink;
    Producer producer(sink.Address());
    // Six logs in packs of three make the two uploads checked below.
    log_producer_config_set_packet_log_count(producer.config, 3);
    // Holds what JSON has to escape, letters beyond ASCII and a zero byte. Without the s suffix
    // the string would end at that zero.
    const std::string text = "\"Жан\"\\\n\x01\0end"s;
    for (int i = 0; i < 6; ++i)
        CHECK(producer.Add(text) == LOG_PRODUCER_SUCCESS);
    const auto logs = sink.WaitForLogs(6);
    REQUIRE(logs.size() == 6);
    CHECK(sink.Uploads() == 2);
    CHECK(logs[0].at("b").as_string() == text);
    CHECK(logs[0].begin()->key() == "b");

    const std::string request = sink.LastRequest();
    const auto header = [&](const std::string& name) {
        // The 4 stands for the line break before the name and the colon and space after it, so
        // start is the first character of the value.
        const std::size_t start = request.find("\r\n" + name + ": ") + name.size() + 4;
        return request.substr(start, request.find("\r\n", start) - start);
    };
    CHECK(request.starts_with("POST /project/store HTTP/1.1\r\n"));
    // What is signed is the time, the path and the body as it travelled, still compressed.
    const std::string signed_text =
        header("X-Log-Time") + "\n/project/store\n" + request.substr(request.find("\r\n\r\n") + 4);
    const std::string expected =
        utility::encrypt::hex::HexEncode(utility::encrypt::hmac::HMacSha256(signed_text, "key"));
    std::string signature = header("X-Log-Signature");
    // The case of the hex digits must not decide, so the received ones become capitals like the
    // expected ones. The parameter is unsigned because toupper is not defined for negative values.
    std::ranges::transform(signature, signature.begin(), [](unsigned char digit) { return std::toupper(digit); });
    CHECK(signature == expected);
}

TEST_CASE("a pack is sent after a while, on demand and at the end")
{
    LogSink sink;
    Producer timed(sink.Address());
    log_producer_config_set_packet_timeout(timed.config, 50);
    timed.Add("timed");
    CHECK(sink.WaitForLogs(1).size() == 1);

    Producer waiting(sink.Address());
    waiting.Add("waits");
    waiting.Add("flushed", true);
    CHECK(sink.WaitForLogs(3).size() == 3);
    waiting.Add("last");
    // Neither a full pack nor the hour can send the last log, so if it arrives, the end of the
    // producer sent it.
    waiting.Destroy();
    CHECK(sink.WaitForLogs(4).size() == 4);
}

TEST_CASE("what the service can't take now comes again, what it refuses does not")
{
    LogSink sink;
    // The first log meets 503, is sent again and meets 403, which drops it. The second log gets
    // 200, so two attempts have failed.
    sink.statuses = {503, 403};
    Producer producer(sink.Address());
    log_producer_config_set_packet_log_count(producer.config, 1);
    // With a single sending thread the uploads keep their order, and so each one meets the status
    // meant for it.
    log_producer_config_set_send_thread_count(producer.config, 1);
    producer.Add("tried twice, then refused");
    producer.Add("arrives");
    const auto logs = sink.WaitForLogs(1);
    REQUIRE(logs.size() == 1);
    CHECK(logs[0].at("b").as_string() == "arrives");
    CHECK(failed_attempts == 2);
}

TEST_CASE("a full buffer refuses logs, and a dead service does not hold up the end")
{
    // Takes connections and never answers.
    TestServer silent([](TestServer::Client&, const std::string&) {});
    Producer producer(silent.Url(""));
    log_producer_config_set_max_buffer_limit(producer.config, 1000);
    // The flushed log is never answered, so it still takes up room in the buffer. Two texts of 500
    // bytes fill the 1000 alone, and their keys go beyond it.
    CHECK(producer.Add(std::string(500, 'x'), true) == LOG_PRODUCER_SUCCESS);
    CHECK(producer.Add(std::string(500, 'x')) == LOG_PRODUCER_FULL);

    const auto start = std::chrono::steady_clock::now();
    producer.Destroy();
    CHECK(std::chrono::steady_clock::now() - start < 2s);
}

TEST_CASE("nothing is made without a place to send to")
{
    Producer producer("");
    // The refusal shows only here, because the producer is made in Add and not in the constructor.
    CHECK(producer.Add("x") == LOG_PRODUCER_INVALID);
}
