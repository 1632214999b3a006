-- Resources that were entered by hand may have ids that the counter would give next.
-- name: raiseLogicIdCounter
UPDATE {PMSDBName}.PMS_ID_VALUE SET ID_VALUE = (SELECT MAX(LOGIC_ID) FROM {PMSDBName}.PMS_RESOURCE)
 WHERE ID_NAME = 'LogicID' AND ID_VALUE < (SELECT MAX(LOGIC_ID) FROM {PMSDBName}.PMS_RESOURCE)

-- A resource that data arrive for. What the records do not say of it stands in its collections, if it has any.
-- name: addResources
INSERT INTO {PMSDBName}.PMS_RESOURCE
       (LOGIC_ID, RES_ID, PMS_RES_TYPE_ID, RES_NAME, NE_ID, MAIN_TYPE, SUB_TYPE, MIB_INDEX)
SELECT :logicIds, :resIds, :resTypeId, :names, :neIds,
       COALESCE(MAX(MAIN_TYPE), 0), COALESCE(MAX(SUB_TYPE), -1), COALESCE(MAX(MIB_INDEX), '')
  FROM {PMSDBName}.PMS_COLLECTION WHERE RES_ID = :resIds AND INDICATOR_GRP_ID = :indiGroupId
    ON CONFLICT (RES_ID, PMS_RES_TYPE_ID) DO NOTHING
