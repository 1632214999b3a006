-- What the remote PM system had comes back to this collector, for the devices that were asked for.
-- name: updateCollectionDB__WrapSql
UPDATE {PMSDBName}.PMS_COLLECTION SET MONITOR_STATUS = :nToMonitorStatus
 WHERE MONITOR_STATUS IN (:nFromMonitorStatus, :in_nFromMonitorStatus_1) AND NE_ID IN (:neIds...)

-- name: updateCollectionDB__WrapSql1
UPDATE {PMSDBName}.PMS_COLLECTION SET MONITOR_STATUS = :nToMonitorStatus
 WHERE MONITOR_STATUS = 17 AND NE_ID IN (:neIds...)
