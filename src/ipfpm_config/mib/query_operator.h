#pragma once

#include "ipfpm_config/records.h"

// Queries devices about their measurement points.
namespace CIPFPMCommonMibOperator {

// Returns one result for each query, in the same order. If a query fails, its result has the code.
std::vector<stMcpLoadResult> QueryMCPLoad(const std::vector<u32>& neIds);
std::vector<stTlpInfoResult> QueryTLPInfo(const std::vector<stTlpInfoQuery>&);
std::vector<stTlpIdUsedResult> QueryTLPIdUsed(const std::vector<stTlpIdUsedQuery>&);

// How many measurements use an instance. Returns 0, or a code if this fails; the number is then unchanged.
u32 QueryMmsMmi(const stIPFPMDevInfo&, const stIPFPMOperatorItem&, int& users);

} // namespace CIPFPMCommonMibOperator
