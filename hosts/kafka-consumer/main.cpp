// Prints the events of Kafka topics in the form that the modules of the service get: kafka-consumer GROUP TOPIC...
#include "common/host.h"
#include "json_helpers/json_utils.h"
#include "kafka_consumer/kafka_consumer_mgr.h"
#include "zarvo_sdk/node.h"

#include <iostream>
#include <unistd.h>

namespace {

class Printer : public CPMSKafkaConsumerInterface {
public:
    int HandleEvent(const std::string& topic, const Json::Value& body) override {
        const std::string line = topic + ' ' + JsonUtils::ToText(body);
        // Streams are flushed when the process ends, and this would block if no program reads the output.
        return ::write(STDOUT_FILENO, line.data(), line.size()) != static_cast<ssize_t>(line.size());
    }
};

} // namespace

int main(int argc, char** argv) {
    if (argc < 3) {
        std::cerr << "kafka-consumer GROUP TOPIC...\n";
        return 1;
    }
    prepareHost();
    const Json::Value& kafka = ns_zarvosdk_wrap::NodeSettings()["kafka"];
    if (!kafka.isObject() || !kafka.isMember("bootstrap.servers")) {
        std::cerr << "kafka-consumer: etc/platform.json needs {\"kafka\": {\"bootstrap.servers\": \"HOST:PORT\"}}\n";
        return 1;
    }
    registerHost(argv[0], {3019, 0});
    CPMSKafkaConsumerMgr::RegisterGroupName(argv[1]);
    const auto printer = std::make_shared<Printer>();
    for (int i = 2; i < argc; ++i) CPMSKafkaConsumerMgr::Register(argv[i], printer);
    CPMSKafkaConsumerMgr::Start();
    ZarvoRunEventLoop();
    CPMSKafkaConsumerMgr::LogoutKafkaConsumer();
    CPMSKafkaConsumerMgr::WaitForEnd(std::chrono::seconds(10));
    endHost();
}
