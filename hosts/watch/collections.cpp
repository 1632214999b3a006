/*
 * Reads a collector's resources from the database, turns those without collections into one
 * request, and sends it until the collector gives a usable answer, then reports what was rejected.
 * Signals that end the program are blocked and looked for at chosen points, so a request isn't cut
 * off halfway. This needs holdSignals() first, before other threads start, as they inherit the
 * blocked signals.
 */
#include "collections.h"

#include "common/result_codes.h"
#include "data_store/query.h"
#include "messages/commands.h"
#include "pm_common/texts.h"

#include <algorithm>
#include <csignal>
#include <iostream>
#include <stdexcept>
#include <thread>

std::vector<Resource> resources(CProcID collector) {
    std::vector<Resource> found;
    // A result other than 0 is a failure. It throws, so callers don't mistake the rows read so far
    // for the complete list.
    if (query("WatchDAO::resources", {{"process", collector.procId}, {"instance", collector.procHandle}},
              [&](Resource resource) { found.push_back(std::move(resource)); }))
        throw std::runtime_error("The resources cannot be read from the database");
    return found;
}

static sigset_t endSignals() {
    sigset_t signals;
    sigemptyset(&signals);
    sigaddset(&signals, SIGINT);
    sigaddset(&signals, SIGTERM);
    struct sigaction hangup {};
    // Without a new action, this only reads the present one. An ignored SIGHUP stays out of the
    // set, so a program under nohup continues.
    sigaction(SIGHUP, nullptr, &hangup);
    if (hangup.sa_handler != SIG_IGN) sigaddset(&signals, SIGHUP); // the terminal was closed, without nohup
    return signals;
}

void holdSignals() {
    const sigset_t signals = endSignals();
    pthread_sigmask(SIG_BLOCK, &signals, nullptr);
}

// Only looks: the signal stays pending, so later calls return true as well.
bool isEnding() {
    sigset_t signals;
    sigpending(&signals);
    return sigismember(&signals, SIGINT) || sigismember(&signals, SIGTERM) || sigismember(&signals, SIGHUP);
}

bool endsWithin(std::chrono::seconds pause) {
    const sigset_t signals = endSignals();
    const timespec time{.tv_sec = pause.count(), .tv_nsec = 0};
    // Unlike isEnding(), this takes the signal. The caller must act on a true result, because
    // isEnding() won't see that signal again.
    return sigtimedwait(&signals, nullptr, &time) >= 0;
}

qPMSBase::QAsnExtParamList mibIndexOf(const Resource& resource) {
    qPMSBase::QAsnExtParamList params;
    params.push_back({{}, "MIB_INDEX", AsnOcts(resource.MIB_INDEX)});
    return params;
}

qPMSServerCollector::QAsnCreateCollectionReq creationOf(const std::vector<Resource>& resources, u32 period) {
    qPMSServerCollector::QAsnCreateCollectionReq request;
    auto& plan = request.monitorPlan.getOrCreate();
    plan.collectionStartTime = "2020-01-06 00:00:00"; // a Monday, on which weekly files are due
    plan.collectionEndTime = "2037-01-01 00:00:00";
    for (const Resource& resource : resources) {
        // Resources that already have collections are left out. The list can thus be empty, and
        // create() then returns 0 without sending anything.
        if (resource.COLLECTIONS > 0) continue;
        auto& entry = request.collectionList.Append();
        entry.collectionIndex.resID.strFDN = AsnOcts(resource.RES_ID);
        entry.collectionIndex.indiGrpID = resource.INDICATOR_GRP_ID;
        entry.collectionIndex.period = period;
        entry.dataTemplateInfo.getOrCreate().templateID = resource.MONITOR_TMPL_ID;
        entry.monitorStatus = 1;
        entry.perfResourceInfo = {{},
                                  resource.NE_ID,
                                  AsnOcts(resource.RES_ID),
                                  AsnOcts(resource.RES_NAME),
                                  {{}, resource.MAIN_TYPE, resource.SUB_TYPE},
                                  1,
                                  mibIndexOf(resource)};
    }
    return request;
}

// Prints the collections that were rejected. Returns how many were created.
static std::size_t showRejected(const qPMSServerCollector::QAsnCreateCollectionExRsp& answer, std::size_t requested) {
    constexpr u32 onlyWarns = 2;
    const auto errors = answer.response.errList.valueOrDefault();
    std::size_t rejected = 0;
    for (const qcommon::QAsnErrInfo& error : errors)
        if (const u32 code = error.errCode.asUnsigned(); code == onlyWarns)
            std::cout << "without some indicators of its template: " << error.objName->text() << std::endl;
        else {
            // Warnings are printed but not counted here, since their collections exist.
            ++rejected;
            std::cout << "rejected: " << error.objName->text() << ": " << getErrorMsg(code) << std::endl;
        }
    if (answer.response.result == 0) return requested;

    // The SNMP collector counts them, but doesn't list devices without SNMP parameters: it stores their collections for
    // its next start. The bulk collector only lists.
    std::size_t created = answer.precessState.finishedCount.asUnsigned();
    // With 10 requested and 3 rejected, 7 were created. The minimum keeps the unsigned difference
    // from wrapping around if more errors are listed than collections were requested.
    if (answer.precessState.collectionCount == 0 && !errors.empty())
        created = requested - std::min(requested, rejected);
    // The remainder is neither created nor listed: of 10 requested, 6 finished and 3 rejected, 1
    // is not started.
    if (created + rejected < requested)
        std::cout << "not started: " << requested - created - rejected
                  << "; correct what the collector's log reports, then restart the collector" << std::endl;
    return created;
}

// Tries again each second while the collector is absent, silent or not initialised. Returns 0 if
// the program is told to end first.
std::size_t create(MessageBus& bus, CProcID collector, const qPMSServerCollector::QAsnCreateCollectionReq& request) {
    for (int tries = 1; !request.collectionList.empty() && !isEnding(); ++tries) {
        ZarvoCmdMSG answer;
        qPMSServerCollector::QAsnCreateCollectionExRsp created;
        // Not any other collector: the devices may belong to another one.
        const auto outcome = bus.isThere(collector)
                                 ? bus.ask(messageTo(collector, cmd::CreateCollections, request), answer, kPatience)
                                 : MessageBus::Outcome::notSent;
        if (AsnDecode(created, answer.body) && created.response.result.asUnsigned() != rc::NotInitialised)
            return showRejected(created, request.collectionList.size());
        // Gives up if the tenth try cannot be sent. A collector that is there but doesn't answer
        // usefully is waited for without this limit.
        if (outcome == MessageBus::Outcome::notSent && tries == 10)
            throw std::runtime_error("Collector " + std::to_string(collector.procId) + " is not running" +
                                     (collector.procHandle == 0 ? "; if it has a number, select it with -p" : ""));
        if (tries == 1) std::cerr << "Waiting for collector " << collector.procId << std::endl;
        std::this_thread::sleep_for(std::chrono::seconds(1));
    }
    return 0;
}
