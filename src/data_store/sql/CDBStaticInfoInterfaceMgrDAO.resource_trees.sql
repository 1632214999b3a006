-- All trees. Nodes without a resource type are the folders of the others.
-- name: getResourceTree__WrapSql_1
SELECT N.NODE_ID AS nNodeID, N.PARENT_ID AS nParentID, N.NODE_NAME AS strNodeName, N.PMS_RES_TYPE_ID AS ulResTypeID,
       N.NVALUE1 AS nValue1, N.NVALUE2 AS nValue2, N.NVALUE3 AS nValue3, N.NVALUE4 AS nValue4, N.NVALUE5 AS nValue5,
       N.BNODEFLAG2 AS bNodeFlag2, COALESCE(T.NE_LEVEL_TCA1, 0) AS bNELevelTCAInfo1,
       COALESCE(T.NE_LEVEL_TCA2, 0) AS bNELevelTCAInfo2
  FROM {PMSDBName}.TDT_RES_TREE N
  LEFT JOIN {PMSDBName}.TDT_RESOURCE_TYPE T ON T.PMS_RES_TYPE_ID = N.PMS_RES_TYPE_ID
 WHERE N.TREE_KIND = :treeKind AND N.USER_ID = :nUserId
   AND (:anyDomain = 1 OR N.DOMAIN_ID IN (:domains...))
   AND (:anyType = 1 OR N.PMS_RES_TYPE_ID = 0 OR N.PMS_RES_TYPE_ID IN (:resTypes...))
 ORDER BY N.SORT_NO, N.NODE_ID

-- name: getResDetailsByScenario__WrapSql
SELECT SCENARIO_NAME, PMS_RES_TYPE_ID FROM {PMSDBName}.TDT_SCENARIO_RES_TYPE ORDER BY SCENARIO_NAME, PMS_RES_TYPE_ID
