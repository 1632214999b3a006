#include "data_store/config/resource_types.h"
#include "common/result_codes.h"
#include "data_store/config/device_types.h"
#include "data_store/config/templates.h"
#include "data_store/query.h"
#include "pm_common/capabilities.h"
#include "pm_common/failure.h"
#include "pm_common/loaded.h"

using enum Say;

std::set<int> deployedResTypes(const char* display) {
    std::set<int> ids =
        CDeployedSvrFilterGeneralFactory<CDeployedSvrResTypeIDFilter>::getInstance()->getResourceTypeIDsStrBySvcType();
    if (!ids.empty()) {
        std::string text;
        for (const int id : ids) text += " " + std::to_string(id);
        LogProcess::Info(std::string("for dynamic display ") + display + ", Res Type ID must be one of below:" + text);
    }
    return ids;
}

namespace CDBStaticInfoInterfaceMgr {
namespace {

// The attribute values of members whose own members are not read.
using WithoutMembers = std::set<u32>;

u32 fillRoleInfoByResTypeID(dao::CSqlSession& session, std::list<StructRoleInfo>& roles) {
    return query(session, "CDBStaticInfoInterfaceMgrDAO::fillRoleInfoByResTypeID__ExecSql", dao::no_param,
                 [&](StructRoleInfo role) { roles.push_back(std::move(role)); },
                 {.failed = {rc::StatementFailed, Warn, "Query data from DB failed"},
                  .empty = {rc::Ok, Info, "No rows read from database."}});
}

u32 getResourceTypeMember(dao::CSqlSession& session, u32 resTypeId, std::list<StructResTypeMember>& members, u32 role) {
    const std::set<int> deployed = deployedResTypes("Sub Resource Tres");
    return query(session, "CDBStaticInfoInterfaceMgrDAO::getResourceTypeMember__WrapSqlExt_1",
                 {{"zulResTypeId", resTypeId},
                  {"ulRole", role},
                  {"allDeployed", deployed.empty() ? 1 : 0},
                  {"deployed", deployed}},
                 [&](StructResTypeMember member) { members.push_back(std::move(member)); },
                 {.failed = {rc::StatementFailed}, .empty = {rc::NoRows}});
}

// Gets two levels of members, for types whose style has any.
u32 expandMembers(dao::CSqlSession& session, u32 resTypeId, u32 role, const WithoutMembers& withoutMembers,
                  std::list<StructResTypeMember>& members) {
    constexpr int FIRST_WITH_MEMBERS = 4, LAST_WITH_MEMBERS = 7;
    EnPerfResStyle style{};
    if (const u32 code = getTemplateResStylefromDB(session, static_cast<int>(resTypeId), style))
        return code == rc::NoResourceStyle ? rc::Ok : rc::StatementFailed;
    const int number = static_cast<int>(style);
    if (number < FIRST_WITH_MEMBERS || number > LAST_WITH_MEMBERS) return rc::Ok;
    if (const u32 code = getResourceTypeMember(session, resTypeId, members, role)) {
        LogProcess::Info("Failed to get parent_id from Res_member table from DB");
        return code;
    }
    for (StructResTypeMember& member : members) {
        if (number == LAST_WITH_MEMBERS && withoutMembers.contains(member.ulMemberAttr)) continue;
        if (getResourceTypeMember(session, member.ulResTypeID, member.lstSubMember, 0) != rc::Ok)
            LogProcess::Info("No sub resource types for the parent Id " + std::to_string(member.ulResTypeID));
    }
    return rc::Ok;
}

u32 memberIds(std::string_view statement, const refl::CGnlClass& params, std::list<int>& ids,
              const Answers& answers = {.failed = {rc::StatementFailed}, .empty = {rc::NoRows}}) {
    return query(
        statement, params, [&](int id) { ids.push_back(id); }, answers);
}

} // namespace

u32 getResTypeNameByResType(const std::list<int>& resTypeIds, std::map<int, std::string>& names) {
    static auto& m_mapResTypeName = *new Loaded<std::map<int, std::string>>;
    if (resTypeIds.empty()) {
        LogProcess::Debug("Input ResType List is Empty !!!!");
        return rc::Ok;
    }
    const auto& known =
        m_mapResTypeName.get("CDBStaticInfoInterfaceMgrDAO::loadResTyp2NameMapping__WrapSql",
                             [](auto& all, const Row& row) { all[row[0].as<int>()] = row[1].AsString(); });
    for (const int id : resTypeIds)
        if (const std::string* name = entryOf(known, id)) names[id] = *name;
    return names.empty() ? rc::NoRows : rc::Ok;
}

u32 getDestActivInfobyResTypeID(u32 resTypeId, int& value) {
    static auto& m_mapDestActivInfo = *new Loaded<std::map<u32, int>>;
    const auto& known =
        m_mapDestActivInfo.get("CDBStaticInfoInterfaceMgrDAO::loadDestActivInfobyResTypeID__WrapSql",
                               [](auto& all, const Row& row) { all[row[0].as<u32>()] = row[1].as<int>(); });
    const int* found = entryOf(known, resTypeId);
    if (!found) return rc::NoRows;
    value = *found;
    return rc::Ok;
}

u32 getResourceTypeInfoByResTypeID(u32 resTypeId, StructResourceType& type, u32 role) {
    dao::CSqlSession session;
    if (const u32 code = fillRoleInfoByResTypeID(session, type.lstRole))
        return failure(code, "CDBStaticInfoInterfaceMgr::fillRoleInfoByResTypeID failed!");
    if (const u32 code = expandMembers(session, resTypeId, role, {1}, type.lstMember)) return code;
    const u32 code = query(session, "CDBStaticInfoInterfaceMgrDAO::getResourceTypeInfoByResTypeID_2__WrapSql",
                           {{"ulResTypeID", resTypeId}},
                           [&](StructResourceType row) {
                               row.lstRole = std::move(type.lstRole);
                               row.lstMember = std::move(type.lstMember);
                               row.lstTDTName = std::move(type.lstTDTName);
                               type = std::move(row);
                           },
                           {.failed = {rc::StatementFailed, Error}, .empty = {rc::NoRows, Warn, "No rows read."}});
    return code != rc::Ok ? code : getTDTNameListByResTypeID(resTypeId, type.lstTDTName);
}

u32 getResourceTypeInfoByResTypeID(u32 resTypeId, std::list<StructResourceType>& types, bool applyMemberFilter) {
    dao::CSqlSession session;
    std::list<StructResTypeMember> members;
    const WithoutMembers withoutMembers = applyMemberFilter ? WithoutMembers{1, 5} : WithoutMembers{};
    if (const u32 code = expandMembers(session, resTypeId, 0, withoutMembers, members)) return code;
    return query(session, "CDBStaticInfoInterfaceMgrDAO::getResourceTypeInfoByResTypeID__WrapSql",
                 {{"ulResTypeID", resTypeId}},
                 [&](StructResourceType type) {
                     type.lstMember = members;
                     types.push_back(std::move(type));
                 },
                 {.failed = {rc::StatementFailed, Error}, .empty = {rc::NoRows, Info, "No rows read"}});
}

u32 getMemberResourceID(unsigned long resTypeId, std::list<int>& ids) {
    return memberIds("CDBStaticInfoInterfaceMgrDAO::getMemberResourceID__WrapSql", {{"ulResTypeID", resTypeId}}, ids);
}

u32 getMemberResourceIDForNETmpl(unsigned long resTypeId, std::list<int>& ids) {
    return memberIds("CDBStaticInfoInterfaceMgrDAO::getMemberResourceIDForNETmpl__WrapSql",
                     {{"ulResTypeID", resTypeId}}, ids);
}

u32 GetMemberTypeIDByResTypeLst(std::list<int>& resTypeIds, std::list<int>& ids) {
    return memberIds("CDBStaticInfoInterfaceMgrDAO::GetMemberTypeIDByResTypeLst__WrapSql", {{"resTypeLst", resTypeIds}},
                     ids,
                     {.failed = {rc::StatementFailed, Error,
                                 "CDBStaticInfoInterfaceMgrDAO::GetMemberTypeIDByResTypeLst__WrapSql failed."},
                      .empty = {rc::NoRows, Error, "There was no data read."}});
}

} // namespace CDBStaticInfoInterfaceMgr
