/*
 * Declares a task that receives command messages and has one private handler for each kind of
 * change. Because the handlers are private, the table that commands() returns has to be built by a
 * member of the class. The task declares no data of its own and inherits its constructors.
 */
#pragma once

#include "pm_common/command_handlers.h"
#include "zarvo_taskmgr/task.h"

// Handles notifications from inventory and topology about changed devices: parameters, type, version, attributes,
// gateways.
class CSnmpDeviceInfoTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;
    // The span does not own its entries, so the table behind it has to outlive whoever uses it.
    static std::span<const CommandHandler<CSnmpDeviceInfoTask>> commands();

private:
    void handleTopCmdDeviceSNMPChange(const ZarvoCmdMSG&);
    void handleTopCmdUpdateDeviceVerTypeID(const ZarvoCmdMSG&);
    void handleresCmdNotifyModAttribute(const ZarvoCmdMSG&);
    void handleTopoCmdUpdateAttrRes(const ZarvoCmdMSG&);
    void handleResourceRequest(const ZarvoCmdMSG&);
    void handleGatewayUpdateNotification(const ZarvoCmdMSG&);
    void handleDeviceTypeUpdateNotification(const ZarvoCmdMSG&);
};
