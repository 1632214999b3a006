#include "snmp_collector/collection_tasks/CSnmpCollectionTaskOperBase.h"

#include "common/result_codes.h"
#include "loggers/cmd_info_logger.h"
#include "loggers/pms_logger.h"
#include "messages/commands.h"
#include "pm_common/settings.h"
#include "pm_common/texts.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"

#include <algorithm>
#include <functional>

namespace {

using Task = CSnmpCollectionTaskOperBase;
using Handler = std::function<void(Task&, const ZarvoCmdMSG&)>;

struct Command {
    u32 code;
    const char* received;
    Handler serve, refuse; // `refuse` is used while the stored collections are being loaded
};

template <class Request> bool decode(const ZarvoCmdMSG& message, Request& request) {
    if (AsnDecode(request, message.body)) return true;
    const std::string name(typeName(request));
    CPMSLogger::writeLog({EnLogLevel::Warn}, "Decode Failed in CSnmpCollectionTaskOperBase:%s", name.c_str());
    return false;
}

enum class Entry { None, One }; // number of entries in the error list of a refusal
template <class Response> Handler refusal(Entry entry) {
    return [=](Task& task, const ZarvoCmdMSG& message) {
        Response response;
        if constexpr (requires { response.response.result; }) {
            response.response.result = u32{rc::NotInitialised};
            if (entry == Entry::One) response.response.errList.getOrCreate().Append().errCode = u32{rc::NotInitialised};
        } else
            response.errorResponse = u32{rc::NotInitialised};
        CPMSCommonFunctions::sendResponseMsg(&task, response, &message);
    };
}

// operation(task, request, response) returns a code.
template <class Request, class Response, class Operation>
Command command(u32 code, const char* received, Operation operation, const char* failure, Entry entry = Entry::One) {
    const Handler serve = [=](Task& task, const ZarvoCmdMSG& message) {
        Request request;
        if (!decode(message, request)) return;
        Response response;
        if (std::invoke(operation, task, request, response) != rc::Ok) LogProcess::Info(failure);
        CPMSCommonFunctions::sendResponseMsg(&task, response, &message);
    };
    return {code, received, serve, refusal<Response>(entry)};
}

// Tests are answered later, with their results.
Command testCommand(u32 code) {
    const Handler serve = [](Task& task, const ZarvoCmdMSG& message) {
        Task::CreateReq request;
        if (decode(message, request))
            task.createSNMPTestCollection(request, replyAddress(message, message.header.cmdCode));
    };
    return {code, "SNMP Collector: Test Collection Request Received", serve, refusal<Task::CreateRsp>(Entry::One)};
}

u32 modifyInTurn(Task& task, const Task::ModifyReq& request, Task::ModifyRsp& response) {
    for (const AsnTinyInt operation : request.operationList)
        if (task.modifySNMPCollection(request, operation, response) != rc::Ok)
            LogProcess::Info("Failed to modify Collection");
    return rc::Ok;
}

template <bool begins> u32 upgrade(Task& task, const Task::UpdateReq& request, Task::UpdateRsp& response) {
    return task.updateSNMPCollectionForDeviceUpgrade(request, response, begins);
}

using T = Task;
const std::vector<Command> kCommands = {
    command<T::CreateReq, T::CreateRsp>(cmd::CreateCollections, "SNMP Collector: Create Collection Request Received",
                                        &T::createSNMPCollection, "Failed to create collections", Entry::None),
    testCommand(cmd::TestWithAttributes),
    testCommand(cmd::TestCollections),
    command<T::ModifyReq, T::ModifyRsp>(cmd::ModifyCollections, "SNMP Collector: Modify Collection Request Received",
                                        modifyInTurn, ""),
    command<T::UpdateReq, T::UpdateRsp>(cmd::UpdateCollectionStatus,
                                        "SNMP Collector: Update Collection Status Request Received",
                                        &T::updateSNMPCollection, "Failed to update Collection status"),
    command<T::DeleteReq, T::DeleteRsp>(cmd::DeleteCollections, "SNMP Collector: Delete Collection Request Received",
                                        &T::deleteSNMPCollection, "Failed to delete Collection"),
    command<T::DeleteReq, T::DeleteRsp>(cmd::DeleteForExport,
                                        "SNMP Collector: Delete Collection for Export Request Received",
                                        &T::deleteSNMPCollectionForExport, "Failed to delete Collection"),
    command<T::UpdateReq, T::UpdateRsp>(cmd::BeginDeviceUpgrade,
                                        "SNMP Collector: Start Upgrade Device Collection Request Received",
                                        upgrade<true>, "Failed to update Collection status", Entry::None),
    command<T::UpdateReq, T::UpdateRsp>(cmd::RollBackDeviceUpgrade,
                                        "SNMP Collector: Rollback Upgrade Device Collection Request Received",
                                        upgrade<false>, "Failed to update Collection status", Entry::None),
    command<T::DeleteReq, T::DeleteRsp>(
        cmd::EndDeviceUpgrade, "SNMP Collector: Finish Upgrade Device Collection Request Received",
        &T::deleteSNMPCollectionForDeviceUpgrade, "Failed to update Collection status", Entry::None),
    command<T::TrendReq, T::TrendRsp>(
        cmd::UpdateTrendStatus, "SNMP Collector: Update Trend Status Set Request Received",
        &T::updateActiveTrendStatusSet, "Failed to update Trend status in ACTIVE_TREND set!"),
};

} // namespace

CSnmpCollectionTaskOperBase::CSnmpCollectionTaskOperBase(ZarvoTaskMgr* manager, const char* name)
    : ZarvoGnlTask(manager, name) {
    std::list<u32> groups;
    CPMSCommonFunctions::convertStringToList(
        CPMSCommonFunctions::getKwtsConfigValue("QORVANE_INDIGROUP_COLLECT_IN_T4100", ""), ',', groups);
    lstHostCollectIndiGroup.insert(groups.begin(), groups.end());
}

void CSnmpCollectionTaskOperBase::ZarvoTaskCmdRecv(ZarvoCmdMSG* message) {
    if (CPMSCommonFunctions::checkUserRightAndTrustDomain(message)) {
        const CCmdInfoLogger scope(message);
        const auto command = std::ranges::find(kCommands, message->header.cmdCode, &Command::code);
        if (command == kCommands.end())
            CPMSLogger::writeLog({EnLogLevel::Warn}, "Unknown Op type:, %u", message->header.cmdCode);
        else if (!CMonitoringCollTaskMgr::getInstance().isInitialized()) {
            LogProcess::Warn("Initialization of SNMP Collector is in progress, please try again");
            command->refuse(*this, *message);
        } else {
            LogProcess::Info(command->received);
            command->serve(*this, *message);
        }
    }
    ZarvoSetTaskState(3);
}

u32 CSnmpCollectionTaskOperBase::refuse() {
    LogProcess::Info("Base collection op task call!");
    return rc::Failed;
}
