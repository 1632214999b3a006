#pragma once

#include "zarvo_sdk/export.h"

#include <json/value.h>

#include <chrono>
#include <memory>
#include <string>
#include <vector>

class CPMSKafkaConsumerInterface {
public:
    virtual ~CPMSKafkaConsumerInterface() = default;
    virtual int HandleEvent(const std::string& topic, const Json::Value& body) = 0; // 0: handled
};

// Passes the JSON events of Kafka topics to handlers, every 5 seconds on a single thread, sorted by topic, partition
// and offset. An event is complete when its handler has returned, even if it failed. The event in progress is delivered
// again after a crash, or if its partition is assigned to another consumer.
//
// Call Register first, then Start. Not thread-safe.
namespace ZARVO_API CPMSKafkaConsumerMgr {
void RegisterGroupName(const std::string& group);
void Register(const std::string& topic, const std::shared_ptr<CPMSKafkaConsumerInterface>& handler); // one per topic
// For outside callers: if there are several events, these handlers only get the last one.
void PushSyncTopics(const std::vector<std::string>& topics);

void Start(); // after LogoutKafkaConsumer, it waits until the earlier run has ended
// Returns immediately. Events that have not been handled are delivered again, to the next consumer.
void LogoutKafkaConsumer();
// Call it after LogoutKafkaConsumer, or when the process ends; false: a handler is still running.
bool WaitForEnd(std::chrono::milliseconds);
} // namespace CPMSKafkaConsumerMgr
