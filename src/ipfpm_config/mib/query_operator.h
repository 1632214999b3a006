#pragma once

#include "ipfpm_config/records.h"

// What devices tell about their measurement points.
namespace CIPFPMCommonMibOperator {

// One result for each question, in their order; a failed one carries its code.
std::vector<stMcpLoadResult> QueryMCPLoad(const std::vector<u32>& neIds);
std::vector<stTlpInfoResult> QueryTLPInfo(const std::vector<stTlpInfoQuery>&);
std::vector<stTlpIdUsedResult> QueryTLPIdUsed(const std::vector<stTlpIdUsedQuery>&);

// How many use a measurement instance. 0, or a code with the number as it was.
u32 QueryMmsMmi(const stIPFPMDevInfo&, const stIPFPMOperatorItem&, int& users);

} // namespace CIPFPMCommonMibOperator
