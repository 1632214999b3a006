/*
 * Writes each queued resource count to the database, with a session of its own for every message.
 */
#include "adapters/dlm/CBulkResCntUpdater.h"

#include "dbgate/dbgate.h"
#include "tracelog/tracelog.h"

namespace dlm {

void CBulkResCntUpdater::processMsg(stBulkResCntInfo& counted) {
    dao::CSqlSession session;
    const dao::CExecStatus status =
        session.Update("CBulkResCntUpdaterDAO::updateBulkResCnt__WrapSql",
                       {{"devId", counted.ulDevID}, {"group", counted.ulIndicatorGrpId}, {"count", counted.ulCount}});
    // A failed update is only logged; nothing here queues the message again, so the stored count
    // stays as it was.
    if (status.GetErrCode() != 0)
        LogProcess::Warn("Update failed in PMS_BULK_RES_INFO for NE: " + std::to_string(counted.ulDevID) +
                         ", Indi Grp:" + std::to_string(counted.ulIndicatorGrpId) + ": " + status.GetErrText());
}

} // namespace dlm
