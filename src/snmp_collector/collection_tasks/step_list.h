#pragma once

#include "loggers/pms_logger.h"
#include "messages/qcommon.h"
#include "snmp_collector/collection_tasks/CSnmpCollectTaskCommon.h"

// Entries for collections that failed with a code. Without a collection to name, the result says that something did.
void fillASNResponse(const CollectionList& failed, qcommon::QAsnErrInfoReturn&, u32 code);

void deleteErrCollection(CollectionList&, const CollectionList& failed); // by identity

// The collections of a command on their way through its steps. What a step fails leaves the list and is told in the
// answer; the next step goes on with the others.
struct StepList {
    CollectionList collections;
    const std::size_t requested;
    qcommon::QAsnErrInfoReturn& response;

    void fail(const CollectionList& failed, u32 code) {
        fillASNResponse(failed, response, code);
        deleteErrCollection(collections, failed);
    }

    // step(collections, failed) -> code
    template <class Step> u32 run(const char* failure, const Step& step) {
        CollectionList failed;
        const u32 code = step(collections, failed);
        if (code != rc::Ok || !failed.empty()) {
            CPMSLogger::writeLog({EnLogLevel::Error, code}, "%s", failure);
            fail(failed, code);
        }
        return code;
    }

    // 0: all came through
    u32 result(u32 some, u32 none) const {
        return collections.size() == requested ? 0 : collections.empty() ? none : some;
    }
};
