#pragma once

// Files that are ready for the northbound text interface.
#include "asnkit/asnkit.h"
#include "messages/qcommon.h"

namespace qPMSNBIPQM {

struct QAsnPMTxtNBIFileList : AsnSeqOf<AsnOcts> {};

struct QAsnNBIFileRpt : AsnSequence {
    qcommon::QAsnDateTimeType dateTime;
    QAsnPMTxtNBIFileList pmDataFileList;
};

} // namespace qPMSNBIPQM
