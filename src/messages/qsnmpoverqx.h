#pragma once

#include "snmp_qx_transport/qsnmpoverqx.h"
