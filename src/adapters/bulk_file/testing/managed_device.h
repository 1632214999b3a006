#pragma once

#include "adapter_registry/CDeviceInfoMgr.h"
#include "adapter_registry/mib_object.h"
#include "dbgate/testing/installation.h"
#include "snmp/pp_snmp.h"
#include "zarvo_cipher/zarvo_cipher.h"
#include "zarvo_sdk/testing/free_port.h"
#include "zarvo_taskmgr/testing/child_process.h"

#include <csignal>

// A simulated device (bulk-device), which is device 12 of the installation. Its type writes statistics files.
class ManagedDevice {
public:
    static constexpr int kPatience = 30; // retries, one per second, because a busy machine may respond late

    explicit ManagedDevice(const TestInstallation& installation, const std::string& options = "")
        : port(freePort(SOCK_DGRAM)),
          m_installation(installation),
          m_command("exec " PM_BINARY_DIR "/bin/bulk-device --listen 127.0.0.1:" + std::to_string(port) + ' ' +
                    options) {
        reset();
        manage(installation, port, options == "--silent" ? 1 : kPatience);
    }
    void reset() { // clears its tables
        process.reset();
        process.emplace("/bin/sh", std::initializer_list<std::string>{"-c", m_command});
        EXPECT_EQ(process->readLine(), "ready");
    }
    void pause() { // it doesn't answer until it resumes
        manage(m_installation, port);
        process->signal(SIGSTOP);
    }
    void resume() {
        process->signal(SIGCONT);
        manage(m_installation, port, kPatience);
    }
    // Makes the agent on this port device 12.
    static void manage(const TestInstallation& installation, u16 port, int retries = 1) {
        installation.run("UPDATE INV_SNMP_PARA SET TIMEOUT = 1, RETRIES = " + std::to_string(retries) +
                         ", PORT = " + std::to_string(port) + ", GET_COMMUNITY = '" + enciphered("public") +
                         "', SET_COMMUNITY = '" + enciphered("private") + "' WHERE DEV_ID = 12");
        CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
        s_port = port;
    }
    ~ManagedDevice() { CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12); }
    ManagedDevice(const ManagedDevice&) = delete;
    ManagedDevice& operator=(const ManagedDevice&) = delete;

    static std::string enciphered(const std::string& text) {
        std::string stored;
        ZARVOAESCipher::encryptEx(text, stored);
        return stored;
    }
    static DevicePtr record() {
        DevicePtr device;
        EXPECT_EQ(CDeviceInfoMgr::getInstance()->getDeviceInfo(12, device), rc::Ok);
        return device;
    }

    static SnmpTarget target() { // works even if the collector can only reach the device through its NE manager
        if (const DevicePtr device = record(); device->pTarget) return *device->pTarget;
        CTarget direct(UdpAddress("127.0.0.1", s_port));
        direct.set_readcommunity(enciphered("public"));
        return direct;
    }

    static std::string at(const MibObject& column, const std::string& row) { // "": the object doesn't exist
        int status = 0;
        PPSnmp session(status);
        Pdu pdu;
        pdu += Vb(Oid(std::string(column) + '.' + row));
        session.get(pdu, target());
        OctetStr text;
        return pdu.get_vb(0).get_value(text) == 0 ? text : pdu.get_vb(0).get_printable_value();
    }

    const u16 port;
    std::optional<ChildProcess> process;

private:
    const TestInstallation& m_installation;
    const std::string m_command;
    static inline u16 s_port = 0;
};

// The same with SNMPv3, always on the same port. After a reset its tables are empty and it has a new engine.
class ManagedV3Device {
public:
    explicit ManagedV3Device(const TestInstallation& installation) {
        reset();
        const std::string password = ManagedDevice::enciphered("open Sesame");
        installation.run("UPDATE INV_SNMP_PARA SET VERSION = 3, USER_NAME = 'operator', AUTH_PROTOCOL = 3, "
                         "PRIV_PROTOCOL = 4, AUTH_PWD = '" +
                         password + "', PRIV_PWD = '" + password + "' WHERE DEV_ID = 12");
        ManagedDevice::manage(installation, m_port, ManagedDevice::kPatience);
    }
    ~ManagedV3Device() { CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12); }
    void reset() {
        m_process.reset();
        m_process.emplace(PM_BINARY_DIR "/bin/bulk-device",
                          std::initializer_list<std::string>{"--listen", "127.0.0.1:" + std::to_string(m_port),
                                                             "--user", "operator", "open Sesame"});
        EXPECT_EQ(m_process->readLine(), "ready");
    }

private:
    const u16 m_port = freePort(SOCK_DGRAM);
    std::optional<ChildProcess> m_process;
};
