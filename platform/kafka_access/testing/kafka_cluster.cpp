/*
 * Gives tests a Kafka broker without a server process: librdkafka's mock cluster lives inside a
 * producer handle, and the same producer puts the test messages into it.
 */
#include "kafka_access/testing/kafka_cluster.h"

#include <librdkafka/rdkafka.h>
#include <librdkafka/rdkafka_mock.h>

#include <stdexcept>

KafkaCluster::KafkaCluster() {
    rd_kafka_conf_t* const settings = rd_kafka_conf_new();
    // This setting makes the new handle start its own mock broker and use that as its server.
    rd_kafka_conf_set(settings, "test.mock.num.brokers", "1", nullptr, 0);
    m_producer = rd_kafka_new(RD_KAFKA_PRODUCER, settings, nullptr, 0);
    m_cluster = rd_kafka_handle_mock_cluster(m_producer);
}

// The mock cluster belongs to the producer and goes with it, so m_cluster must not be destroyed
// separately.
KafkaCluster::~KafkaCluster() { rd_kafka_destroy(m_producer); }

std::string KafkaCluster::servers() const { return rd_kafka_mock_cluster_bootstraps(m_cluster); }

void KafkaCluster::createTopic(const std::string& topic, int partitions) {
    rd_kafka_mock_topic_create(m_cluster, topic.c_str(), partitions, 1);
}

void KafkaCluster::send(const std::string& topic, const std::string& message, int partition) {
    send(topic, std::vector{message}, partition);
}

void KafkaCluster::send(const std::string& topic, const std::vector<std::string>& messages, int partition) {
    auto result = RD_KAFKA_RESP_ERR_NO_ERROR;
    for (const std::string& message : messages)
        if (result == RD_KAFKA_RESP_ERR_NO_ERROR)
            result = rd_kafka_producev(m_producer, RD_KAFKA_V_TOPIC(topic.c_str()), RD_KAFKA_V_PARTITION(partition),
                                       RD_KAFKA_V_VALUE(const_cast<char*>(message.data()), message.size()),
                                       RD_KAFKA_V_MSGFLAGS(RD_KAFKA_MSG_F_COPY), RD_KAFKA_V_END);
    // Producing only queues a message, so the flush waits up to 20 seconds for the queue to empty.
    if (result != RD_KAFKA_RESP_ERR_NO_ERROR || rd_kafka_flush(m_producer, 20000) != RD_KAFKA_RESP_ERR_NO_ERROR)
        throw std::runtime_error("message not sent");
}

void KafkaCluster::failNextCommit() {
    constexpr int offsetCommit = 8;
    // One error is queued for this request type, so one commit is refused and later ones are
    // handled normally.
    rd_kafka_mock_push_request_errors(m_cluster, offsetCommit, 1, RD_KAFKA_RESP_ERR_TOPIC_AUTHORIZATION_FAILED);
}
