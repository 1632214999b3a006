/*
 * Prepares an installation with a K8 router and 100 ports, and lets tests compare what the adapter
 * did on both sides: in the tables of the database and in those of the device, which are read by
 * SNMP. A test builds its input with collection() and task(), passes it to the adapter and then
 * looks at measured(), taskNames() and stored(). The adapter keeps its memory between calls until
 * restart() replaces it, so a test decides whether the next step works from memory or from what is
 * stored.
 */
#pragma once

#include "adapters/bulk_file/testing/managed_device.h"
#include "adapters/bulk_statistics/bulk_statistics_mib.h"
#include "adapters/ksl8/adapter_interface.h"
#include "pm_common/texts.h"
#include "snmp/pp_snmp.h"
#include "zarvo_taskmgr/task.h"

#include <gtest/gtest.h>

#include <sstream>

// Device 12 is a K8 router. Its interfaces, "P1" and so on, are objects of type 12 there; groups 7 and 8 measure them
// in the task kTask.
class K8 : public testing::Test {
protected:
    static constexpr const char* kTask = "n123_g15_i100_t0";

    explicit K8(const std::string& settings = "") { // a process only reads them once
        if (!settings.empty()) installation.run(settings);
        // The recursion creates ports 1 to 100, named P1 to P100. Tests that need a port without a
        // name use 101 or 102.
        installation.run(R"(
            INSERT INTO PMS_CONFIG VALUES ('PM', 'HOST_IP', '10.1.2.3');
            INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME) VALUES (8, 100, 'errors');
            INSERT INTO TDT_BULK_DEV_ATTR (DEV_TYPE_ID, INDICATOR_GRP_ID, HOST_OBJ_TYPE_ID, TRANSFER_INTERVAL)
                VALUES (100, 7, 12, 15), (100, 8, 12, 15);
            WITH RECURSIVE PORTS(P) AS (SELECT 1 UNION ALL SELECT P + 1 FROM PORTS WHERE P < 100)
            INSERT INTO INV_OBJECT SELECT 'FixedNetworkLTP', 'NE=12,PORT=' || P, 12, '{"name": "P' || P || '"}' FROM PORTS)");
        restart();
    }
    // Acts like a new start of the process. The adapter uses tasks, and tasks uses the database,
    // so they are destroyed in this order before the database is replaced.
    void restart() {
        adapter.reset();
        tasks.reset();
        tasks.emplace(database.emplace());
        EXPECT_EQ(tasks->init(), rc::Ok);
        adapter.emplace(*tasks);
    }

    // Id, MIB index and NE are set twice, because the adapter takes the resource from oPMRes but
    // reports errors with oCollectionIndex. Port 3 has the id NE=12,PORT=3 and the index 3.
    static CollectionPtr collection(u32 group, int port) {
        _stPMCollectionInfo record;
        record.uTmplID = 1;
        record.oPMRes.strResID = record.oCollectionIndex.strResID = "NE=12,PORT=" + std::to_string(port);
        record.oPMRes.strMibIndex = record.oCollectionIndex.strMibIndex = std::to_string(port);
        record.oPMRes.uNeID = record.oCollectionIndex.uNeID = 12;
        record.oPMRes.nMainType = 6;
        record.oPMRes.nSubType = 1;
        record.oCollectionIndex.ulIndiGroupID = group;
        record.oCollectionIndex.ulGranularity = 15;
        return std::make_shared<const _stPMCollectionInfo>(std::move(record));
    }
    // Both ports are included: task(7, 1, 42) has 42 collections. Each call creates new objects,
    // so the adapter must recognize a collection by its contents.
    static std::shared_ptr<stCollectionTask> task(u32 group, int firstPort, int lastPort) {
        auto task = std::make_shared<stCollectionTask>();
        task->ulDevID = 12;
        task->ulGranularity = task->ulDevGranularity = 15;
        task->ulIndiGroupID = group;
        for (int port = firstPort; port <= lastPort; ++port) task->lstCollection.push_back(collection(group, port));
        return task;
    }
    // The raw string ends at the parenthesis before the quote, so the statement continues with
    // "VALUES (" and the number of the group.
    void store(const stCollectionTask& task) { // the engine does this after calling the adapter
        for (const CollectionPtr& collection : task.lstCollection)
            installation.run(R"(
                INSERT INTO PMS_COLLECTION (INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE, NE_ID, MAIN_TYPE,
                    MONITOR_TMPL_ID, SCHEDULE_ID, MONITOR_STATUS, START_TIME, END_TIME, PROC_ID, PROC_HANDLE, RES_ID,
                    MIB_INDEX)
                VALUES ()" + std::to_string(task.ulIndiGroupID) +
                             ", 15, 0, 12, 6, 1, 0, 1, '2020-01-01 00:00:00', '2037-01-01 00:00:00', 3012, 0, '" +
                             collection->oPMRes.strResID + "', '" + collection->oPMRes.strMibIndex + "')");
    }

    // ---- the contents of the device's tables

    static std::vector<Vb> column(std::string_view oid) {
        int status = 0;
        PPSnmp session(status);
        const SnmpTarget target = ManagedDevice::target();
        std::vector<Vb> found;
        // Walks through the column, starting from its own OID, until the device returns something
        // outside it. The dot in the comparison keeps column 1 from matching column 10. The limit
        // ends the walk if a device keeps returning rows.
        for (Oid next(oid); found.size() < 10000;) {
            Pdu pdu;
            pdu += Vb(next);
            if (session.get_next(pdu, target) != 0) break;
            next = pdu.get_vb(0).get_oid();
            if (!next.get_printable().starts_with(std::string(oid) + '.')) break;
            found.push_back(pdu.get_vb(0));
        }
        return found;
    }
    // The names are part of the rows' indexes: after the task and the object type 12 come the
    // length and one number per character. For P1 this is 2.80.49.
    static std::set<std::string> measured(const std::string& task = kTask) { // names of a task's resources
        std::set<std::string> names;
        const std::string rows = CPMSCommonFunctions::EncodeAscii(task) + ".12.";
        for (const Vb& row : column(bulk_statistics::kResourceRowStatus)) {
            const std::string index =
                row.get_printable_oid().substr(bulk_statistics::kResourceRowStatus.oid.size() + 1);
            if (!index.starts_with(rows)) continue;
            std::istringstream numbers(index.substr(rows.size()));
            std::string number, name;
            std::getline(numbers, number, '.'); // the length
            while (std::getline(numbers, number, '.')) name += static_cast<char>(std::stoi(number));
            names.insert(name);
        }
        return names;
    }
    // A space follows each name, so one task gives its name and a space. Without tasks the result
    // is empty, and taskNames() + stored() is "0 0" once everything is deleted.
    static std::string taskNames() {
        std::string names;
        for (const Vb& name : column(bulk_statistics::kTaskName)) names += name.get_printable_value() + ' ';
        return names;
    }
    // Returns the OID of a resource's row, for --refuse.
    static std::string rowOf(const std::string& port, const std::string& task = kTask) {
        return std::string(bulk_statistics::kResourceRowStatus) + '.' + CPMSCommonFunctions::EncodeAscii(task) +
               ".12." + CPMSCommonFunctions::EncodeAscii(port);
    }
    // Resources come first: "45 1" means 45 resources and one task.
    std::string stored() const { // resources and tasks
        return installation.value("SELECT COUNT(*) FROM PMS_KSL8_RES_INFO") + ' ' +
               installation.value("SELECT COUNT(*) FROM PMS_BULK_DEV_TASK");
    }

    // Members are destroyed in reverse order: the adapter, tasks and database first, then the
    // process, and the installation last.
    TestInstallation installation;
    const struct Process { // its messages use the installation
        ~Process() { ZarvoAppMgr::Destroy(); }
    } process{};
    std::optional<ksl8::CKSL8DBInterface> database;
    std::optional<ksl8::CKSL8DevInfoMgmt> tasks;
    std::optional<ksl8::CKSL8AdapterInterface> adapter;
    CollectionErrorSet errors;
};
