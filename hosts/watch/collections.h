#pragma once

#include "messages/qpmsservercollector.h"
#include "zarvo_taskmgr/message_bus.h"

#include <chrono>
#include <string>
#include <vector>

// Shared by both kinds of watching: the resources of the inventory, and requests to a collector to collect those that
// are not collected yet.

struct Resource {
    std::string RES_ID, RES_NAME, MIB_INDEX;
    u32 NE_ID = 0, INDICATOR_GRP_ID = 0, MONITOR_TMPL_ID = 0;
    int MAIN_TYPE = 0, SUB_TYPE = 0, COLLECTIONS = 0;
};
// With the templates that fit their types; std::runtime_error: they cannot be read.
std::vector<Resource> resources(CProcID collector);
qPMSBase::QAsnExtParamList mibIndexOf(const Resource&);
qPMSServerCollector::QAsnCreateCollectionReq creationOf(const std::vector<Resource>&, u32 period);

inline constexpr CProcID kSelf{61, 0};

template <class Request> ZarvoCmdMSG messageTo(CProcID collector, u32 command, const Request& request) {
    ZarvoCmdMSG message(command, collector, AsnType(request).encoded());
    message.header.srcProcId = kSelf.procId;
    message.header.srcProcHandle = kSelf.procHandle;
    return message;
}

template <class Response, class Request>
bool ask(MessageBus& bus, CProcID collector, u32 command, const Request& request, Response& response) {
    ZarvoCmdMSG answer;
    return bus.ask(messageTo(collector, command, request), answer, std::chrono::seconds(30)) ==
               MessageBus::Outcome::answered &&
           AsnDecode(response, answer.body);
}

// Signals no longer end the program at once, so that it can end what it began. To be called before there are threads.
void holdSignals();
bool isEnding();                             // whether a signal has arrived
bool endsWithin(std::chrono::seconds pause); // waits so long for a signal

// Waits for a collector that still loads, or for the end. Shows what it refuses.
qPMSServerCollector::QAsnCreateCollectionExRsp create(MessageBus&, CProcID collector,
                                                      const qPMSServerCollector::QAsnCreateCollectionReq&);

int beginCollections(u16 instance, u32 period);
int endCollections(const std::vector<u32>& devices);
int watchValues(u16 instance, int seconds);
int watchFiles(u16 instance, const std::vector<std::string>& directories);
