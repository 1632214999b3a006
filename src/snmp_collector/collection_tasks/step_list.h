#pragma once

#include "collect_core/collections/collection_claim.h"
#include "loggers/pms_logger.h"
#include "messages/qcommon.h"
#include "snmp_collector/collection_tasks/CSnmpCollectTaskCommon.h"
#include "snmp_collector/collection_tasks/request_records.h"

// Adds entries for collections that failed with a code. If there are no collections, only the result reports the
// failure.
void fillASNResponse(const CollectionList& failed, qcommon::QAsnErrInfoReturn&, u32 code);

// For the creation of collections that already exist: they continue with the template in the request, if their device
// supports it.
Result takeOtherTemplates(const CollectionList& created, CollectionList& failed);

void deleteErrCollection(CollectionList&, const CollectionList& failed); // by identity

// The collections of a command during its steps. If a step fails for a collection, it is removed from the list and
// reported in the answer. The next step gets the others.
struct StepList {
    StepList(RequestRecords, qcommon::QAsnErrInfoReturn&, const char* failure,
             const LocationInfo& = std::source_location::current());

    CollectionList collections;
    // Held until the schedule has changed them, so that it and the rows are changed in the same order.
    const CollectionClaim claim;
    const std::size_t requested;
    qcommon::QAsnErrInfoReturn& response;

    void fail(const CollectionList& failed, u32 code);

    // step(collections, failed) returns a code. If there are no collections, the step is skipped.
    template <class Step>
    u32 run(const char* failure, const Step& step, const LocationInfo& place = std::source_location::current()) {
        if (collections.empty()) return rc::Ok;
        CollectionList failed;
        const u32 code = step(collections, failed);
        if (code != rc::Ok || !failed.empty()) {
            CPMSLogger::writeLog({EnLogLevel::Error, code, place}, "%s", failure);
            fail(failed, code);
        }
        return code;
    }

    bool isComplete() const { return collections.size() == requested; }
    u32 result(u32 some, u32 none) const { return isComplete() ? 0 : collections.empty() ? none : some; }

    // The last step: sends the remaining collections to the schedule. False: this failed, and the result is 1.
    bool finish(EnCollectTaskOper, u32 result, const char* failure,
                const LocationInfo& = std::source_location::current());
};
