-- Rows for the version '-1' apply to all versions.
-- name: getIndicatorGroupByDeviceType__WrapSql
SELECT INDICATOR_GRP_ID, ENABLE_TYPE FROM {PMSDBName}.TDT_DEVICE_ENABLE_GROUP
 WHERE DEV_TYPE_ID = :in_stDevTypeInfo_usDevTypeID AND OS_VERSION IN ('-1', :sqlseg_varStrDevVersion)
 ORDER BY INDICATOR_GRP_ID
