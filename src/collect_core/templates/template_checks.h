#pragma once

#include "collect_core/template_records.h"
#include "zarvo_sdk/export.h"
#include <list>

struct structTmplSummaryInfo {
    u32 ulTmplID = 0;
    std::string strTmplName;
    bool bFlagA = false;
    u32 ulAttrA = 0;
    bool bFlagB = false;
};
struct structIndiThresholdConf {
    int nIndicatorID = 0;
    std::list<structTCAThresholdInfo> lstThreshold;
};
struct StTmplKey {
    std::string strResID;
    u32 ulIndiGroupID = 0;
    int nGranularity = 0;
    int nIsTrend = 0; // 1: a trend
};

// Queries on single templates, which bypass the caches.
namespace ZARVO_API CDBConfigReaderInterface {

// Whether a collection of this collector uses the template or schedule. True if the database doesn't answer.
bool checkIfTemplateUsed(u32 id, u32 procId, u32 procHandle, EnCheckType);

u32 isTemplateTrendOrNot(u32 tmplId, bool& isTrend);
u32 getHaapTrafficLimitByTemplateId(u32 tmplId, long double& limit);

// For outside callers.
u32 getTemplateTypeByTmplID(u32 tmplId, int& type);
u32 getTmplInfoByTmplID(u32 tmplId, structTmplSummaryInfo&);
u32 getTCATemplateStylebyTemplID(u32 tmplId, int& style);
u32 getTrendTemplateStylebyTemplID(u32 tmplId, int& style);
u32 getTCATemplateNameIDbyTemplKey(const StTmplKey&, u32& tmplId, std::string& name); // the one that applies
// Adds the thresholds of the indicators that are already in the list.
u32 getThresholdConfByIndiGrpID(u32 indiGrpId, std::list<structIndiThresholdConf>&);
u32 getActiveTCATable(std::string& table);

} // namespace CDBConfigReaderInterface

using CDBConfigReaderInterface::checkIfTemplateUsed;
