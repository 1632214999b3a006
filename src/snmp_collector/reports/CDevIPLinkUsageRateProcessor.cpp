/*
 * Gathers rounds in a shared list and hands them on in batches. The threads take turns as leader:
 * the leader pauses, takes the whole list, gives up the lead and then sends the queries. So the
 * next pause can run while earlier queries still wait for answers.
 */
#include "snmp_collector/reports/CDevIPLinkUsageRateProcessor.h"

#include "loggers/pms_logger.h"
#include "ne_gateway/ne_gateway.h"
#include "snmp_collector/settings.h"

#include <algorithm>
#include <map>
#include <tuple>

bool CDevIPLinkUsageRateProcessor::isAnsweredByNEManager(u32 group) {
    return group == 850 || group == 60031 || group == 690850;
}
bool CDevIPLinkUsageRateProcessor::isLinkUsageGroup(u32 group) {
    return isAnsweredByNEManager(group) || group == 851 || group == 7519 || group == 690851;
}

CDevIPLinkUsageRateProcessor::CDevIPLinkUsageRateProcessor(CDataCollectionHandler& reports) : m_collHandler(reports) {
    activate(setting("DEVIPLINK_MAX_PROCESS_COUNT"));
}

CDevIPLinkUsageRateProcessor::~CDevIPLinkUsageRateProcessor() {
    // The flag is set before the signal, since the woken thread tests it. The wait then keeps the
    // members alive until the threads have ended.
    m_bRunning = false;
    m_stop.signal();
    wait();
}

void CDevIPLinkUsageRateProcessor::addMsgToQueue(RoundPtr round) {
    const std::lock_guard lock(m_lock);
    m_lstCollectRes.push_back(std::move(round));
}

int CDevIPLinkUsageRateProcessor::svc() {
    const std::chrono::seconds pause(setting("DEVIPLINK_PROCESSOR_SLEEP_INTERVAL"));
    while (m_bRunning && become_leader()) {
        // The pause lets rounds pile up for a batch, and a stop cuts it short.
        m_stop.waitFor(pause, [this] { return !m_bRunning; });
        std::vector<RoundPtr> rounds;
        {
            const std::lock_guard lock(m_lock);
            rounds.swap(m_lstCollectRes);
        }
        elect_new_leader();
        // Caught here so that a failed pass doesn't end the thread.
        try {
            if (!rounds.empty()) msgProcess(rounds);
        } catch (const std::exception& e) {
            CPMSLogger::writeLog({EnLogLevel::Warn}, "Catch One exception in dev iplink usage collection processor: %s",
                                 e.what());
        }
    }
    elect_new_leader();
    m_stop.signal(); // wakes the next thread
    return 0;
}

void CDevIPLinkUsageRateProcessor::msgProcess(const std::vector<RoundPtr>& rounds) {
    constexpr u32 defaultManager = 126;
    std::map<std::tuple<u32, u32, u32>, std::vector<RoundPtr>> batches; // by group, process to query, and period
    for (const RoundPtr& round : rounds) {
        const CollectionPtr collection = round->pCollectTask->pStPMCollection->get();
        const u32 groupId = collection->oCollectionIndex.ulIndiGroupID, neId = collection->oPMRes.uNeID;
        u32 process = kFixedProcess;
        if (isAnsweredByNEManager(groupId)) {
            CProcID owner;
            // An NE whose owner can't be found goes to the default manager instead of being
            // dropped.
            process = NEP::GetDevOwner(owner, neId) == 0 ? owner.procId : defaultManager;
        }
        // The handler needs batches of one group, one process and one period, because it sends one
        // interval and chooses the command once.
        batches[{groupId, process, round->pCollectTask->uCollectPeriod}].push_back(round);
    }
    const std::size_t most = setting("DEVIPLINK_MAX_COLLECT_REQUEST_COUNT");
    for (const auto& [key, batch] : batches)
        for (std::size_t first = 0; first < batch.size(); first += most)
            m_collHandler.handleDataCollectionReq(
                std::get<1>(key), std::span(batch).subspan(first, std::min(most, batch.size() - first)));
}
