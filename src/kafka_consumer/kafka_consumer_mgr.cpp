/*
 * Reads JSON events from Kafka topics and hands them to the handlers registered for these topics,
 * one event at a time, committing each afterwards. The manager's methods work on a single Consumer
 * with two threads: one subscribes, fetches and parses, the other takes the waiting events in
 * batches, sorts them, drops duplicates, delivers and commits. They share the waiting events, the
 * running flag and the count of threads under m_Mutex. Register the group and the handlers before
 * Start(), which copies them. LogoutKafkaConsumer() only asks the threads to end; WaitForEnd()
 * tells whether they have.
 */
#include "kafka_consumer/kafka_consumer_mgr.h"

#include "common/result_codes.h"
#include "common/text.h"
#include "json_helpers/json_utils.h"
#include "kafka_access/kafka_client.h"
#include "tracelog/tracelog.h"
#include "zarvo_taskmgr/process.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>
#include <thread>
#include <tuple>
#include <unordered_set>

using namespace std::chrono_literals;

namespace {

struct PMSKafkaSubscribeInfo {
    std::string groupName;
    std::map<std::string, std::shared_ptr<CPMSKafkaConsumerInterface>> handlers; // by topic
    // Of these topics, only the last event of a batch is delivered; the earlier ones are just
    // committed.
    std::unordered_set<std::string> syncTopics;
};

struct PMSKafkaTopicEvent {
    std::string topic;
    int partition = 0;
    long offset = 0;
    Json::Value body;
    int withdrawals = 0; // of its partition, when it was fetched

    // A tuple of references, so it must not outlive the event. It is the sort key and identifies
    // an event within a batch.
    auto place() const { return std::tie(topic, partition, offset); }
    // The body is compared too, so other content at the same offset counts as a new event. The
    // withdrawals are not compared: an event that comes again after its partition was withdrawn
    // must still be recognized.
    bool operator==(const PMSKafkaTopicEvent& other) const { return place() == other.place() && body == other.body; }
};
using TopicEvents = std::vector<PMSKafkaTopicEvent>;

constexpr std::size_t kMostWaiting = 10000;     // events are fetched much faster than they are handled
// 16 << 20 is 16,777,216 bytes, measured on the message text before parsing.
constexpr std::size_t kMostBytes = 16 << 20;    // of waiting events; they need more memory once parsed
constexpr std::size_t kMostUncommitted = 10000; // if the group may not commit, they are never removed

class Consumer {
public:
    void start();
    void stop();
    bool waitForEnd(std::chrono::milliseconds);

    PMSKafkaSubscribeInfo m_subscribeInfo; // for the next start

private:
    void FetchConsumerEventLoop();
    int Subscribe();
    void FetchEventLoop();
    void RunConsumerLoop();
    void handleEvents(TopicEvents);
    void deliver(const PMSKafkaTopicEvent&);
    void commit(const PMSKafkaTopicEvent&);
    bool isOurs(const PMSKafkaTopicEvent&) const;

    bool isRunning();
    bool mustFetch();
    bool hasEnough();
    void pause();
    void leave();

    // Changed only by start(), after the old threads have been joined, so the threads read it
    // without the lock.
    PMSKafkaSubscribeInfo m_subscribed; // what the threads use
    CKafkaClient m_objKafkaConsumer;
    std::mutex m_Mutex;
    std::condition_variable_any m_changed;
    TopicEvents m_topicEvents;                    // fetched, in the order of their arrival
    std::size_t m_waitingBytes = 0;               // in them
    // Used only by the consumer thread, hence without the lock. start() doesn't clear it, so
    // events that were handled before a restart are still recognized.
    std::deque<PMSKafkaTopicEvent> m_uncommitted; // handled, but they may be delivered again
    bool m_KafkaConsumerRunning = false;
    // 2 while both threads work, 1 once one has left, and 0 only after the client has been closed.
    int m_threadsAtWork = 0;
    std::thread m_fetchThread, m_consumerThread;
};

Consumer& consumer() {
    static Consumer& consumer = *new Consumer; // never destroyed, because a handler may hang when the process ends
    return consumer;
}

// ---- start and end

void Consumer::start() {
    LogProcess::Info("[CPMSKafkaConsumerMgr::Start] begin");
    {
        const std::lock_guard lock(m_Mutex);
        if (m_KafkaConsumerRunning) {
            LogProcess::Info("[CPMSKafkaConsumerMgr::Start] already start");
            return;
        }
    }
    // Nothing is started without a group and at least one handler. The caller learns of this only
    // from the log.
    if (m_subscribeInfo.groupName.empty() || m_subscribeInfo.handlers.empty()) {
        LogProcess::Info("[CPMSKafkaConsumerMgr::Register] groupName or handler empty error");
        return;
    }
    // Threads of an earlier run may still be finishing, so this can block until a handler returns.
    // The lock must be free here, because leave() needs it.
    for (std::thread* const before : {&m_fetchThread, &m_consumerThread})
        if (before->joinable()) before->join();

    m_subscribed = m_subscribeInfo;
    m_topicEvents.clear(); // these are delivered again
    m_waitingBytes = 0;
    m_KafkaConsumerRunning = true;
    // Set before the threads exist. If they counted themselves, waitForEnd() could see 0 too
    // early, and a thread that leaves quickly could take itself for the last one.
    m_threadsAtWork = 2;
    m_fetchThread = std::thread([this] {
        FetchConsumerEventLoop();
        leave();
    });
    m_consumerThread = std::thread([this] {
        RunConsumerLoop();
        leave();
    });
    LogProcess::Info("[CPMSKafkaConsumerMgr::Start] end and start thread loop");
}

void Consumer::stop() {
    {
        const std::lock_guard lock(m_Mutex);
        m_KafkaConsumerRunning = false;
    }
    // Wakes threads that are in pause(), so they don't sit out their five seconds. A handler in
    // progress is not interrupted.
    m_changed.notify_all();
}

bool Consumer::waitForEnd(std::chrono::milliseconds time) {
    std::unique_lock lock(m_Mutex);
    // Also true at once if the consumer was never started. False means that the time ran out while
    // a thread was still at work.
    return m_changed.wait_for(lock, time, [this] { return m_threadsAtWork == 0; });
}

bool Consumer::isRunning() {
    const std::lock_guard lock(m_Mutex);
    return m_KafkaConsumerRunning && !ZarvoIsExit();
}

// While the group changes, it waits for members that don't fetch. So fetching continues until the last handler has
// ended.
bool Consumer::mustFetch() {
    const std::lock_guard lock(m_Mutex);
    // The count is 2 as long as the consumer thread has not left, even after stop(). So the fetch
    // thread normally leaves last, unless subscribing was given up.
    return (m_KafkaConsumerRunning && !ZarvoIsExit()) || m_threadsAtWork == 2;
}

bool Consumer::hasEnough() {
    const std::lock_guard lock(m_Mutex);
    return m_topicEvents.size() >= kMostWaiting || m_waitingBytes >= kMostBytes;
}

void Consumer::pause() {
    std::unique_lock lock(m_Mutex);
    // Ends after five seconds, on stop() or when the process is told to exit. A notification from
    // leave() alone doesn't end it, as the condition is checked again.
    m_changed.wait_for(lock, ZarvoExitToken(), 5s, [this] { return !m_KafkaConsumerRunning; });
}

// The last thread closes the client, because the event in progress is committed after fetching has ended.
void Consumer::leave() {
    std::unique_lock lock(m_Mutex);
    if (m_threadsAtWork == 1) {
        // Closing happens without the lock, so that other callers aren't blocked meanwhile. The
        // count stays at 1 until it is done, and waitForEnd() can't report the end too early.
        lock.unlock();
        if (const int code = m_objKafkaConsumer.closeConsumer())
            LogProcess::Error(code, "[CPMSKafkaConsumerMgr::FetchConsumerEvent] closeConsumer failed");
        lock.lock();
    }
    --m_threadsAtWork;
    m_changed.notify_all();
}

// ---- the fetch thread

void Consumer::FetchConsumerEventLoop() {
    if (const int code = Subscribe())
        LogProcess::Error(code, "[CPMSKafkaConsumerMgr::FetchConsumerEvent] Subscribe failed");
    else
        FetchEventLoop();
}

int Consumer::Subscribe() {
    std::vector<std::string> topics;
    for (const auto& [topic, handler] : m_subscribed.handlers) topics.push_back(topic);
    // Tries again after each pause until it succeeds or the consumer is stopped; `continue` also
    // passes through pause(). The client is created only once, even if subscribing fails several
    // times.
    for (bool isCreated = false; isRunning(); pause()) {
        if (!isCreated) {
            if (const int code = m_objKafkaConsumer.initConsumer({{"group.id", m_subscribed.groupName}})) {
                LogProcess::Error(code, "[CPMSKafkaConsumerMgr::FetchConsumerEvent] initConsumer failed");
                continue;
            }
            isCreated = true;
        }
        const int code = m_objKafkaConsumer.subscribe(topics);
        if (code == 0) {
            LogProcess::Info("[CPMSKafkaConsumerMgr::FetchConsumerEvent] group: " + m_subscribed.groupName +
                             ", subscribe topics size:" + convertToString(topics.size()));
            return 0;
        }
        LogProcess::Error(code, "[CPMSKafkaConsumerMgr::FetchConsumerEvent] subscribe failed");
    }
    return rc::Failed;
}

void Consumer::FetchEventLoop() {
    for (bool isHeldBack = false; mustFetch();) {
        // Tells the client to hold back in each round while there are enough events, and once more
        // with false when there is room again. After that, no calls are made until the next limit
        // is reached. fetchEvent() is still called while held back, which keeps the membership in
        // the group alive.
        if (const bool areEnough = hasEnough(); areEnough || isHeldBack) {
            m_objKafkaConsumer.holdBack(areEnough);
            isHeldBack = areEnough;
        }
        PMSKafkaTopicEvent event;
        std::string message;
        if (m_objKafkaConsumer.fetchEvent(event.topic, message, event.partition, event.offset) != 0) continue;
        if (!isRunning()) continue; // it is delivered again
        LogProcess::Info("[CPMSKafkaConsumerMgr::FetchEventLoop] fetchEvent topic: " + event.topic + ", partition: " +
                         convertToString(event.partition) + ", offset: " + convertToString(event.offset) + ", ret: 0");
        // An event that can't be parsed is dropped here and never reaches a handler or commit().
        // The next commit of a later offset in its partition passes over it.
        if (JsonUtils::ParseToJson(event.body, message) != 0) {
            LogProcess::Warn("[CPMSKafkaConsumerMgr::FetchEventLoop] Parse json failed.");
            continue;
        }
        // Remembered with the event, so that isOurs() can later see whether the partition was
        // withdrawn while the event waited.
        event.withdrawals = m_objKafkaConsumer.withdrawals(event.topic, event.partition);
        // Locked only after parsing, so a large message doesn't hold up the consumer thread.
        const std::lock_guard lock(m_Mutex);
        m_topicEvents.push_back(std::move(event));
        m_waitingBytes += message.size();
    }
}

// ---- the consumer thread

CPMSKafkaConsumerInterface* GetHandlerByTopic(const PMSKafkaSubscribeInfo& info, const std::string& topic) {
    // Compares the exact name. A topic that was subscribed through a pattern is not found under
    // its real name and gives null.
    const auto found = info.handlers.find(topic);
    return found == info.handlers.end() ? nullptr : found->second.get();
}

int handle(CPMSKafkaConsumerInterface& handler, const PMSKafkaTopicEvent& event) {
    // An exception that left the thread's function would terminate the process. It becomes a
    // failure code instead, which deliver() logs.
    try {
        return handler.HandleEvent(event.topic, event.body);
    } catch (const std::exception& e) {
        LogProcess::Error(rc::Failed, "exception in the handler of " + event.topic + ": " + e.what());
    } catch (...) {
        LogProcess::Error(rc::Failed, "exception in the handler of " + event.topic);
    }
    return rc::Failed;
}

void Consumer::RunConsumerLoop() {
    for (; isRunning(); pause()) {
        TopicEvents events;
        {
            const std::lock_guard lock(m_Mutex);
            // Takes the whole batch at once, so the lock is free while the handlers run and
            // fetching goes on. With the byte count back at 0, the fetch thread stops holding
            // back.
            events.swap(m_topicEvents);
            m_waitingBytes = 0;
        }
        handleEvents(std::move(events));
    }
    LogProcess::Info(
        "[CPMSKafkaConsumerMgr::RunConsumerLoop] ZarvoExit or UnRegister has been called, cur thread exit");
}

// If the group has withdrawn a partition, its events are delivered again to the new owner.
bool Consumer::isOurs(const PMSKafkaTopicEvent& event) const {
    // For example, if the event was fetched at count 2 and the count is now 3, the partition was
    // withdrawn in between, even if it has come back since.
    return m_objKafkaConsumer.withdrawals(event.topic, event.partition) == event.withdrawals;
}

void Consumer::handleEvents(TopicEvents events) {
    // Must come before duplicates are removed. If a partition was withdrawn and returned, the
    // outdated copy was fetched first; unique() would keep it and drop the valid one.
    std::erase_if(events, [this](const PMSKafkaTopicEvent& event) { return !isOurs(event); });
    // Brings the events of each partition into the order of their offsets and puts those of a
    // topic next to each other, which the check for the last one relies on. Being stable, it keeps
    // the copy that was fetched first in front.
    std::ranges::stable_sort(events, {}, &PMSKafkaTopicEvent::place);
    const auto again = std::ranges::unique(events, {}, &PMSKafkaTopicEvent::place); // fetched twice
    events.erase(again.begin(), again.end());
    // Stops between two events. The rest of the batch is not committed, so it is delivered again
    // later.
    for (auto event = events.begin(); event != events.end() && isRunning(); ++event) {
        // Checked again for each event, because a partition can be withdrawn while earlier
        // handlers run.
        if (!isOurs(*event)) continue;
        const std::string& topic = event->topic;
        LogProcess::Info("[CPMSKafkaConsumerMgr::RunConsumerLoop] curEvent topic： " + topic);
        const bool isLast = std::next(event) == events.end() || std::next(event)->topic != topic;
        // If a sync topic has offsets 5, 6 and 7 in one partition, only 7 reaches the handler. An
        // event found in m_uncommitted was dealt with before, but its commit failed; now only the
        // commit is repeated.
        if ((isLast || !m_subscribed.syncTopics.contains(topic)) && std::ranges::count(m_uncommitted, *event) == 0)
            deliver(*event);
        // Runs whether or not the handler succeeded, so a failed event is logged but not retried.
        commit(*event);
    }
}

void Consumer::deliver(const PMSKafkaTopicEvent& event) {
    auto* const handler = GetHandlerByTopic(m_subscribed, event.topic);
    if (!handler) // registered as a pattern, "^..."
        LogProcess::Warn("[CPMSKafkaConsumerMgr::RunConsumerLoop] GetHandlerByTopic ptr is null, topic name: " +
                         event.topic);
    else if (const int result = handle(*handler, event))
        LogProcess::Error(result,
                          "[CPMSKafkaConsumerMgr::RunConsumerLoop] HandleEvent failed, topic name: " + event.topic);
}

void Consumer::commit(const PMSKafkaTopicEvent& event) {
    // Committing an event of a withdrawn partition would only disturb the group.
    const long result =
        isOurs(event) ? m_objKafkaConsumer.commit(event.topic, event.partition, event.offset) : long(rc::Failed);
    LogProcess::Info("[CPMSKafkaConsumerMgr::RunConsumerLoop] commit " + event.topic + " - " +
                     convertToString(event.partition) + " - " + convertToString(event.offset) +
                     ", ret: " + convertToString(static_cast<unsigned long>(result)));
    // A commit covers all earlier offsets of its partition. With 5, 6 and 9 remembered, committing
    // 7 removes 5 and 6 and keeps 9.
    if (result == 0)
        std::erase_if(m_uncommitted, [&](const PMSKafkaTopicEvent& before) {
            return before.topic == event.topic && before.partition == event.partition && before.offset <= event.offset;
        });
    else
        m_uncommitted.push_back(event);
    // Drops the oldest entry beyond 10,000. If that event is delivered again, it is handled a
    // second time.
    if (m_uncommitted.size() > kMostUncommitted) m_uncommitted.pop_front();
}

} // namespace

void CPMSKafkaConsumerMgr::RegisterGroupName(const std::string& group) {
    LogProcess::Info("[CPMSKafkaConsumerMgr::RegisterGroupName] regist groupName begin: " + group);
    // Has no effect on a running consumer, which works with the copy made by start().
    consumer().m_subscribeInfo.groupName = group;
}

void CPMSKafkaConsumerMgr::Register(const std::string& topic,
                                    const std::shared_ptr<CPMSKafkaConsumerInterface>& handler) {
    LogProcess::Info("[CPMSKafkaConsumerMgr::Register] topic regist handler begin: " + topic);
    // Such a registration is ignored with a warning. Registering a topic again replaces its
    // handler from the next start on; until then the running copy shares ownership of the old one.
    if (topic.empty() || !handler)
        LogProcess::Warn("[CPMSKafkaConsumerMgr::Register] topic empty or handler nullptr error");
    else
        consumer().m_subscribeInfo.handlers[topic] = handler;
}

void CPMSKafkaConsumerMgr::PushSyncTopics(const std::vector<std::string>& topics) {
    // Adds to the topics given before; there is no way to take one out again.
    consumer().m_subscribeInfo.syncTopics.insert(topics.begin(), topics.end());
}

void CPMSKafkaConsumerMgr::Start() { consumer().start(); }
void CPMSKafkaConsumerMgr::LogoutKafkaConsumer() { consumer().stop(); }
bool CPMSKafkaConsumerMgr::WaitForEnd(std::chrono::milliseconds time) { return consumer().waitForEnd(time); }
