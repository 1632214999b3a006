#pragma once

#include "common/collection_records.h"
#include "common/result_codes.h"

#include <list>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <string>

struct StSlaAttrKey {                            // a test on a device; its MIB index alone tells it from the others
    std::string strAttrIdList, strAttrValueList; // "3-12-"
    std::string strMibIndex;
    u32 uPeriod = 0; // minutes
    friend bool operator<(const StSlaAttrKey& a, const StSlaAttrKey& b) { return a.strMibIndex < b.strMibIndex; }
};

struct StSlaResInfo { // a collection that uses it
    std::string strResID;
    EnCollectionType enColType = EnCollectionType::Data;
    EnCollectionStatus enStatus = EnCollectionStatus::Monitoring;
};

struct StSlaAttrInfo {
    u32 uActiveCount = 0; // of its collections
    std::list<StSlaResInfo> lstResInfo;
};

// Which collections share which SLA test on which device: does it have to be set up, started, stopped or taken down, or
// does a collection only join or leave it?
class CSnmpSlaAttributeData {
public:
    static CSnmpSlaAttributeData& getInstance();

    Result updateAttrInfoByDB(); // at start

    // True: it joined a test that runs, and takes its MIB index. False: the device has to be told.
    bool insertAttrInfo(CollectionPtr&);
    // True: the test has to be started or stopped on the device.
    bool modifyAttrInfo(EnCollectionStatus, EnCollectionType, const _stPMCollectionInfo&);

    enum class Removal { Ask, Done }; // Ask: the last one stays until the device has taken the test down
    // True: nobody else uses the test.
    bool deleteAttrInfo(const _stPMCollectionInfo&, Removal);
    void forgetNE(u32 neId); // it is gone, or another collector has it

private:
    struct Tests { // of an NE
        std::map<StSlaAttrKey, StSlaAttrInfo> all;
        std::set<std::pair<std::string, std::string>> byResource; // and MIB index of a test that its collections use
        void enter(const StSlaAttrKey&, StSlaResInfo);
    };
    struct Place { // of a collection
        std::map<u32, Tests>::iterator tests;
        std::map<StSlaAttrKey, StSlaAttrInfo>::iterator test;
        std::list<StSlaResInfo>::iterator user;
    };
    std::optional<Place> find(const _stPMCollectionInfo&, EnCollectionType);

    std::mutex m_lock;
    std::map<u32, Tests> m_tests; // by NE
};
