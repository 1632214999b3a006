// Linked into the test versions of the collectors, so that tests can query their records of devices.
#include "devices_told.h"

#include "collect_core/collections/follow_ups.h"
#include "messages/topology.h"
#include "pm_common/messages.h"
#include "snmp/target.h"
#include "tracelog/tracelog.h"
#include "typereflect/Fields.h"
#include "zarvo_taskmgr/task_creator.h"

#include <sstream>

namespace {

template <class Record> void addFields(AsnResDNList& lines, const std::string& device, const Record& record) {
    refl::forEachField(record, [&](std::string_view name, const auto& value) {
        if constexpr (requires { value.iPortNum; }) return addFields(lines, device, value);
        std::ostringstream text;
        text << device << name << ": ";
        if constexpr (requires { value->get_address(); }) {
            if (value)
                text << value->get_address().get_printable() << " SNMP " << value->get_version() << " time-out "
                     << value->get_timeout() << '*' << value->get_retry() << ' ' << value->get_readcommunity() << ' '
                     << value->get_writecommunity() << ' ' << value->get_security_name();
        } else if constexpr (requires { text << value; })
            text << value;
        if (name != "ucDevStatus") // depends on the last poll
            lines.push_back(AsnOcts(text.str()));
    });
}

class DevicesTold : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG* message) override {
        AsnResDNList devices, answer;
        AsnDecode(devices, message->body);
        for (FollowUps* work : {&FollowUps::fromInventory(), &FollowUps::inDatabase()}) work->settle();
        for (const AsnOcts& devId : devices)
            if (const DevicePtr device = recordOf(static_cast<u32>(std::stoul(devId.text()))))
                addFields(answer, "NE " + devId.text() + ' ', *device);
        LogProcess::Warn("The test queries devices"); // writes all earlier lines to the log file
        CPMSCommonFunctions::sendResponseMsg(this, answer, message);
        ZarvoSetTaskState(3);
    }
};

constexpr u16 kCommandTasks = 111; // of both collectors
const ZarvoTaskRow kRow[] = {{kCommandTasks, "DevicesTold", createTask<DevicesTold>, {kTellDevices}}};
[[maybe_unused]] const bool isRegistered = (ZarvoTaskCreator::Instance()->registerTable(kRow), true);

} // namespace
