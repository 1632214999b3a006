#pragma once

#include "zarvo_sdk/export.h"

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

struct rd_kafka_s;

// One consumer of a group. Every call gives 0 on success.
class ZARVO_API CKafkaClient {
public:
    explicit CKafkaClient(const std::string& = ""); // connects nothing, so that a library can make one while it loads
    ~CKafkaClient();
    CKafkaClient(const CKafkaClient&) = delete;
    CKafkaClient& operator=(const CKafkaClient&) = delete;

    // Settings of the client library, for instance {"group.id": "..."}, on top of those in platform.json, "kafka".
    int initConsumer(const std::map<std::string, std::string>& settings);
    int subscribe(const std::vector<std::string>& topics); // may be repeated
    // Waits up to 3 seconds, and never returns early without a message: its caller asks again at once.
    int fetchEvent(std::string& topic, std::string& message, int& partition, long& offset);
    // While it is held back, fetching gives nothing, but the consumer stays in its group. To be repeated: partitions
    // that come later are not.
    int holdBack(bool);
    int commit(const std::string& topic, int partition, long offset); // the group goes on behind this message
    int closeConsumer();
    // How often the group has taken the partition from this consumer. What was fetched before and not committed comes
    // again, to whoever has the partition then.
    int withdrawals(const std::string& topic, int partition) const;

private:
    std::shared_ptr<rd_kafka_s> consumer() const; // kept by a call that runs while another thread closes it

    mutable std::mutex m_mutex;
    std::map<std::pair<std::string, int>, int> m_withdrawals; // counted until the consumer has ended
    std::shared_ptr<rd_kafka_s> m_consumer;
};
