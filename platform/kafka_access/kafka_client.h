#pragma once

#include "zarvo_sdk/export.h"

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

struct rd_kafka_s;

// A consumer in a group. All functions return 0 on success.
class ZARVO_API CKafkaClient {
public:
    explicit CKafkaClient(const std::string& = ""); // doesn't connect, so a library can create one while it is loaded
    ~CKafkaClient();
    CKafkaClient(const CKafkaClient&) = delete;
    CKafkaClient& operator=(const CKafkaClient&) = delete;

    // Settings of the client library, for example {"group.id": "..."}. They are added to those in "kafka" in
    // platform.json.
    int initConsumer(const std::map<std::string, std::string>& settings);
    int subscribe(const std::vector<std::string>& topics); // can be called repeatedly
    // Waits up to 3 seconds. Never returns earlier without a message, because callers repeat the call immediately.
    int fetchEvent(std::string& topic, std::string& message, int& partition, long& offset);
    // While it is paused, fetching returns nothing, but the consumer stays in its group. Repeat the call, because it
    // does not affect partitions that are assigned later.
    int holdBack(bool);
    int commit(const std::string& topic, int partition, long offset); // the group continues after this message
    int closeConsumer();
    // How often the group has taken the partition away from this consumer. Messages that were fetched before that and
    // not committed are delivered again, to the partition's new owner.
    int withdrawals(const std::string& topic, int partition) const;

private:
    // Keeps it alive for a call that is running while another thread closes it.
    std::shared_ptr<rd_kafka_s> consumer() const;

    mutable std::mutex m_mutex;
    std::map<std::pair<std::string, int>, int> m_withdrawals; // counted until the consumer has been closed
    std::shared_ptr<rd_kafka_s> m_consumer;
};
