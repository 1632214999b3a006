-- Resources that were added by hand may already have the next ids of the counter.
-- name: raiseLogicIdCounter
UPDATE {PMSDBName}.PMS_ID_VALUE SET ID_VALUE = (SELECT MAX(LOGIC_ID) FROM {PMSDBName}.PMS_RESOURCE)
 WHERE ID_NAME = 'LogicID' AND ID_VALUE < (SELECT MAX(LOGIC_ID) FROM {PMSDBName}.PMS_RESOURCE)

-- Adds a resource for which data has arrived. Columns that are not in the records come from its collections, if any.
-- name: addResources
INSERT INTO {PMSDBName}.PMS_RESOURCE
       (LOGIC_ID, RES_ID, PMS_RES_TYPE_ID, RES_NAME, NE_ID, MAIN_TYPE, SUB_TYPE, MIB_INDEX)
SELECT :logicIds, :resIds, :resTypeId, :names, :neIds,
       COALESCE(MAX(MAIN_TYPE), 0), COALESCE(MAX(SUB_TYPE), -1), COALESCE(MAX(MIB_INDEX), '')
  FROM {PMSDBName}.PMS_COLLECTION WHERE RES_ID = :resIds AND INDICATOR_GRP_ID = :indiGroupId
    ON CONFLICT (RES_ID, PMS_RES_TYPE_ID) DO NOTHING
