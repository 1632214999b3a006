#pragma once

#include "messages/qpmsservercollector.h"
#include "zarvo_taskmgr/message_bus.h"

#include <chrono>
#include <string>
#include <thread>
#include <vector>

// The resources of the inventory, and requests to collectors.

struct Resource {
    std::string RES_ID, RES_NAME, MIB_INDEX;
    u32 NE_ID = 0, INDICATOR_GRP_ID = 0, MONITOR_TMPL_ID = 0;
    int MAIN_TYPE = 0, SUB_TYPE = 0, COLLECTIONS = 0;
};
// One entry for each template that matches the resource's type. Throws std::runtime_error if they can't be read.
std::vector<Resource> resources(CProcID collector);
qPMSBase::QAsnExtParamList mibIndexOf(const Resource&);
qPMSServerCollector::QAsnCreateCollectionReq creationOf(const std::vector<Resource>&, u32 period); // if not collected

inline constexpr CProcID kSelf{61, 0};
inline constexpr std::chrono::seconds kPatience{30}; // for an answer

// From then on, signals don't end the program immediately, so that it can clean up. Call this before starting threads.
void holdSignals();
bool isEnding();                             // whether a signal has arrived
bool endsWithin(std::chrono::seconds pause); // waits for a signal, but not longer than this

template <class Request> ZarvoCmdMSG messageTo(CProcID collector, u32 command, const Request& request) {
    ZarvoCmdMSG message(command, collector, AsnType(request).encoded());
    message.header.srcProcId = kSelf.procId;
    message.header.srcProcHandle = kSelf.procHandle;
    return message;
}

template <class Response, class Request>
bool ask(MessageBus& bus, CProcID collector, u32 command, const Request& request, Response& response) {
    for (int tries = 1;; ++tries) {
        ZarvoCmdMSG answer;
        const auto outcome = bus.ask(messageTo(collector, command, request), answer, kPatience);
        if (outcome != MessageBus::Outcome::notSent || tries == 3 || isEnding())
            return outcome == MessageBus::Outcome::answered && AsnDecode(response, answer.body);
        std::this_thread::sleep_for(std::chrono::seconds(1)); // the connection to another host may not be ready yet
    }
}

// Waits while the collector is loading, and prints the collections that it rejects. Returns how many were created.
// Throws std::runtime_error if the collector isn't running.
std::size_t create(MessageBus&, CProcID collector, const qPMSServerCollector::QAsnCreateCollectionReq&);

int beginCollections(u16 instance, u32 period);
int endCollections(const std::vector<u32>& devices);
int watchValues(u16 instance, int seconds);
int watchFiles(u16 instance, const std::vector<std::string>& directories);
