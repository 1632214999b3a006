#pragma once

#include "adapter_registry/row_users.h"

#include <list>

// The adapter's tables in the database.
namespace pw {

struct StResource {
    std::string resID, resName;
};

// A device has a task for normal resources and a task for EVPN resources.
struct stPWTaskNameKey {
    u32 ulDevID = 0;
    bool bIsEVPN = false;
    auto operator<=>(const stPWTaskNameKey&) const = default;
};
struct stPWDevCollectKey { // a task on a device, and the collections for which it was created
    u32 ulDevID = 0, ulPeriod = 0, ulIndiGrpID = 0;
    std::string strTaskIndex; // its name
};
struct PwResKey { // a resource that a task measures
    u32 ulMainType = 0;
    std::string strFdn;
    auto operator<=>(const PwResKey&) const = default;
};
using ResourceUsers = RowUsers<PwResKey>;

struct StHostName { // the device's name for a resource
    std::string resId;
    u32 devId = 0;
    int mainType = 0, subType = 0;
    std::string hostName;
};

class CPWDBInterface {
public:
    // Tasks on devices
    static u32 getAllTaskInfo(std::map<stPWTaskNameKey, std::string>& names,
                              std::map<u32, std::string>& uploadServers); // the addresses that were set on the devices
    static u32 getAllTaskToResourceInfo(ResourceUsers&);
    static Result insertTaskInfo(const stPWDevCollectKey&);
    static Result setUploadServer(u32 devId, const std::string& address);
    static Result deleteTaskInfo(u32 devId, const std::string& task); // including its resources
    static Result insertTaskResourceInfoToDB(u32 devId, const std::string& task, const std::vector<PwResKey>&,
                                             EnCollectionType);
    static void deleteTaskResourceInfoFrmDB(u32 devId, const std::string& task, const std::vector<PwResKey>&);
    static u32 GetTestPathTypeByIndiGrpID(u32 indiGrpId, bool& isEVPN);
    static bool isMeasuredRemotely(u32 devId, const std::string& resId); // true also if the database is unavailable

    // Resources found on devices
    struct StDevResource {
        u32 devId = 0, resTypeId = 0;
        StResource resource;
    };
    static u32 loadResourceInfo(std::vector<StDevResource>&);
    static Result updatePMSDBTbl(u32 devId, u32 resTypeId, int mainType, int subType, const std::string& description,
                                 const StResource&);
    static Result deleteOneResource(const StDevResource&);
    static Result insertHostNameInfo(const std::vector<StHostName>&);

    // The resource type and indicator group for lines of a history file, by their TYPE and PRI. They are only read
    // once.
    static CPWDBInterface& getInstance();
    CPWDBInterface();
    // Adds them to the list. rc::Failed: there are none.
    u32 getResTypeToIndicatorMapping(const std::string& type, const std::string& priority,
                                     std::vector<std::pair<u32, u32>>&) const;
    void getResourceDescription(u32 indiGrpId, std::string& priority) const; // the first one with this group

private:
    u32 loadResourceDescriptionMapping();

    std::map<std::pair<std::string, std::string>, std::vector<std::pair<u32, u32>>> m_types;
    std::map<u32, std::string> m_descriptions;
};

} // namespace pw
