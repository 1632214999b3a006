#pragma once

#include "messages/qpmsrtp.h"
#include "messages/qpmsservercollector.h"
#include "zarvo_sdk/types.h"

#include <string>

// Requests of the PM server: interfaces of the device in the seed data, polled every 15 minutes.
namespace requests {

using namespace qPMSServerCollector;
using namespace qPMSServerCollectorBase;

enum Command : u32 { // of the PM server
    kCreate = 0xB00B6C,
    kModify = 0xB00B6D,
    kStatus = 0xB00B6E,
    kDelete = 0xB00B6F,
    kTest = 0x7B41,
    kExport = 0x88F6,
    kUpgradeBegins = 0x7F6A,
    kUpgradeRollback = 0x7F67,
    kUpgradeEnds = 0x81B3
};

inline std::string port(int number, int neId = 12) {
    return "NE=" + std::to_string(neId) + ",PORT=" + std::to_string(number);
}

inline QAsnCollectionIndex indexOf(int number, int neId = 12) {
    QAsnCollectionIndex index;
    index.resID.strFDN = port(number, neId);
    index.resID.neID = neId;
    index.indiGrpID = 7;
    index.period = 15;
    return index;
}

inline QAsnCollectionConfig collection(int number, bool withMibIndex = true, int neId = 12) {
    QAsnCollectionConfig config;
    config.collectionIndex = indexOf(number, neId);
    config.dataTemplateInfo.getOrCreate().templateID = 1;
    config.monitorStatus = 1;
    auto& resource = config.perfResourceInfo;
    resource.neID = neId;
    resource.resID = resource.resName = port(number, neId);
    resource.resType = {{}, 6, -1};
    resource.perfResStyle = 1;
    auto& params = resource.resExtAttrList.getOrCreate();
    if (withMibIndex) params.push_back({{}, "MIB_INDEX", std::to_string(number)});
    return config;
}

inline QAsnMonitorPlan always() {
    QAsnMonitorPlan plan;
    plan.collectionStartTime = "2020-01-01 00:00:00";
    plan.collectionEndTime = "2037-01-01 00:00:00";
    return plan;
}

inline QAsnCreateCollectionReq creation(std::initializer_list<QAsnCollectionConfig> configs) {
    QAsnCreateCollectionReq request;
    request.collectionList.assign(configs);
    request.monitorPlan.getOrCreate() = always();
    return request;
}

inline QAsnUpdateCollectionStateReq statusChange(int type, std::initializer_list<QAsnCollectionIndex> collections) {
    QAsnUpdateCollectionStateReq request;
    request.collectionOpType = type;
    request.collectionList.assign(collections);
    return request;
}

inline QAsnDeleteCollectionReq deletion(std::initializer_list<QAsnCollectionConfig> configs) {
    QAsnDeleteCollectionReq request;
    request.collectionList.assign(configs);
    return request;
}

// An object of a real-time session.
inline qPMSRTP::QAsnCollectionResIndiInfo watched(int number, std::initializer_list<int> indicators = {1001},
                                                  int group = 7, int neId = 12) {
    qPMSRTP::QAsnCollectionResIndiInfo info;
    info.resourceInfo.neID = AsnTinyInt(neId);
    info.resourceInfo.resID.strFDN = port(number, neId);
    info.resourceInfo.resType = qinvPMSBase::QAsnResType{{}, 6, -1};
    info.resourceInfo.resExtAttrList.getOrCreate().push_back({{}, "MIB_INDEX", std::to_string(number)});
    auto& wanted = info.indiGroupList.Append();
    wanted.indiGroupID = group;
    for (const int id : indicators) wanted.indiConfList.Append().indicatorId = id;
    return info;
}

} // namespace requests
