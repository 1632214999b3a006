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

// Hands the JSON events of Kafka topics to handlers, every 5 seconds and on one thread, sorted by topic, partition and
// offset. An event is done with when its handler has returned, failed or not. What is just at work comes again after a
// crash, and when the group gives its partition to another consumer.
//
// Register first, then Start; one thread at a time.
namespace ZARVO_API CPMSKafkaConsumerMgr {
void RegisterGroupName(const std::string& group);
void Register(const std::string& topic, const std::shared_ptr<CPMSKafkaConsumerInterface>& handler); // one per topic
// For outside callers: of all that has come, the handlers of these see only the last.
void PushSyncTopics(const std::vector<std::string>& topics);

void Start();               // after LogoutKafkaConsumer it waits for the end of what ran before
void LogoutKafkaConsumer(); // returns at once. What has no handler's answer yet comes again, to whoever starts next
bool WaitForEnd(std::chrono::milliseconds); // after that, or when the process ends; false: a handler is still at work
} // namespace CPMSKafkaConsumerMgr
