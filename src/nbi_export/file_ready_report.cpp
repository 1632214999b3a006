#include "common/result_codes.h"
#include "files/vyk.h"
#include "messages/commands.h"
#include "messages/qpmstl1nbi.h"
#include "nbi_export/common_writer.h"
#include "pm_common/failure.h"
#include "pm_common/messages.h"

#include <cstring>
#include <fstream>

namespace nbi_export {

void sendReptTrfStatNotification(const std::string& folder) {
    qpmsTL1NBI::QAsnTL1FileReadyRtp report;
    const std::string path = VYK::getAbsolutePath(folder + "/FileList.txt");
    if (std::ifstream list(path); list) {
        for (std::string name; std::getline(list, name);) report.fileList.push_back(folder + "/" + name);
    } else {
        failure(u32(errno), std::string("Open FileList.txt failed :") + std::strerror(errno));
        LogProcess::Warn("Failed path - " + path);
        report.oResult.result = u32(rc::FileNotWritten);
        auto& error = report.oResult.errList.getOrCreate().Append();
        error.errCode = u32(rc::FileNotWritten);
        error.strOperDesc = "Open FileList.txt failed.";
    }

    const StReceiverIdentity tl1Agent{.cmdCode = cmd::TL1FileReady, .procId = 47, .taskMgrId = 0xFF};
    const StSenderIdentity self{
        .procId = ZarvoGetProcId(), .procHandle = ZarvoGetProcHandle(), .deskId = ZarvoGetDeskId(), .taskMgrId = 1};
    if (CPMSCommonFunctions::sendExternalReqMsg(report, tl1Agent, self) != rc::Ok)
        LogProcess::Warn("Failed to send REPT TRF STAT notification to TL1 Agent");
    else if (LogProcess::isDebugEnabled())
        LogProcess::Debug("send REPT TRF STAT notification to TL1 Agent FILE LIST " + toString(report.fileList));
}

} // namespace nbi_export
