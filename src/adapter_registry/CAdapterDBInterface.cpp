#include "adapter_registry/CAdapterDBInterface.h"

#include "data_store/query.h"
#include "pm_common/failure.h"

#include <array>

u32 CAdapterDBInterface::loadAdapterInfoFromDatabase(std::vector<StAdapaterInfo>& adapters, EnCollectorType type,
                                                     int choice) {
    static constexpr std::array<std::string_view, 3> ofAccessDevices{"pm_adapter_dlm", "pm_adapter_qv",
                                                                     "pm_adapter_solvik"};
    constexpr u32 kBesideAccess = 43; // an access type with a library of its own

    dao::CSqlSession session;
    std::list<u32> accessTypes;
    const u32 code = getDevTypeIDForAccess(accessTypes, session);
    if (code != rc::Ok && code != rc::NoRows) return failure(code, "get device type ID for Access failed");
    const std::set<u32> isAccess(accessTypes.begin(), accessTypes.end());

    return query(session, "CAdapterDBInterfaceDAO::loadAdapterInfoFromDatabase__WrapSql",
                 {{"enCollectType", static_cast<int>(type)}},
                 [&](u32 devTypeId, std::string library) {
                     const bool isChosen = type == EnCollectorType::Y1731 || devTypeId == kBesideAccess ||
                                           !isAccess.contains(devTypeId) ||
                                           library == ofAccessDevices.at(static_cast<std::size_t>(choice));
                     if (isChosen) adapters.push_back({devTypeId, std::move(library)});
                 },
                 {.failed = {rc::QueryFailed, Say::Warn, "loadAdapterInfoFromDatabase catch exception"},
                  .empty = {rc::NoRows, Say::Warn, "loadAdapterInfoFromDatabase : No Rows Found"}});
}

u32 CAdapterDBInterface::getDevTypeIDForAccess(std::list<u32>& devTypeIds, dao::CSqlSession& session) {
    return query(session, "CAdapterDBInterfaceDAO::getDevTypeIDForAccess__WrapSql", {{"varAccessTDT", "ACCESS"}},
                 [&](u32 devTypeId) { devTypeIds.push_back(devTypeId); },
                 {.failed = {rc::QueryFailed}, .empty = {rc::NoRows, Say::Info, "No rows read."}});
}

u32 CAdapterDBInterface::updateDevVersion(const _StCollectTaskDetails& task, const std::string& version) {
    dao::CSqlSession session;
    const dao::CExecStatus status =
        session.Update("CAdapterDBInterfaceDAO::updateDevVersion__WrapSql", {{"devVersion", version}, {"task", task}});
    return status.GetErrCode() == 0 ? rc::Ok : rc::QueryFailed;
}
