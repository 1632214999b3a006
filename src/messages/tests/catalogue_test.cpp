/*
 * Puts the message types of one list through the encoder, the decoder and the printer. The list is
 * expanded at compile time, so three of the tests are a single generic lambda that is called with
 * a default-constructed message of each type. A recursive filler walks the fields by reflection
 * and derives their values from their names, which lets a test search printed text for the value
 * of a certain field. Since a round trip can't show that the format itself is right, the last test
 * compares a few encodings with fixed bytes and with what the openssl program reads.
 */
#include "messages/asncommon.h"
#include "messages/asnrcgetsyncdata.h"
#include "messages/ipqm_pms_asn.h"
#include "messages/pms_server_collector.h"
#include "messages/pmsproxyasn.h"
#include "messages/q_nedeployment.h"
#include "messages/q_pms_collector_server.h"
#include "messages/qaccessgdm.h"
#include "messages/qdevcharacterop.h"
#include "messages/qinterfaceop.h"
#include "messages/qinventoryne.h"
#include "messages/qinvpmsoam.h"
#include "messages/qinvpmsreschange.h"
#include "messages/qip8021agop.h"
#include "messages/qpfmpms.h"
#include "messages/qpmsaccess.h"
#include "messages/qpmsnbipqm.h"
#include "messages/qpmsoam.h"
#include "messages/qpmsreschange.h"
#include "messages/qpmsrtp.h"
#include "messages/qpmsservercollector.h"
#include "messages/qpmstl1nbi.h"
#include "messages/qsnmpoverqx.h"
#include "messages/qtransinventoryne.h"
#include "messages/qunitedmgrtelnet.h"
#include "messages/qvivarevevaduload.h"
#include "messages/realtimeperformance.h"
#include "messages/topology.h"
#include "messages/trendstatus.h"

#include <cstdio>
#include <cstring>
#include <gmock/gmock.h>

namespace {

// All messages that processes exchange. They include the records that are part of them.
template <class... Message> struct Messages {
    // Calls check with a default message of each type, in the order of the list. A message type
    // gets its round trip, damage and secrecy checks by being added to Catalogue below; it has to
    // be default-constructible and comparable with ==.
    static void forEach(auto&& check) { (check(Message{}), ...); }
};
using Catalogue = Messages<
    AsnEmsIfDelDevReq, AsnResHandsyncReq, AsnResHandsyncRsp, AsnEmsIfResetSnmpEngineIDReq, AsnSendTrapStrc,
    AsnResIfModifyResAttrReqSeqOf, AsnResourceNotifyList, AsnMapIfUpdateNodeReq, ASNCommon::AsnHAAPTemplateModifyList,
    ASNCommon::AsnGetScenarioInfoResp, ASNCommon::AsnResourceIdIndicatorId, ASNRCGetSyncData::AsnScheduleInfo,
    ASNRCGetSyncData::AsnPMDataTransferInfo, ipqm_pms_asn::AsnStopRTPRpt, ipqm_pms_asn::AsnStopBatchRtpRpt,
    Pms_Server_Collector::AsnNESnmpParamUpdateRpt, Pms_Server_Collector::AsnDevAttrUpdateRpt,
    Pms_Server_Collector::AsnRollbackCollectorReq, Pms_Server_Collector::AsnRollbackCollectorRsp,
    Pms_Server_Collector::AsnTestMonitorCollectionRsp, Pms_Server_Collector::AsnSetPmsCustPeriodInfo,
    PMSProxyAsn::AsnDevDisconnectReq, PMSProxyAsn::AsnDevDisconnectRsp, PMSProxyAsn::AsnFileTransferReq,
    PMSProxyAsn::AsnFileTransferRsp, q_nedeployment::QAsnMoveNEReq, q_nedeployment::QAsnMoveNERsp,
    q_PMS_Collector_Server::AsnlstRemoteDevAllInfo, qaccessgdm::QAsnUncouplingDevInfoRsp,
    qdevcharacterop::QAsnVCManageCapabilityReq, qdevcharacterop::QAsnVCManageCapabilityRsp,
    qinterfaceop::QAsnGetIfIndexByFDNReq, qinterfaceop::QAsnGetIfIndexByFDNRsp,
    qinventoryne::QAsnNotefyUpdateDevTypeReq, qinventoryne::QAsnNotefyUpdateDevTypeRsp, qinventoryne::QAsnGetNEInfoReq,
    qinventoryne::QAsnGetNEInfoRsp, qinvPMSOAM::QAsnGetOAMResourceLstReq, qinvPMSOAM::QAsnGetOAMResourceLstRsp,
    qinvPMSResChange::QAsnPMSGetResUsableRateReq, qinvPMSResChange::QAsnPMSGetResUsableRateRsp,
    qip8021agop::QAsnQueryEthOamGlobalInfoReq, qip8021agop::QAsnQueryEthOamGlobalInfoRsp,
    qip8021agop::QAsnModifyEthOamGlobalInfoReq, qip8021agop::QAsnModifyEthOamGlobalInfoRsp, qpfmpms::QAsnPMStaticData,
    qpfmpms::QAsnPMFilterList, qpfmpms::QAsnPMRecordList, qPMSACCESS::QAsnStartDLMMeasureReq,
    qPMSACCESS::QAsnDeleteDLMMeasureReq, qPMSACCESS::QAsnStartDLMMeasureRsp, qPMSACCESS::QAsnDeleteDLMMeasureRsp,
    qPMSNBIPQM::QAsnNBIFileRpt, qPMSOAM::QAsnConfigIPFPMReq, qPMSOAM::QAsnConfigIPFPMRsp, qPMSOAM::QAsnIPFPMEnablePMReq,
    qPMSOAM::QAsnIPFPMEnablePMRsp, qPMSOAM::QAsnSetIPFPMColorConfigReq, qPMSOAM::QAsnSetIPFPMColorConfigRsp,
    qPMSOAM::QAsnIPFPMGetLoadReq, qPMSOAM::QAsnIPFPMGetLoadRsp, qPMSOAM::QAsnIPFPMGetTlpInfoReq,
    qPMSOAM::QAsnIPFPMGetTlpInfoRsp, qPMSOAM::QAsnIPFPMCheckTlpIdUsedReq, qPMSOAM::QAsnIPFPMCheckTlpIdUsedRsp,
    qPMSOAM::QAsnDetectFlowInfobyIFReq, qPMSOAM::QAsnDetectFlowInfobyIFRsp, qPMSOAM::QAsnGetQuibMeterInfobyIFReq,
    qPMSOAM::QAsnGetQuibMeterInfobyIFRsp, qPMSOAM::QAsnGetOAMResDetailReq, qPMSOAM::QAsnGetOAMResDetailRsp,
    qPMSOAM::QAsnGetOAMCollectSideNELstReq, qPMSOAM::QAsnGetOAMCollectSideNELstRsp, qPMSOAM::QAsnOAMInfoReq,
    qPMSOAM::QAsnOAMInfoRsp, qPMSResChange::QAsnMibIndexChangedRpt, qPMSResChange::QAsnResDeleteRpt,
    qPMSResChange::QAsnResAttrChangeRpt, qPMSResChange::QAsnGetCommunicationsParaReq,
    qPMSResChange::QAsnGetCommunicationsParaRsp, qPMSResChange::QAsnPMSDevInfoRpt, qPMSRTP::QAsnStartRTPReq,
    qPMSRTP::QAsnStartRTPRsp, qPMSRTP::QAsnUpdateRTPReq, qPMSRTP::QAsnUpdateRTPRsp, qPMSRTP::QAsnUpdateRTPStatusReq,
    qPMSRTP::QAsnUpdateRTPStatusRsp, qPMSRTP::QAsnStopRTPRpt, qPMSRTP::QAsnStopAllRTPRpt, qPMSRTP::QAsnHandShakeReq,
    qPMSRTP::QAsnHandShakeRsp, qPMSRTP::QAsnPMSRtpSessionHandShake, qPMSRTP::QAsnPMSRtpSessionHandShakeRsp,
    qPMSRTP::QAsnRTPDataRpt, qPMSRTP::QAsnRTPResDelRpt, qPMSServerCollector::QAsnCreateCollectionReq,
    qPMSServerCollector::QAsnCreateCollectionExRsp, qPMSServerCollector::QAsnModifyCollectionReq,
    qPMSServerCollector::QAsnModifyCollectionRsp, qPMSServerCollector::QAsnDeleteCollectionReq,
    qPMSServerCollector::QAsnDeleteCollectionRsp, qPMSServerCollector::QAsnUpdateCollectionStateReq,
    qPMSServerCollector::QAsnUpdateCollectionStateRsp, qPMSServerCollector::QAsnDelTmplScheduleNotfy,
    qPMSServerCollector::QAsnPMSSetPeriodReq, qPMSServerCollector::QAsnPMSSetPeriodRsp,
    qPMSServerCollector::QAsnGetBulkFileReq, qPMSServerCollector::QAsnGetBulkFileRsp, qpmsTL1NBI::QAsnTL1FileReadyRtp,
    qsnmpoverqx::QAsnSnmpReq, qsnmpoverqx::QAsnSnmpRsp, qtransinventoryne::QAsnGetPTNTransNEInfoReq,
    qtransinventoryne::QAsnGetPTNTranNEInfoRsp, qunitedmgrtelnet::QAsnGetNETelnetParaReq,
    qunitedmgrtelnet::QAsnGetNETelnetParaRsp, qVIVArevevaduLoad::QAsnCollectionInfoRsp,
    RealTimePerformance::AsnUpdateRTPStatusReqLst, RealTimePerformance::AsnUpdateRTPStatusResponse,
    TrendStatus::AsnUpdateTrendStatusStateReq, TrendStatus::AsnUpdateTrendStatusStateRsp>;

// Sets every field to a value that contains its name. `depth` limits records that contain records of the same type.
template <class T, int Tag> void fill(Opt<T, Tag>& field, std::string_view name, int depth);
// Chooses by type: a record passes on the name of each field, a list gets two elements, and a
// simple value is made from the name. For a field called sessionID, text becomes "value of
// sessionID" and a number becomes -9000, because the name has nine letters. Such numbers are
// negative and take at least two bytes, so sign and length are both exercised. Types derived from
// AsnOcts count as text.
template <class T> void fill(T& value, std::string_view name, int depth = 6) {
    if constexpr (AsnSequenceType<T>)
        refl::forEachField(value, [&](std::string_view field, auto& member) { fill(member, field, depth - 1); });
    else if constexpr (AsnListType<T>) {
        // The depth stays the same here, as it goes down where a record is entered. Elements that
        // are records use their own field names, while simple elements take over the name of the
        // list.
        fill(value.Append(), name, depth);
        // With a second, equal element, a decoder that stops after the first one fails the
        // comparison.
        value.push_back(value.front());
    } else if constexpr (std::derived_from<T, AsnOcts>)
        value = T(std::string("value of ").append(name));
    else if constexpr (std::same_as<T, AsnBool>)
        value = true;
    else
        value = T(-static_cast<int>(name.size()) * 1000);
}
// Optional fields are the place where the recursion ends. A message starts with depth 6, its
// fields get 5, the fields of a record inside it 4, and at 0 an optional field stays absent. A
// type that contains itself must therefore do so through an optional field. The declaration stands
// ahead of the general fill so that the call for the fields of a record finds this overload.
template <class T, int Tag> void fill(Opt<T, Tag>& field, std::string_view name, int depth) {
    if (depth > 0) fill(field.getOrCreate(), name, depth);
}

template <class T> T filled() {
    T message;
    // The name given here matters for messages that are lists of simple values: an integer element
    // becomes -7000. Records replace it with the names of their fields.
    fill(message, "element");
    return message;
}

TEST(Catalogue, EveryMessageCanBeEncodedAndDecoded) {
    Catalogue::forEach([]<class T>(const T& empty) {
        SCOPED_TRACE(refl::typeName<T>());
        // The default message has its optional fields absent, the filled one has them present down
        // to the depth limit.
        for (const T& message : {empty, filled<T>()}) {
            std::string body, again;
            // A failed ASSERT leaves the lambda but not the test, so the types after this one are
            // still checked. SCOPED_TRACE adds the name of the type to the report.
            ASSERT_TRUE(AsnEncode(message, body));
            T received;
            ASSERT_TRUE(AsnDecode(received, body));
            EXPECT_TRUE(received == message);
            // Encoding the decoded message again must give identical bytes, which also reveals a
            // difference that operator== would not notice.
            ASSERT_TRUE(AsnEncode(received, again));
            EXPECT_EQ(again, body);
        }
    });
}

TEST(Catalogue, DamagedMessagesDoNoHarm) {
    Catalogue::forEach([]<class T>(const T& empty) {
        SCOPED_TRACE(refl::typeName<T>());
        std::string body;
        ASSERT_TRUE(AsnEncode(filled<T>(), body));
        // Tries at most 200 positions, so that long messages don't slow the test down. A body of
        // 150 bytes is tested at every byte, one of 1000 bytes at every sixth, which makes 167
        // positions.
        for (std::size_t i = 0; i < body.size(); i += 1 + body.size() / 200) {
            T received;
            // The outer length announces more bytes than are left, so a shortened message has to
            // be refused, including the empty one at i = 0.
            EXPECT_FALSE(AsnDecode(received, body.substr(0, i))) << "cut at " << i;
            // A failed decode must not leave half a message behind: the target has to equal a
            // default one.
            EXPECT_TRUE(received == empty);
            std::string damaged = body;
            // Flips three bits, the highest among them. A tag 30 becomes B5, and a length 03
            // becomes 86, which announces six further length bytes instead of three bytes of
            // content.
            damaged[i] ^= '\x85';
            // The result of decoding is left open, because a changed byte inside a text still
            // gives a valid message. What is decoded must be printable without a crash.
            if (AsnDecode(received, damaged)) toString(received);
        }
    });
}

TEST(Catalogue, SecretsAreNeverPrinted) {
    Catalogue::forEach([]<class T>(const T&) {
        const std::string text = toString(filled<T>());
        // The filler has put the field name into each text, so a secret that gets printed shows up
        // as, for example, "value of szAuthPwd". Some words lack their first letter in order to
        // match both Community and community. A new secret field whose name has none of these
        // endings needs a word of its own here.
        for (const char* word : {"wd", "assword", "assWord", "ommunity", "PrivateKey", "LoginKey", "TrapPdu"})
            EXPECT_THAT(text, Not(testing::ContainsRegex(std::string("value of [A-Za-z]*") + word)))
                << refl::typeName<T>();
    });
}

// Returns the encoded bytes in hex, followed by the elements that OpenSSL decodes.
std::string readByOpenSsl(const AsnType& message) {
    // The bytes reach openssl through the shell's printf, as octal escapes inside single quotes.
    std::string body, text, command = "printf '";
    EXPECT_TRUE(AsnEncode(message, body));
    for (const unsigned char byte : body) {
        // Room for two hex digits and a space, and for a backslash and three octal digits, each
        // with its terminating zero. Three digits are always written, so that a digit that follows
        // can't be taken as part of the escape.
        char hex[4], octal[5];
        std::snprintf(hex, sizeof hex, "%02X ", byte);
        std::snprintf(octal, sizeof octal, "\\%03o", byte);
        text += hex;
        command += octal;
    }
    // If the pipe can't be opened or openssl is not installed, the text ends after the hex bytes
    // and the comparison in the test fails.
    FILE* pipe = popen((command + "' | openssl asn1parse -inform DER").c_str(), "r");
    char line[512]; // "    2:d=1  hl=2 l=   1 prim: INTEGER           :01"
    while (pipe && std::fgets(line, sizeof line, pipe)) {
        // The first colon followed by a space is the one after "prim" or "cons", since the earlier
        // one in "2:d=1" has no space. Without blanks, the sample line above gives "INTEGER:01".
        std::string element(std::strstr(line, ": ") + 2);
        std::erase_if(element, [](char c) { return c == ' ' || c == '\n'; });
        text += "| " + element + " ";
    }
    if (pipe) pclose(pipe);
    return text;
}

TEST(Catalogue, OtherDecodersReadTheSame) {
    // 30 03 opens a sequence of three bytes, and 02 01 05 is an integer of one byte with the value
    // 5.
    EXPECT_EQ(readByOpenSsl(qPMSRTP::QAsnStopRTPRpt{.sessionID = 5}), "30 03 02 01 05 | SEQUENCE | INTEGER:05 ");
    // A required list is written even if it is empty, as 30 00 inside the outer sequence.
    EXPECT_EQ(readByOpenSsl(ipqm_pms_asn::AsnStopBatchRtpRpt{}), "30 02 30 00 | SEQUENCE | SEQUENCE ");
    EXPECT_EQ(readByOpenSsl(PMSProxyAsn::AsnDevDisconnectReq{.iDeviceIDList = {42}}),
              "30 05 30 03 02 01 2A | SEQUENCE | SEQUENCE | INTEGER:2A ");
    // An absent optional field leaves no trace in the bytes. Once created, the empty list appears
    // as A0 00: its tag 0 takes the place of the usual 30, and the outer length grows from 3 to 5.
    qcommon::QAsnErrInfoReturn reply;
    EXPECT_EQ(readByOpenSsl(reply), "30 03 02 01 00 | SEQUENCE | INTEGER:00 ");
    reply.errList.getOrCreate();
    EXPECT_EQ(readByOpenSsl(reply), "30 05 02 01 00 A0 00 | SEQUENCE | INTEGER:00 | cont[0] ");
}

} // namespace
