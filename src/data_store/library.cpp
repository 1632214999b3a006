#include "data_store/library.h"
#include "data_store/config/static_info.h"
#include "data_store/resources/logic_ids.h"
#include "data_store/store/data_processor.h"
#include "data_store/tables/data_tables.h"
#include "data_store/tables/kpi_tables.h"

int PMSInitDataAccessInfoLib() {
    CDBStaticInfoInterfaceMgr::initstaticDBMngr();
    CLogicIdInfo::getInstance().initLogicIdMap();
    return 1;
}

void PMSFinishDataAccessInfoLib() { CDataProcessorInterface::getInstance().finish(); }

int getDataStoreType() { return CDataProcessorInterface::mode(); }

void initCDBCollectTabIface(bool withMendReason) {
    if (!withMendReason) return;
    CKPIIndicatorMgrInterface::init();
    CDBCollectionTableInterface::InitMendReasonTable();
}

int insertPMSAggData(ReportPtr& record, int storeType, void*) {
    return int(CDataProcessorInterface::getInstance(storeType).insertPMSAggData(record, storeType));
}

bool PMSWaitUntilStored() { return CDataProcessorInterface::getInstance().waitUntilStored(); }

void notifyDataCompletion(const refl::CDateTime& period) {
    CDataProcessorInterface::getInstance(1).notifyDataCompletion(period);
}

Result updateTCAToDataAccessLib(const std::list<StructTCAAlarmInfo>& records) {
    return CDataProcessorInterface::getInstance().updateTCAToDataAccessLib(records);
}

Result updateInstAlarmStatus(const std::list<StructTCAAlarmInfo>& raised) {
    return CDataProcessorInterface::getInstance().updateInstAlarmStatus(raised);
}

Result clearInstAlarmStatus(const std::list<StructTCAAlarmInfo>& cleared) {
    return CDataProcessorInterface::getInstance().clearInstAlarmStatus(cleared);
}

Result ClearTCADataByInstIDLst(const std::list<u32>& instanceIds) {
    return CDataProcessorInterface::getInstance().ClearTCAAlarmByInstIDLst(instanceIds);
}

u32 insertResTypeIDForIndiGroupID(const CollectionList& collections) {
    CLogicIdInfo::getInstance().insertResTypeIDForIndiGroupID(collections);
    CTemplateIdInfo::insertResTypeIDForIndiGroupID(collections);
    return rc::Ok;
}

u32 deleteLogicIDByCollectioList(const CollectionList& collections) {
    CLogicIdInfo::getInstance().deleteLogicIDByCollectioList(collections);
    CTemplateIdInfo::deleteTemplateIdByCollectioList(collections);
    return rc::Ok;
}

u32 updateTemplateIDbyResIDTypeID(const std::string& resId, u32 granularity, u32 indiGroupId, u32 templateId) {
    return CTemplateIdInfo::updateTemplateIdByResIDTypeID(resId, granularity, indiGroupId, templateId);
}

u32 getLogicIdByResIdIndiGrp(const std::string& resId, u32 indiGroupId, long& logicId) {
    return CLogicIdInfo::getInstance().getLogicIdByResIDnIG(resId, indiGroupId, logicId);
}

u32 updatelogicIdByResIDTypeID(const std::string& resId, long resTypeId, long& logicId) {
    CLogicIdInfo::getInstance().updateLogicIdByResID(resId, resTypeId, logicId);
    return rc::Ok;
}
