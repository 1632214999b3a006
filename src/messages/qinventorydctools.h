#pragma once

// How a device is reached: protocol, gateway and login.
#include "asnkit/asnkit.h"

namespace qinventorydctools {

struct QAsnDeviceProperties : AsnSequence {
    AsnInt iDevID;
    AsnInt iNeID;
    AsnOcts strNeName;
    AsnInt iDevProtocol;
    AsnBool bIsGateway;
    AsnInt oGatewayType;
    AsnOcts strGatewayIP;
    AsnInt iGatewayDevID;
    AsnInt iIPPort;
    AsnOcts strTP4Address;
    AsnOcts strTP4Port;
    AsnOcts strUserName;
    AsnSecret strPassword;
    AsnBool bUseSSH;
    AsnInt iSSHLoginMode;
    AsnSecret strSSHLoginKey;
    AsnBool bUsePassPhrase;
    AsnSecret strPassPhrasePassWord;
    Opt<AsnOcts, 0> strSSLPath;
    Opt<AsnInt, 1> iGNEPhyID;
    Opt<AsnInt, 2> iCharSet;
};
struct QAsnDevicePropertiesLst : AsnSeqOf<QAsnDeviceProperties> {};

} // namespace qinventorydctools
