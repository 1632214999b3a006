#pragma once

#include "common/collection_records.h"
#include "common/result_codes.h"

#include <list>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <string>

struct StSlaAttrKey {                            // a test on a device; tests differ only by their MIB index
    std::string strAttrIdList, strAttrValueList; // "3-12-"
    std::string strMibIndex;
    u32 uPeriod = 0; // minutes
    friend bool operator<(const StSlaAttrKey& a, const StSlaAttrKey& b) { return a.strMibIndex < b.strMibIndex; }
};

struct StSlaResInfo { // a collection that uses the test
    std::string strResID;
    EnCollectionType enColType = EnCollectionType::Data;
    EnCollectionStatus enStatus = EnCollectionStatus::Monitoring;
};

struct StSlaAttrInfo {
    u32 uActiveCount = 0; // number of its active collections
    std::list<StSlaResInfo> lstResInfo;
};

// Tracks which collections share an SLA test on a device. This shows whether the test must be created, started, stopped
// or deleted, or whether a collection only joins or leaves it.
class CSnmpSlaAttributeData {
public:
    static CSnmpSlaAttributeData& getInstance();

    Result updateAttrInfoByDB(); // at start

    // True: it joined a running test, and gets its MIB index. False: the test must be created or started.
    bool insertAttrInfo(CollectionPtr&);
    // True: the test must be started or stopped on the device.
    bool modifyAttrInfo(EnCollectionStatus, EnCollectionType, const _stPMCollectionInfo&);

    enum class Removal { Ask, Done }; // Ask: the last collection is kept until the device has deleted the test
    // True: no other collection uses the test.
    bool deleteAttrInfo(const _stPMCollectionInfo&, Removal);
    void updateResMibIndex(const std::list<StResMibIndex>&); // devices have renumbered their tests
    void forgetNE(u32 neId);                                 // it was deleted, or belongs to another collector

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
