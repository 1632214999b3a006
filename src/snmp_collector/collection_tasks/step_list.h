#pragma once

#include "collect_core/collections/collection_claim.h"
#include "loggers/pms_logger.h"
#include "messages/qcommon.h"
#include "snmp_collector/collection_tasks/CSnmpCollectTaskCommon.h"
#include "snmp_collector/collection_tasks/request_records.h"

// Entries for collections that failed with a code. Without a collection to name, the result says that something did.
void fillASNResponse(const CollectionList& failed, qcommon::QAsnErrInfoReturn&, u32 code);

// Of a creation: collections that are there already go on with the template that it names, where their device can
// deliver it.
void takeOtherTemplates(const CollectionList& created);

void deleteErrCollection(CollectionList&, const CollectionList& failed); // by identity

// The collections of a command on their way through its steps. What a step fails leaves the list and is told in the
// answer; the next step goes on with the others.
struct StepList {
    StepList(RequestRecords, qcommon::QAsnErrInfoReturn&, const char* failure,
             const LocationInfo& = std::source_location::current());

    CollectionList collections;
    const CollectionClaim claim; // until the schedule has been told: it and the rows follow the same order
    const std::size_t requested;
    qcommon::QAsnErrInfoReturn& response;

    void fail(const CollectionList& failed, u32 code);

    // step(collections, failed) -> code. Without a collection there is no step.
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

    // The last step: the schedule gets what is left. False: it does not, and the result is 1.
    bool finish(EnCollectTaskOper, u32 result, const char* failure,
                const LocationInfo& = std::source_location::current());
};
