// Queues: uploads wait for a session, requests for a thread.
#include "adapters/bulk_file/CBulkFileReqCount.h"
#include "adapters/bulk_file/period_requests.h"
#include "adapters/bulk_file/uploaded_files.h"
#include "tracelog/log_capture.h"
#include "zarvo_sdk/testing/eventually.h"

#include <gtest/gtest.h>

#include <future>

using namespace bulk_file;

namespace {

CollectTaskPtr taskOf(u32 devId) {
    auto task = std::make_shared<stCollectionTask>();
    task->ulDevID = devId;
    return task;
}

// With its deadline past, a request is dropped and its device logged. The order of service is read
// from these lines.
stCollectRequest requestOf(u32 devId, std::size_t queue = 0, bool isFirst = false) { // too late
    return {.lstCollectTask = {taskOf(devId)},
            .queue = queue,
            .isFirst = isFirst,
            .deadline = refl::CDateTime(2026, 5, 4, 10, 45)};
}

// Returns the devices in these log lines, in order.
std::string devicesIn(const LogCapture& log, std::string_view text) {
    std::string devices;
    for (const LogLine& line : log.lines())
        if (const auto at = line.text.find(text); at != std::string::npos)
            devices += std::to_string(std::atoi(line.text.c_str() + at + text.size())) + ' ';
    return devices;
}
constexpr std::string_view kLate = "Deleting Request from Pending Queue  = ";

} // namespace

TEST(UploadCount, MakesFurtherUploadsWait) {
    CBulkFileReqCount uploads(2);
    uploads.addFileReq("a");
    uploads.addFileReq("b");
    uploads.addFileReq("a"); // it has a session
    // The call must still be blocked after 50 ms and return once the given action has freed a
    // session.
    const auto third = [&](const std::string& file, const auto& afterwards) {
        auto waiting = std::async(std::launch::async, [&] { uploads.addFileReq(file); });
        EXPECT_EQ(waiting.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout);
        afterwards();
        EXPECT_EQ(waiting.wait_for(std::chrono::seconds(10)), std::future_status::ready);
    };
    // Frees nothing, so c has to wait.
    uploads.removeFileReq("unknown");
    third("c", [&] { uploads.removeFileReq("a"); });
    // With the time set two minutes ahead, both b and c expire. Only d has a session then, and a
    // takes the second, so e has to wait.
    third("d", [&] { uploads.removeExpiredFileReq(refl::CDateTime::Now() + std::chrono::minutes(2)); });
    uploads.addFileReq("a");
    third("e", [&] { uploads.resetReqCount(); });
}

TEST(PeriodRequests, AreServedInOrder) {
    const LogCapture log;
    CAsyncRequestProcessor processor;
    processor.addMsgToQueue({});
    EXPECT_TRUE(log.has("pRequest->lstCollectTask is empty."));
    // All requests are queued before the one thread starts, so the order depends on the queues
    // alone. Queue 0 goes first, with device 3 in front because of isFirst, then queue 1 with
    // device 4, and queue 2 with 5 and the two requests of 9.
    processor.addMsgToQueue(requestOf(5, 2));
    processor.addMsgToQueue(requestOf(4, 1));
    for (const u32 device : {1, 2, 1}) processor.addMsgToQueue(requestOf(device));
    processor.addMsgToQueue(requestOf(3, 0, true));

    auto paused = std::make_shared<StBulkDeviceReq>(StBulkDeviceReq{.devId = 9});
    for (int i = 0; i < 2; ++i) {
        processor.addWaitingDeviceReqToQueue(paused); // once when it isn't waiting, once without requests
        paused->isWaiting = true;
    }
    // Now both conditions hold, and the two requests join the end of queue 2.
    paused->requests = {requestOf(9, 2), requestOf(9, 2)};
    processor.addWaitingDeviceReqToQueue(paused);
    processor.activate(1);
    // Eight devices, each a digit and a space.
    eventually([&] { return devicesIn(log, kLate).size() == 16; });
    EXPECT_EQ(devicesIn(log, kLate), "3 1 2 1 4 5 9 9 ");
}

TEST(UploadedFiles, AreLogged) {
    const LogCapture log;
    CDeviceResponseProcessor files;
    const auto add = [&](u32 device, EnNBFileType type) {
        files.addMsgToQueueDlm({"file of " + std::to_string(device), {taskOf(device)}}, type);
    };
    using enum EnNBFileType;
    add(1, Segment);
    add(2, Eth);
    add(12, GfastSegment);
    add(3, Dsl);
    add(40, Eth);
    add(4, GponOnt);
    // Takes out 2 and 40 before a thread is active, so that the count is exact.
    files.removeFromParsingQueue(Eth);
    EXPECT_TRUE(log.has("Total 2 ETH request deleting from queue"));
    EXPECT_EQ(devicesIn(log, "Deleting ETH parsing request for device :"), "2 40 ");
    // One thread handles the rest. Segments come after the other types, so 3 and 4 go before 1 and
    // 12, and within each kind the order of arrival holds. Device 12 is the last, so the wait is
    // for its line.
    files.activate(1);
    eventually([&] { return log.has("file of 12"); });
    EXPECT_EQ(devicesIn(log, "has uploaded file of "), "3 4 1 12 ");
}
