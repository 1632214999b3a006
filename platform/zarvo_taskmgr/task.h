#pragma once

// Tasks, their managers (thread pools) and the application manager, which knows them all and the way outside.
#include "zarvo_taskmgr/cmd_msg.h"

#include <atomic>
#include <chrono>
#include <functional>
#include <initializer_list>
#include <memory>
#include <string>

class MessageBus;
class ZarvoTaskMgr;
using ZarvoErrorCode = u32;

// A per-command task is made for one command and gone when ZarvoTaskCmdRecv has returned. A static task lives as long
// as its manager; its messages and ticks run one at a time, messages in sending order.
class ZARVO_API ZarvoTask : public std::enable_shared_from_this<ZarvoTask> {
public:
    ZarvoTask(ZarvoTaskMgr* manager, const char* name); // manager may be null
    virtual ~ZarvoTask();
    ZarvoTask(const ZarvoTask&) = delete;
    ZarvoTask& operator=(const ZarvoTask&) = delete;

    // Messages are never null, stay the caller's and are valid during the call.
    virtual void ZarvoTaskCmdRecv(ZarvoCmdMSG*) {}                 // a command from the creation table
    virtual void ZarvoTaskCmdResp(ZarvoErrorCode, ZarvoCmdMSG*) {} // an internal message to a static task
    virtual void ZarvoTaskTimeInterval(long /*timerId*/) {}

    void ZarvoSetTaskState(int state);      // 3 finished, 5 idle
    long SetTaskTimeInterval(long seconds); // id > 0 of a repeating timer; -1 refused
    void DelTaskTimeInterval(long timerId);
    u16 GetTaskID() const; // 1..65535

    // 1: answered; 0: nobody there, refused, no answer in time, or the process ends
    int ZarvoCmdSynSendCB(CmdMSG request, std::unique_ptr<CmdMSG>& reply, std::chrono::seconds timeout);
    void ZarvoCmdSendAnsFrameCB(CmdMSG answer);

private:
    friend class ZarvoTaskMgr;
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};
using ZarvoGnlTask = ZarvoTask;

ZARVO_API ZarvoTask* ZarvoGetCurrentTask(); // for outside callers: that of this thread; null outside the managers

class ZARVO_API ZarvoTaskMgr {
public:
    ZarvoTaskMgr(u16 id, int threads); // fewer than 1 thread gives 1
    ~ZarvoTaskMgr();
    ZarvoTaskMgr(const ZarvoTaskMgr&) = delete;
    ZarvoTaskMgr& operator=(const ZarvoTaskMgr&) = delete;

    // Tasks are made with the manager that takes them.
    int TMInsertStaticTask(std::shared_ptr<ZarvoTask>, u16 staticId); // 0: number taken
    u16 AllocReqID(ZarvoTask*);                                       // unique among the requests in flight

    // For outside callers.
    void TMInitInsertTask(std::shared_ptr<ZarvoTask>); // kept until its state is 3
    std::shared_ptr<ZarvoTask> FindTaskByName(const char* name);

private:
    friend class ZarvoTask;
    friend class ZarvoAppMgr;
    u16 id() const;
    void open();  // starts the threads; until then everything waits
    void close(); // joins them
    bool sendToStaticTask(u16 staticId, CmdMSG);
    void startTask(std::shared_ptr<ZarvoTask>, CmdMSG command, bool inOrder);

    struct Impl;
    std::shared_ptr<Impl> m_impl; // its tasks share it: they may outlive their manager
};

struct ZarvoGnlTaskMgrDesc {
    u32 id;
    u32 threads;
};
ZARVO_API int ZarvoCreateGnlTaskmgrFromDesc(std::initializer_list<ZarvoGnlTaskMgrDesc>); // -1: one could not be made

class ZARVO_API ZarvoAppMgr {
public:
    static ZarvoAppMgr* Instance(); // never null, also before main
    static void Destroy();          // joins everything; a test can then start afresh

    int InitProcessEnv(u16 procId, u16 procHandle = 0); // 0: another process has this address
    int SetProcHandle(u16 procHandle);                  // take a second address and report this handle
    ZarvoTaskMgr* FindTaskMgrByID(u16 id);              // null when absent
    int TMInsertTaskMgr(std::unique_ptr<ZarvoTaskMgr>); // 0: id taken
    void ExitThreads();                                 // sets the exit flag, joins nobody

    int ZarvoOutSendMsg(CmdMSG internal, u16 taskMgr); // to static task dstCmdHandle; 0: not taken
    int ZarvoSendSynMsgToMDP(CmdMSG request, std::unique_ptr<CmdMSG>& reply, std::chrono::seconds timeout);
    // Waits for nothing: `answered` is called once, on a thread for answers alone; null: there is none. False: refused.
    // The request must do no harm twice: a process that starts anew before the time-out gets it, too.
    bool ask(CmdMSG request, std::chrono::seconds timeout, std::function<void(const CmdMSG* reply)> answered);

    // The way to other processes; an unregistered process gets one at the first call. Null when that failed.
    std::shared_ptr<MessageBus> bus();

private:
    friend void ::ZarvoRunEventLoop();
    ZarvoAppMgr();
    ~ZarvoAppMgr();
    void runEventLoop();
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};
