// Ends what is collected from devices, whichever collector has them.
#include "collections.h"
#include "data_store/query.h"
#include "messages/commands.h"

#include <iostream>
#include <map>

// A failed query returns 1 before any request is sent, so no collector has deleted a part of the
// list by then.
int endCollections(const std::vector<u32>& devices) {
    // Each collector gets a single request for all the devices, even if several collectors share a
    // device.
    std::map<std::pair<u16, u16>, qPMSServerCollector::QAsnDeleteCollectionReq> deletions; // by process and instance
    for (const u32 device : devices)
        if (query("WatchDAO::collections", {{"device", device}},
                  [&](std::string resource, u32 group, u32 period, int type, u16 process, u16 instance) {
                      auto& index = deletions[{process, instance}].collectionList.Append().collectionIndex;
                      index.collectionType = type;
                      index.resID.strFDN = AsnOcts(resource);
                      index.resID.neID = device;
                      index.indiGrpID = group;
                      index.period = period;
                  }))
            return 1; // the reason is logged

    MessageBus bus(kSelf, [](const ZarvoCmdMSG&) {});
    int result = 0;
    // A collector that doesn't answer makes the result 1, but the loop goes on, so that the others
    // still get their deletions. If the devices have no collections, the map is empty, nothing is
    // sent and the result is 0.
    for (const auto& [process, deletion] : deletions) {
        const std::string name = "collector " + std::to_string(process.first) + '.' + std::to_string(process.second);
        qPMSServerCollector::QAsnDeleteCollectionRsp deleted;
        if (!ask(bus, {process.first, process.second}, cmd::DeleteCollections, deletion, deleted)) {
            std::cerr << name << " does not answer: does it run?\n";
            result = 1;
            continue;
        }
        showRefused(deleted.response);
        // std::dec restores the stream; without it, the next collector's 10 collections would be
        // printed as 0xa.
        std::cout << name << ": " << deletion.collectionList.size() << " collections, result " << std::hex
                  << std::showbase << deleted.response.result.asUnsigned() << std::dec << std::endl;
        if (deleted.response.result != 0) result = 1;
    }
    return result;
}
