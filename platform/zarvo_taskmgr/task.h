#pragma once

// Tasks, their managers (thread pools), and the application manager, which has all managers and the connection to other
// processes.
#include "zarvo_taskmgr/cmd_msg.h"

#include <atomic>
#include <chrono>
#include <functional>
#include <initializer_list>
#include <memory>
#include <string>

class MessageBus;
class ZarvoTaskMgr;
struct ZarvoTaskRow;
using ZarvoErrorCode = u32;

// A per-command task is created for a command and destroyed after ZarvoTaskCmdRecv. A static task exists as long as its
// manager. It handles messages and ticks one at a time, and messages in the order in which they were sent.
class ZARVO_API ZarvoTask : public std::enable_shared_from_this<ZarvoTask> {
public:
    ZarvoTask(ZarvoTaskMgr* manager, const char* name); // manager may be null
    virtual ~ZarvoTask();
    ZarvoTask(const ZarvoTask&) = delete;
    ZarvoTask& operator=(const ZarvoTask&) = delete;

    // Messages are never null. They belong to the caller and are only valid during the call.
    virtual void ZarvoTaskCmdRecv(ZarvoCmdMSG*) {}                 // a command from the creation table
    virtual void ZarvoTaskCmdResp(ZarvoErrorCode, ZarvoCmdMSG*) {} // an internal message to a static task
    virtual void ZarvoTaskTimeInterval(long /*timerId*/) {}

    void ZarvoSetTaskState(int state);      // 3 finished, 5 idle
    long SetTaskTimeInterval(long seconds); // returns the id (> 0) of a repeating timer, or -1 if refused
    void DelTaskTimeInterval(long timerId);
    u16 GetTaskID() const; // 1..65535

    // 1: answered; 0: the receiver isn't running or refused, there was no answer in time, or the process is ending
    int ZarvoCmdSynSendCB(CmdMSG request, std::unique_ptr<CmdMSG>& reply, std::chrono::seconds timeout);
    void ZarvoCmdSendAnsFrameCB(CmdMSG answer);

private:
    friend class ZarvoTaskMgr;
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};
using ZarvoGnlTask = ZarvoTask;

ZARVO_API ZarvoTask* ZarvoGetCurrentTask(); // for outside callers: the task of this thread; null in other threads

class ZARVO_API ZarvoTaskMgr {
public:
    ZarvoTaskMgr(u16 id, int threads); // at least 1 thread is used
    ~ZarvoTaskMgr();
    ZarvoTaskMgr(const ZarvoTaskMgr&) = delete;
    ZarvoTaskMgr& operator=(const ZarvoTaskMgr&) = delete;

    // Tasks must be created with this manager.
    int TMInsertStaticTask(std::shared_ptr<ZarvoTask>, u16 staticId); // 0: the number is in use
    u16 AllocReqID(ZarvoTask*);                                       // unique among the requests in flight

    // For outside callers.
    void TMInitInsertTask(std::shared_ptr<ZarvoTask>); // kept until its state is 3
    std::shared_ptr<ZarvoTask> FindTaskByName(const char* name);

private:
    friend class ZarvoTask;
    friend class ZarvoAppMgr;
    u16 id() const;
    void open();  // starts the threads; until then all messages wait
    void close(); // waits for the threads to end
    bool sendToStaticTask(u16 staticId, CmdMSG);
    void startTask(std::shared_ptr<ZarvoTask>, CmdMSG command, const ZarvoTaskRow&);

    struct Impl;
    std::shared_ptr<Impl> m_impl; // shared with its tasks, which may outlive the manager
};

struct ZarvoGnlTaskMgrDesc {
    u32 id;
    u32 threads;
};
// -1: one of them could not be created.
ZARVO_API int ZarvoCreateGnlTaskmgrFromDesc(std::initializer_list<ZarvoGnlTaskMgrDesc>);

class ZARVO_API ZarvoAppMgr {
public:
    static ZarvoAppMgr* Instance(); // never null, also before main
    static void Destroy();          // stops everything; a test can then start again

    int InitProcessEnv(u16 procId, u16 procHandle = 0); // 0: another process has this address
    int SetProcHandle(u16 procHandle);                  // adds a second address, and makes this its handle
    ZarvoTaskMgr* FindTaskMgrByID(u16 id);              // null when absent
    int TMInsertTaskMgr(std::unique_ptr<ZarvoTaskMgr>); // 0: the id is in use
    void ExitThreads();                                 // sets the exit flag, but doesn't wait for the threads

    int ZarvoOutSendMsg(CmdMSG internal, u16 taskMgr); // for the static task dstCmdHandle; 0: not accepted
    int ZarvoSendSynMsgToMDP(CmdMSG request, std::unique_ptr<CmdMSG>& reply, std::chrono::seconds timeout);
    // Doesn't wait. `answered` is called once, on a thread reserved for this, with null if there is no answer. False:
    // refused. If the receiver restarts before the time-out, the request is sent again, so handling it twice must do no
    // harm.
    bool ask(CmdMSG request, std::chrono::seconds timeout, std::function<void(const CmdMSG* reply)> answered);

    // The connection to other processes. In an unregistered process, the first call creates it. Null if that failed.
    std::shared_ptr<MessageBus> bus();

private:
    friend void ::ZarvoRunEventLoop();
    ZarvoAppMgr();
    ~ZarvoAppMgr();
    void runEventLoop();
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};
