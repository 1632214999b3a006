-- Returns the collections of the remote PM system to their collector, for the requested devices.
-- name: localiseRows
UPDATE {PMSDBName}.PMS_COLLECTION SET MONITOR_STATUS = :nToMonitorStatus
 WHERE MONITOR_STATUS IN (:nFromMonitorStatus, :secondForm) AND NE_ID IN (:neIds...)
