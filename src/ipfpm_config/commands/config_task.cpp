/*
 * Routes incoming commands to the handlers of the configurator through one table, and handles the
 * colour setting itself. That handler touches no device: it stores the value as a setting and
 * reports whether this worked.
 */
#include "ipfpm_config/commands/config_task.h"

#include "ipfpm_config/commands/answer.h"
#include "ipfpm_config/settings.h"
#include "messages/commands.h"
#include "messages/qpmsoam.h"
#include "pm_common/failure.h"

std::span<const CommandHandler<CIPFPMConfigTask>> CIPFPMConfigTask::commands() {
    // Static, because the returned span only refers to the table and is used after this function
    // has returned. A new command needs a line here, otherwise it is treated as unknown.
    static constexpr CommandHandler<CIPFPMConfigTask> handlers[] = {
        {cmd::ConfigureIPFPM, &CIPFPMConfigTask::handleIPFPMBaseConfig},
        {cmd::EnableIPFPM, &CIPFPMConfigTask::handleIPFPMPMEnable},
        {cmd::GetIPFPMLoad, &CIPFPMConfigTask::HandleQueryMCPLoad},
        {cmd::GetTlpInfo, &CIPFPMConfigTask::HandleQueryTLPInfo},
        {cmd::CheckTlpIdUsed, &CIPFPMConfigTask::HandleCheckTlpIdUsed},
        {cmd::DetectFlows, &CIPFPMConfigTask::HandleDetectFlowInfo},
        {cmd::SetIPFPMColour, &CIPFPMConfigTask::handleUpdateIPFPMColorConfig},
    };
    return handlers;
}

void CIPFPMConfigTask::ZarvoTaskCmdRecv(ZarvoCmdMSG* message) {
    serveCommand(*this, *message, commands(), "Unknown command code found in CIPFPMConfigTask::ZarvoTaskCmdRecv ");
}

// Base configurations write the new colours to the devices.
void CIPFPMConfigTask::handleUpdateIPFPMColorConfig(const ZarvoCmdMSG& message) {
    qPMSOAM::QAsnSetIPFPMColorConfigReq request;
    qPMSOAM::QAsnSetIPFPMColorConfigRsp response;
    if (!decode(message, request, "ASN Decode Failed, ASN Structure: QAsnSetIPFPMColorConfigReq")) {
        setErrorResponse(response.errMsg, rc::DecodeFailed, "ASN Decode Failed");
    } else {
        // The values are echoed before they are stored, so the client also gets them back if
        // storing fails.
        response.strColorConfig = request.strColorConfig;
        response.colorConfigValue = request.colorConfigValue;
        const std::string value = request.colorConfigValue.text();
        // Any code other than 0 is a failure and is passed on to the client unchanged.
        if (const u32 code =
                CPMSCommonFunctions::SetKwtsConfigValue(kSettingsSection, kColourFlagKey, value, "PUBLIC")) {
            failure(code, "Failed to update IPFPM Color Config value : " + value + " in MCDB ");
            setErrorResponse(response.errMsg, code, "CIPFPMConfigTask::setIPFPMColorConfig() failed");
        } else
            LogProcess::Info("Update IPFPM Color Config value : " + value + " in MCDB successfully");
    }
    CPMSCommonFunctions::sendResponseMsg(this, response, &message);
}
