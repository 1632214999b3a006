/*
 * Takes a forwarded trap out of a command, parses it as an SNMP message and logs a warning if it
 * is malformed or has an unexpected number of bindings. The contents of the bindings are not
 * evaluated.
 */
#include "snmp_collector/devices/CHandleTrapNotificationTask.h"

#include "loggers/cmd_info_logger.h"
#include "messages/commands.h"
#include "messages/topology.h"
#include "pm_common/messages.h"
#include "snmp/message.h"

void CHandleTrapNotificationTask::ZarvoTaskCmdRecv(ZarvoCmdMSG* message) {
    if (CPMSCommonFunctions::checkUserRightAndTrustDomain(message)) {
        const CCmdInfoLogger scope(message);
        AsnSendTrapStrc trap;
        if (message->header.cmdCode != cmd::TrapReceived)
            LogProcess::Info("CHandleTrapNotificationTask::ZarvoTaskCmdRecv,Invalid Command Code");
        else if (!AsnDecode(trap, message->body))
            LogProcess::Info("Decode Failed, Task Manager: CHandleTrapNotificationTask, Function: "
                             "ZarvoTaskCmdRecv(), ASN Define: AsnSendTrapStrc");
        else
            handleTrapNotification(trap.strTrapPdu);
    }
    // Also reached if the user has no right to the command or its body can't be decoded.
    ZarvoSetTaskState(3);
}

void CHandleTrapNotificationTask::handleTrapNotification(const std::string& trapPdu) {
    constexpr int bindingsOfTransfer = 10;
    SnmpMessage message;
    Pdu pdu;
    OctetStr sender, user;
    snmp_version version = version1;
    // The message must be loaded before its version can be asked. SNMPv3 needs its own unpacking,
    // which also yields the security fields. The bindings are counted only if all of this
    // succeeded.
    const bool isValid =
        message.load(trapPdu) == 0 &&
        (message.is_v3_msg() ? message.unloadv3(pdu, sender, user) : message.unload(pdu, sender, version)) == 0;
    if (!isValid)
        LogProcess::Warn("Invalid PDU for Bulk File Trap message from fault failed");
    else if (pdu.get_vb_count() != bindingsOfTransfer)
        LogProcess::Warn("Invalid VB count for Trap message from fault failed");
    LogProcess::Info("Leaving CHandleTrapNotificationTask::handleTrapNotification");
}
