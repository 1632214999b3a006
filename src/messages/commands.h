#pragma once

#include "zarvo_sdk/types.h"

// The commands that processes send each other: name, number, and types of the messages, in the form request -> answer.
// If no answer is listed, there is none; "..." is the request's name with Rsp instead of Req. The tables of tasks and
// senders use these numbers, so add new commands here first.
namespace cmd {
enum : u32 {
    // ---- Collections: from the PM server to the collectors. Types of qPMSServerCollector
    CreateCollections = 0xB00B6C,      // QAsnCreateCollectionReq -> QAsnCreateCollectionExRsp
    ModifyCollections = 0xB00B6D,      // QAsnModifyCollectionReq -> ...
    UpdateCollectionStatus = 0xB00B6E, // QAsnUpdateCollectionStateReq -> ...
    DeleteCollections = 0xB00B6F,      // QAsnDeleteCollectionReq -> ...
    DeleteForExport = 0x88F6,          // QAsnDeleteCollectionReq -> ...
    BeginDeviceUpgrade = 0x7F6A,       // QAsnUpdateCollectionStateReq -> ...
    RollBackDeviceUpgrade = 0x7F67,    // QAsnUpdateCollectionStateReq -> ...
    EndDeviceUpgrade = 0x81B3,         // QAsnDeleteCollectionReq -> ...
    // Tests are answered later with requests of the same number. They contain a
    // Pms_Server_Collector::AsnTestMonitorCollectionRsp for each collection.
    TestCollections = 0x7B53,    // QAsnCreateCollectionReq
    TestWithAttributes = 0x7B41, // QAsnCreateCollectionReq, for resources that are not registered yet

    // ---- More from the PM server to the collectors
    GetLoad = 196,                 // nothing -> qVIVArevevaduLoad::QAsnCollectionInfoRsp
    GetLoadPtn = 33205,            // the same
    GetLoadTransmission = 33206,   // the same
    SetCustomPeriod = 32803,       // Pms_Server_Collector::AsnSetPmsCustPeriodInfo, answered later by CustomPeriodSet
    UpdateTrendStatus = 0x169C8,   // TrendStatus::AsnUpdateTrendStatusStateReq -> ...
    DeleteSchedules = 31558,       // qPMSServerCollector::QAsnDelTmplScheduleNotfy
    UpdateSchedule = 31559,        // ASNRCGetSyncData::AsnScheduleInfo
    UpdateTCATemplate = 31560,     // qPMSServerCollectorBase::QAsnPerfTCATemplate
    UpdateDataTemplate = 31568,    // qPMSServerCollectorBase::QAsnPerfDataTemplate
    DeleteTemplates = 31561,       // qPMSServerCollector::QAsnDelTmplScheduleNotfy
    UpdateTrafficLimits = 54105,   // ASNCommon::AsnHAAPTemplateModifyList
    GetTCAProcessorStatus = 54119, // nothing -> ASNCommon::AsnErrorResponse

    // ---- Devices and resources have changed: from inventory, topology and fault service to the collectors
    DeviceDeleted = 13,                // AsnEmsIfDelDevReq
    DeleteDevice = 12345,              // AsnResHandsyncReq -> ...
    SnmpParametersChanged = 93,        // Pms_Server_Collector::AsnNESnmpParamUpdateRpt
    DeviceAttributesChanged = 184,     // AsnResourceNotifyList
    ResourcesDeleted = 186,            // AsnResourceNotifyList
    ResourceUpdated = 1542,            // AsnResourceReq
    DeviceResourceChanged = 1567,      // AsnResIfModifyResAttrReqSeqOf
    TrapReceived = 2256,               // AsnSendTrapStrc
    MibIndexesChanged = 31536,         // qPMSResChange::QAsnMibIndexChangedRpt -> qcommon::QAsnErrInfoReturn
    MibIndexesUpdated = 31537,         // the same
    MonitoredResourcesDeleted = 32346, // qPMSResChange::QAsnResDeleteRpt
    ResourceAttributesChanged = 32515, // qPMSResChange::QAsnResAttrChangeRpt
    DeviceVersionChanged = 32617,      // Pms_Server_Collector::AsnDevAttrUpdateRpt
    GatewayChanged = 54151,            // qinventorydctools::QAsnDevicePropertiesLst
    DeviceTypeChanged = 0xB02C18,      // qinventoryne::QAsnNotefyUpdateDevTypeReq -> ...

    // ---- NEs get another collector
    RollBackRemote = 0xD338, // Pms_Server_Collector::AsnRollbackCollectorReq -> ..., from the remote PM system
    MigrateNEsIn = 0x7F9C,   // qcommon::QAsnNEIDList -> qcommon::QAsnErrInfoReturn
    MigrateNEsOut = 0x7F9D,  // the same
    MoveNEsOut = 31542,      // q_nedeployment::QAsnMoveNEReq -> ...
    MoveNEsIn = 32614,       // q_nedeployment::QAsnMoveNEReq, from the other collector

    // ---- Real time: from clients to the collectors. Types of qPMSRTP
    StartRTP = 0xB00617,           // QAsnStartRTPReq -> ...
    UpdateRTP = 0xB00618,          // QAsnUpdateRTPReq -> ...
    SuspendRTP = 0x1003F,          // QAsnUpdateRTPStatusReq -> ...
    ResumeRTP = 0x10040,           // QAsnUpdateRTPStatusReq -> ...
    StopRTP = 0x1003E,             // QAsnStopRTPRpt
    StopAllRTP = 0x10091,          // QAsnStopAllRTPRpt
    HandShake = 0xB00619,          // QAsnHandShakeReq -> ...
    SessionHandShake = 0xB00AC8,   // QAsnPMSRtpSessionHandShake -> ...
    StartIPCommon = 0x88E7,        // QAsnStartRTPReq -> ..., later one report
    StartIPCommonBatch = 0xB02A14, // QAsnStartRTPReq -> ..., later one report
    StopIPCommon = 0xB02A12,       // ipqm_pms_asn::AsnStopRTPRpt -> QAsnStartRTPRsp
    StopIPCommonBatch = 0xB02A13,  // ipqm_pms_asn::AsnStopBatchRtpRpt
    StartBulkRTP = 0xD345,         // qPMSServerCollector::QAsnCreateCollectionReq -> QAsnCreateCollectionExRsp
    StopBulkRTP = 0xD340,          // RealTimePerformance::AsnUpdateRTPStatusReqLst -> AsnUpdateRTPStatusResponse

    // ---- ... and back to the clients
    RTPData = 0x1003D,          // QAsnRTPDataRpt
    IPCommonData = 0xD33E,      // QAsnRTPDataRpt
    IPCommonBatchData = 0xD368, // QAsnRTPDataRpt
    RTPDeviceDeleted = 122,     // QAsnRTPResDelRpt
    RTPResourceDeleted = 65697, // QAsnRTPResDelRpt

    // ---- IPFPM: from clients to the configurator. Types of qPMSOAM
    ConfigureIPFPM = 0xB00A5C, // QAsnConfigIPFPMReq -> ...
    EnableIPFPM = 0xB00A5D,    // QAsnIPFPMEnablePMReq -> ...
    GetIPFPMLoad = 0xB00A5E,   // QAsnIPFPMGetLoadReq -> ...
    GetTlpInfo = 0xB00AB7,     // QAsnIPFPMGetTlpInfoReq -> ...
    CheckTlpIdUsed = 0xB00AB8, // QAsnIPFPMCheckTlpIdUsedReq -> ...
    DetectFlows = 0xB00DD7,    // QAsnDetectFlowInfobyIFReq -> ...
    SetIPFPMColour = 0xB00FCF, // QAsnSetIPFPMColorConfigReq -> ...

    // ---- To the PM server
    GetRemoteDevices = 0x7E4D, // qcommon::QAsnNEIDList -> q_PMS_Collector_Server::AsnlstRemoteDevAllInfo
    CMD_FWD_DELETE_COLLECTIONS_TO_PMSDM = 0xB0079B, // qPMSServerCollectorBase::QAsnCollectionList
    ReportDevices = 31815,                          // qPMSResChange::QAsnPMSDevInfoRpt
    CustomPeriodSet = 32804,                        // Pms_Server_Collector::AsnSetPmsCustPeriodInfo
    DumpData = 33209,                               // ASNCommon::AsnResourceIdIndicatorId

    // ---- To other services
    DisconnectDevice = 54150,       // PMSProxyAsn::AsnDevDisconnectReq -> ...; proxy collector
    TransferFile = 54149,           // PMSProxyAsn::AsnFileTransferReq -> ...; proxy collector
    AnnounceFiles = 0x7F50,         // ASNRCGetSyncData::AsnPMDataTransferInfo -> anything; data synchronisation
    WriteTextFile = 4001,           // qPMSNBIPQM::QAsnNBIFileRpt; northbound text files
    GetTelnetParameters = 0xB00451, // qunitedmgrtelnet::QAsnGetNETelnetParaReq -> ...; device manager
    GetUsageRates = 0xB00588,       // qinvPMSResChange::QAsnPMSGetResUsableRateReq -> ...; link usage, or NE managers
    GetOAMResources = 0xB00A55,     // qinvPMSOAM::QAsnGetOAMResourceLstReq -> ...; OAM adapter
    GetOAMDetails = 0xB00A56,       // qPMSOAM::QAsnGetOAMResDetailReq -> ...; OAM adapter
    GetOAMNEs = 0xB00AAE,           // qPMSOAM::QAsnGetOAMCollectSideNELstReq -> ...; OAM adapter
    GetProbes = 0xB00C8A,           // qPMSOAM::QAsnGetQuibMeterInfobyIFReq -> ...; probe manager
    TL1FileReady = 0x141AF89,       // qpmsTL1NBI::QAsnTL1FileReadyRtp; TL1 agent

    // ---- To the managers of network elements
    TE_Q_CMD_GET_NE = 0x280012,          // qinventoryne::QAsnGetNEInfoReq -> ...
    QCMD_UNCOUPILING_DEVTYPE = 0xB0098A, // nothing -> qaccessgdm::QAsnUncouplingDevInfoRsp; sent to all managers
    GetCommunicationsPara = 0xB00F9F,    // qPMSResChange::QAsnGetCommunicationsParaReq -> ...
    QueryEthOamInfo = 0xB02E78,          // qip8021agop::QAsnQueryEthOamGlobalInfoReq -> ...
    ModifyEthOamInfo = 0xB02E79,         // qip8021agop::QAsnModifyEthOamGlobalInfoReq -> ...
    GetManageCapability = 0xB00C45,      // qdevcharacterop::QAsnVCManageCapabilityReq -> ...
    SetPeriod = 0xB00C58,                // qPMSServerCollector::QAsnPMSSetPeriodReq -> ...
    ClearPeriod = 0xB00C57,              // qPMSServerCollector::QAsnPMSSetPeriodReq -> ...
    GetBulkFile = 0xB00D52,              // qPMSServerCollector::QAsnGetBulkFileReq -> ...
    GetIfIndexByFDN = 0xB00A65,          // qinterfaceop::QAsnGetIfIndexByFDNReq -> ...
    ExchangeSnmp = 0xB02F01,             // qsnmpoverqx::QAsnSnmpReq -> ...
    GetTransNEInfo = 0xB00B8C,           // qtransinventoryne::QAsnGetPTNTransNEInfoReq -> QAsnGetPTNTranNEInfoRsp
    GetOAMInfo = 0xB02DC1,               // qPMSOAM::QAsnOAMInfoReq -> ...
    StartDLMMeasure = 0xB00DE5,          // qPMSACCESS::QAsnStartDLMMeasureReq -> ...
    DeleteDLMMeasure = 0xB00DE6,         // qPMSACCESS::QAsnDeleteDLMMeasureReq -> ...

    // ---- Inside a process: no message, or an object that is passed on
    LoadCollections = 0x8A00, // the SNMP collector's start
    LoadAlarms = 0x8A04,
    ReadMaxMinInfo = 0x8A06,
    PollDevices = 0x8A07,
    ChangeTasks = 0x8A02,     // CollectTaskList, for the schedule
    RemoveTasks = 0x8A03,     // CollectTaskList
    AskAgain = 31542,         // StCollectRes, for the mending task
    DeleteMendRecord = 31543, // StMendRecord
    NEsMigratedIn = 0x7F9E,   // std::list<u32>, NE ids
    NEsMigratedOut = 0x7F9F,  // the same
    StartFramework = 0x9A00,  // the bulk collector's start
    StartDevicePolls = 0x9A01,
    SEND_PUSH_FILE_INFO = 0x7F61, // std::list<StPushFiles>
    NBIFileFinished = 4000,       // StNBIFileInfo, for static task 3 of manager 1
};
} // namespace cmd
