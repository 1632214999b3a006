/*
 * Wraps a librdkafka consumer: initConsumer creates it, subscribe joins the group, and fetchEvent
 * then delivers one message per call, which the caller confirms with commit. Each method takes its
 * own shared reference to the consumer, so another thread can replace or close it meanwhile. The
 * mutex protects this pointer and the counts of withdrawn partitions. It must not be held during
 * calls that can run the rebalance callback, because the callback locks it too.
 */
#include "kafka_access/kafka_client.h"

#include "tracelog/tracelog.h"
#include "zarvo_sdk/free.h"
#include "zarvo_sdk/node.h"

#include <librdkafka/rdkafka.h>

#include <chrono>
#include <span>
#include <string_view>
#include <thread>

namespace {

// Both the longest wait for a message and the shortest duration of a fetch without one.
constexpr std::chrono::seconds kFetchTime(3);
constexpr int kNoConsumer = RD_KAFKA_RESP_ERR__STATE;

using Settings = std::map<std::string, std::string>;

using Configuration = std::unique_ptr<rd_kafka_conf_t, Free<rd_kafka_conf_destroy>>;
using Message = std::unique_ptr<rd_kafka_message_t, Free<rd_kafka_message_destroy>>;
using Partitions = std::unique_ptr<rd_kafka_topic_partition_list_t, Free<rd_kafka_topic_partition_list_destroy>>;

Settings settingsOfInstallation() {
    Settings settings{{"enable.auto.commit", "false"}, {"auto.offset.reset", "earliest"}};
    const Json::Value& kafka = ns_zarvosdk_wrap::NodeSettings()["kafka"];
    // Numbers and booleans are accepted and passed on as text; lists and objects with content are
    // skipped. Entries here replace the two defaults above.
    for (auto member = kafka.begin(); member != kafka.end(); ++member)
        if (member->isConvertibleTo(Json::stringValue)) settings[member.name()] = member->asString();
    return settings;
}

void writeLog(const rd_kafka_t*, int severity, const char*, const char* text) { // severities of syslog
    if (severity <= 3)
        LogProcess::Error(0, text);
    else if (severity == 4)
        LogProcess::Warn(text);
    else
        LogProcess::Debug(text);
}

// Applies the group's new assignment of partitions.
void assign(rd_kafka_t* consumer, const rd_kafka_topic_partition_list_t* partitions, bool isGiven) {
    // With the cooperative protocol, the list contains just the partitions that are added or
    // removed, so it must be applied as a change. Otherwise it is the complete assignment, and
    // null clears it.
    if (std::string_view(rd_kafka_rebalance_protocol(consumer)) != "COOPERATIVE") {
        rd_kafka_assign(consumer, isGiven ? partitions : nullptr);
        return;
    }
    const auto change = isGiven ? rd_kafka_incremental_assign : rd_kafka_incremental_unassign;
    if (rd_kafka_error_t* const error = change(consumer, partitions)) {
        LogProcess::Warn(std::string("Kafka client, assign: ") + rd_kafka_error_string(error));
        rd_kafka_error_destroy(error);
    }
}

// Passes the code through, so that callers can log and return in one step.
int logged(const char* call, rd_kafka_resp_err_t result) {
    if (result != RD_KAFKA_RESP_ERR_NO_ERROR)
        LogProcess::Warn(std::string("Kafka client, ") + call + ": " + rd_kafka_err2str(result));
    return result;
}

} // namespace

CKafkaClient::CKafkaClient(const std::string&) {}

CKafkaClient::~CKafkaClient() = default;

// The copy keeps the handle alive while a method uses it, even if closeConsumer takes it out of
// the member. The lock ends with the copy, so a long poll doesn't block other threads.
std::shared_ptr<rd_kafka_s> CKafkaClient::consumer() const {
    std::lock_guard lock(m_mutex);
    return m_consumer;
}

int CKafkaClient::initConsumer(const Settings& settings) {
    Settings all = settings;
    all.merge(settingsOfInstallation()); // the caller's settings take precedence
    std::string problem(512, '\0');
    Configuration configuration(rd_kafka_conf_new());
    rd_kafka_conf_set_log_cb(configuration.get(), writeLog);
    // The callback gets this pointer back, so the client must stay at its address as long as the
    // consumer can call it.
    rd_kafka_conf_set_opaque(configuration.get(), this);
    rd_kafka_conf_set_rebalance_cb(configuration.get(), [](rd_kafka_t* consumer, rd_kafka_resp_err_t event,
                                                           rd_kafka_topic_partition_list_t* partitions, void* client) {
        const bool isGiven = event == RD_KAFKA_RESP_ERR__ASSIGN_PARTITIONS;
        if (!isGiven) {
            rd_kafka_resume_partitions(consumer, partitions); // otherwise they would stay held back if they return
            CKafkaClient& self = *static_cast<CKafkaClient*>(client);
            std::lock_guard lock(self.m_mutex);
            // Counted before the partitions are given up. A caller that compares two counts can
            // tell that a partition was withdrawn in between, even if it has been assigned again.
            for (const auto& one : std::span(partitions->elems, static_cast<std::size_t>(partitions->cnt)))
                ++self.m_withdrawals[{one.topic, one.partition}];
        }
        assign(consumer, partitions, isGiven);
    });
    bool valid = all.contains("bootstrap.servers");
    // This shortens the buffer, but then neither of the calls that write to it is made.
    if (!valid) problem = "no bootstrap.servers";
    for (auto setting = all.begin(); valid && setting != all.end(); ++setting)
        valid = rd_kafka_conf_set(configuration.get(), setting->first.c_str(), setting->second.c_str(), problem.data(),
                                  problem.size()) == RD_KAFKA_CONF_OK;

    rd_kafka_t* const handle =
        valid ? rd_kafka_new(RD_KAFKA_CONSUMER, configuration.get(), problem.data(), problem.size()) : nullptr;
    if (!handle) {
        LogProcess::Warn(std::string("Kafka client: ") + problem.c_str());
        return RD_KAFKA_RESP_ERR__INVALID_ARG;
    }
    // rd_kafka_new takes the configuration only if it succeeds; after a failure, the unique_ptr
    // still frees it.
    static_cast<void>(configuration.release()); // it belongs to the consumer now
    // Callbacks and log events are then served by rd_kafka_consumer_poll, so no separate polling
    // is needed.
    rd_kafka_poll_set_consumer(handle);
    std::shared_ptr<rd_kafka_t> consumer(handle, rd_kafka_destroy);
    // Declared after the local consumer, so the lock is released before a replaced consumer is
    // destroyed. Its destruction can close it and thereby run the rebalance callback.
    std::lock_guard lock(m_mutex);
    m_consumer.swap(consumer);
    return 0;
}

int CKafkaClient::subscribe(const std::vector<std::string>& topics) {
    const auto consumer = this->consumer();
    if (!consumer) return kNoConsumer;
    // The entries name no partition, because the group distributes them. Success doesn't mean that
    // partitions are assigned yet; that happens during later fetches.
    const Partitions all(rd_kafka_topic_partition_list_new(static_cast<int>(topics.size())));
    for (const std::string& topic : topics)
        rd_kafka_topic_partition_list_add(all.get(), topic.c_str(), RD_KAFKA_PARTITION_UA);
    return logged("subscribe", rd_kafka_subscribe(consumer.get(), all.get()));
}

// Returns at once with a message. Otherwise it lasts the full three seconds, so a caller's loop
// doesn't spin: after an error at 0.5 seconds, it sleeps for another 2.5. The output parameters
// change only on success.
int CKafkaClient::fetchEvent(std::string& topic, std::string& message, int& partition, long& offset) {
    const auto end = std::chrono::steady_clock::now() + kFetchTime;
    int result = kNoConsumer;
    if (const auto consumer = this->consumer()) {
        const Message event(rd_kafka_consumer_poll(consumer.get(), std::chrono::milliseconds(kFetchTime).count()));
        if (event && event->err == RD_KAFKA_RESP_ERR_NO_ERROR) {
            topic = rd_kafka_topic_name(event->rkt);
            message.assign(static_cast<const char*>(event->payload), event->len);
            partition = event->partition;
            offset = event->offset;
            return 0;
        }
        // An error arrives as an event and is logged; no event means that the time ran out, which
        // is normal and isn't.
        result = event ? logged("fetch", event->err) : RD_KAFKA_RESP_ERR__TIMED_OUT;
    }
    std::this_thread::sleep_until(end);
    return result;
}

// Applies to the partitions assigned at this moment; ones assigned later are not paused. Fetching
// should continue meanwhile, because polling keeps the consumer in its group.
int CKafkaClient::holdBack(bool isHeldBack) {
    const auto consumer = this->consumer();
    rd_kafka_topic_partition_list_t* ours = nullptr;
    if (!consumer || rd_kafka_assignment(consumer.get(), &ours) != RD_KAFKA_RESP_ERR_NO_ERROR) return kNoConsumer;
    // rd_kafka_assignment allocated the list, so it has to be freed here.
    const Partitions partitions(ours);
    return isHeldBack ? logged("pause", rd_kafka_pause_partitions(consumer.get(), ours))
                      : logged("resume", rd_kafka_resume_partitions(consumer.get(), ours));
}

int CKafkaClient::commit(const std::string& topic, int partition, long offset) {
    const auto consumer = this->consumer();
    if (!consumer) return kNoConsumer;
    const Partitions next(rd_kafka_topic_partition_list_new(1));
    // Kafka stores the offset of the next message to read: after message 41, this commits 42.
    rd_kafka_topic_partition_list_add(next.get(), topic.c_str(), partition)->offset = offset + 1;
    // The false makes the call wait for the broker's reply, so the result tells whether the commit
    // succeeded.
    return logged("commit", rd_kafka_commit(consumer.get(), next.get(), false));
}

int CKafkaClient::closeConsumer() {
    std::shared_ptr<rd_kafka_t> consumer;
    {
        std::lock_guard lock(m_mutex);
        // From here on, other methods find no consumer. The lock ends with this block, before the
        // close runs the rebalance callback. The handle is destroyed when the last method that
        // still uses it returns.
        m_consumer.swap(consumer);
    }
    return consumer ? logged("close", rd_kafka_consumer_close(consumer.get())) : 0;
}

// The counts belong to the client and not to a consumer, so they continue after initConsumer or
// closeConsumer.
int CKafkaClient::withdrawals(const std::string& topic, int partition) const {
    std::lock_guard lock(m_mutex);
    const auto counted = m_withdrawals.find({topic, partition});
    return counted == m_withdrawals.end() ? 0 : counted->second;
}
