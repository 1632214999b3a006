// Collections that continue when this program has ended. They are deleted as if the inventory had deleted the device.
#include "collections.h"
#include "data_store/query.h"
#include "messages/commands.h"
#include "messages/topology.h"

#include <iostream>

int beginCollections(u16 instance, u32 period) {
    MessageBus bus(kSelf, [](const ZarvoCmdMSG&) {});
    bool isDone = true, isAnyNew = false;
    // 3011 is the SNMP collector and 3012 the bulk collector.
    for (const CProcID collector : {CProcID{3011, instance}, CProcID{3012, instance}}) {
        const auto request = creationOf(resources(collector), period);
        // A collector without new resources isn't asked at all, so it needn't be running; create()
        // would throw if it weren't.
        if (request.collectionList.empty()) continue;
        isAnyNew = true;
        const std::size_t created = create(bus, collector, request), requested = request.collectionList.size();
        std::cout << "Collector " << collector.procId << ": " << created << " of " << requested
                  << " collections created" << std::endl;
        // If 18 of 20 collections are created, the exit code is 1, but those 18 stay and the next
        // collector still gets its request.
        isDone = isDone && created == requested;
    }
    // Having nothing to do is a success, so the command can be repeated.
    if (!isAnyNew) std::cout << "There is nothing new to collect" << std::endl;
    return isDone ? 0 : 1;
}

int endCollections(const std::vector<u32>& devices) {
    MessageBus bus(kSelf, [](const ZarvoCmdMSG&) {});
    bool isDone = true;
    for (const u32 device : devices) {
        std::vector<CProcID> collectors;
        // If this fails for a later device, the earlier ones have been handled already and stay
        // deleted.
        if (query("WatchDAO::collectors", {{"device", device}}, [&](u16 process, u16 instance) {
                collectors.push_back({process, instance});
            }))
            return 1; // the reason is logged
        if (collectors.empty()) std::cout << device << " has no collections" << std::endl;

        AsnResHandsyncReq request;
        request.requestid = device;
        for (const CProcID collector : collectors) {
            AsnResHandsyncRsp response;
            // A statement of its own, not a part of the && chain below: there, one failure would
            // keep all later collectors from being asked.
            const bool isAnswered = ask(bus, collector, cmd::DeleteDevice, request, response);
            isDone = isDone && isAnswered && response.result == 0;
            std::cout << device << ", collector " << collector.procId << '.' << collector.procHandle << ": "
                      << (!isAnswered            ? "no answer; is it running?"
                          : response.result == 0 ? "deleted"
                                                 : "rejected; see its log")
                      << std::endl;
        }
    }
    return isDone ? 0 : 1;
}
