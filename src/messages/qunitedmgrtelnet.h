#pragma once

// Queries for the login parameters of devices, which the device manager answers.
#include "asnkit/asnkit.h"
#include "messages/qcommon.h"

namespace qunitedmgrtelnet {

struct QAsnGetNETelnetParaReq : AsnSequence {
    qcommon::QAsnNEIDList neIDList;
};

struct QAsnResult : AsnSequence {
    AsnInt iCode;
    AsnOcts strComment;
};

struct QAsnResTelnetPara : AsnSequence {
    Opt<AsnInt, 0> iDevID;
    AsnInt iProctocolType;
    AsnSecret strUsePrivateKey;
    AsnSecret strUsePrivateKeyPwd;
    AsnInt iAuthMode;
    AsnOcts strLoginUser;
    AsnSecret strLoginPwd;
    AsnInt iProtocolVersion;
    AsnInt iIsEnable;
    AsnInt iPrivilegeLevel;
    AsnSecret strPrivilegePwd;
    AsnInt iLoginTimeout;
    AsnInt iResponseTimeout;
    AsnInt iPort;
};

struct QAsnDevTelnetPara : AsnSequence {
    AsnInt neID;
    QAsnResTelnetPara oResTelnetPara;
};
struct QAsnDevTelnetParaLst : AsnSeqOf<QAsnDevTelnetPara> {};

struct QAsnGetNETelnetParaRsp : AsnSequence {
    QAsnResult oResult;
    QAsnDevTelnetParaLst oTelnetParaLst;
};

} // namespace qunitedmgrtelnet
