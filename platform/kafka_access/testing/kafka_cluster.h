#pragma once

#include <string>
#include <vector>

struct rd_kafka_s;
struct rd_kafka_mock_cluster_s;

// A broker on this machine that uses the real protocol and keeps its messages in memory.
class KafkaCluster {
public:
    KafkaCluster();
    ~KafkaCluster();
    KafkaCluster(const KafkaCluster&) = delete;
    KafkaCluster& operator=(const KafkaCluster&) = delete;

    std::string servers() const; // for "bootstrap.servers"
    void createTopic(const std::string& topic, int partitions = 1);
    // Both return when everything is stored.
    void send(const std::string& topic, const std::string& message, int partition = 0);
    void send(const std::string& topic, const std::vector<std::string>& messages, int partition = 0);
    void failNextCommit();

private:
    rd_kafka_s* m_producer;
    rd_kafka_mock_cluster_s* m_cluster;
};
