#include "pm_common/confidential.h"

#include "messages/qpmsreschange.h"
#include "tracelog/log_capture.h"

#include <gtest/gtest.h>

TEST(Confidential, SecretsAreNotLogged) {
    LogCapture log;
    CPMSCommonFunctions::logConfidentialInfo("pa55word", 5, 7);
    std::string masked = "pa55word";
    CPMSCommonFunctions::hideCharacters(masked);
    EXPECT_EQ(masked, "********");
    ASSERT_EQ(log.lines().size(), 1u);
    EXPECT_EQ(log.lines()[0].code, 7u);

    qPMSResChange::QAsnGetCommunicationsParaRsp response;
    auto& device = response.devCommList.Append();
    device.strUserName = "operator";
    device.strPassword = device.strSSHLoginKey = device.strPassPhrasePassWord = "pa55word";
    CPrintLog::printQAsnGetCommunicationsParaRsp(response);
    EXPECT_TRUE(log.has("operator"));
    EXPECT_FALSE(log.has("pa55word"));
}
