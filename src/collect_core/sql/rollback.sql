-- What the remote PM system had comes back to its collector, for the devices that were asked for.
-- name: localiseRows
UPDATE {PMSDBName}.PMS_COLLECTION SET MONITOR_STATUS = :nToMonitorStatus
 WHERE MONITOR_STATUS IN (:nFromMonitorStatus, :secondForm) AND NE_ID IN (:neIds...)
