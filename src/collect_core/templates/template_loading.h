#pragma once

#include "collect_core/template_records.h"
#include "zarvo_sdk/export.h"

namespace ZARVO_API CDBConfigReaderInterface {

u32 getTemplateInfoByTmplID(u32 tmplId, _stTemplateInfo&); // bypasses the cache

// All indicators of a template with their thresholds, ordered by group and indicator.
u32 getTCATmplInfoByTmplID(u32 tmplId, std::vector<structTCATmplIndiInfo>&);
u32 getTrendTmplInfoByTmplId(u32 tmplId, std::vector<structTCATmplIndiInfo>&); // for outside callers

} // namespace CDBConfigReaderInterface

using CDBConfigReaderInterface::getTCATmplInfoByTmplID;
