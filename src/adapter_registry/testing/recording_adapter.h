#pragma once

#include "adapter_registry/adapter_interface.h"

#include <functional>
#include <mutex>
#include <utility>

// A device adapter for tests: records its calls and returns what the test defines. Its plug-in is pm_recording_adapter:
//
//   installation.run("INSERT INTO PMS_ADAPTER VALUES (100, 2, 'pm_recording_adapter')");
//   auto& adapter = *static_cast<RecordingAdapter*>(findAdapter({100}));
//
// While PM_RECORDING_ADAPTER_FAILS is in the environment, the plug-in doesn't start.
class RecordingAdapter : public CDeviceAdaptorInterface {
public:
    struct Call {
        std::string operation; // "ApplyConfigOnDevice"
        CollectTaskSet tasks;
    };
    class Answer {
    public:
        using Function = std::function<u32(const std::string& operation, const CollectTaskSet&, CollectionErrorSet&)>;
        void operator=(Function function) {
            const std::lock_guard lock(m_lock);
            m_function = std::move(function);
        }
        Function get() const {
            const std::lock_guard lock(m_lock);
            return m_function;
        }

    private:
        mutable std::mutex m_lock;
        Function m_function;
    };
    std::vector<Call> takeCalls() { // those since the last time
        const std::lock_guard lock(m_lock);
        return std::exchange(m_calls, {});
    }
    // Null: everything works. May fill the errors, and may change while the adapter is called.
    Answer answer;

    std::map<int, taskInfo> rows; // of every device
    bool hasLostTasks = false;    // until all tasks are created again

    CollectTaskSet findLostTasks(const CollectTaskSet& tasks) override {
        return std::exchange(hasLostTasks, false) ? tasks : CollectTaskSet();
    }

    u32 getTsakIndexMap(u32, std::map<int, taskInfo>& found) override {
        found = rows;
        return rc::Ok;
    }
    u32 getPerfData(const CollectTaskSet& tasks, CDataReportListener&) override { return called("getPerfData", tasks); }
    u32 parseBulkFile(const CollectTaskSet& tasks, CDataReportListener&, const std::string& trapInfo) override {
        return called("parseBulkFile " + trapInfo, tasks);
    }
    u32 ApplyConfigOnDevice(const CollectTaskSet& tasks, CollectionErrorSet& errors) override {
        return called("ApplyConfigOnDevice", tasks, errors);
    }
    u32 DeleteConfigOnDevice(const CollectTaskSet& tasks, CollectionErrorSet& errors) override {
        return called("DeleteConfigOnDevice", tasks, errors);
    }
    u32 ModifyConfigOnDevice(const CollectTaskPtr& task, EnTaskChange change, const TaskChangeArgument&) override {
        return called("ModifyConfigOnDevice " + std::to_string(static_cast<u32>(change)), {task});
    }
    u32 updateCollectionStatus(bool active, const CollectTaskSet& tasks, CollectionErrorSet& errors) override {
        return called(active ? "resume" : "suspend", tasks, errors);
    }
    u32 DeleteForExport(const CollectTaskSet& tasks, CollectionErrorSet& errors) override {
        return called("DeleteForExport", tasks, errors);
    }

private:
    u32 called(const std::string& operation, const CollectTaskSet& tasks) {
        CollectionErrorSet errors;
        return called(operation, tasks, errors);
    }
    u32 called(const std::string& operation, const CollectTaskSet& tasks, CollectionErrorSet& errors) {
        {
            const std::lock_guard lock(m_lock);
            m_calls.push_back({operation, tasks});
        }
        const Answer::Function given = answer.get();
        return given ? given(operation, tasks, errors) : u32(rc::Ok);
    }

    std::mutex m_lock;
    std::vector<Call> m_calls;
};
