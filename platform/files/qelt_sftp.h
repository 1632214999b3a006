#pragma once

#include "zarvo_sdk/export.h"

#include <atomic>
#include <cstdint>
#include <list>
#include <string>

// The interface of libqelt_sftp_wrapper.so, which its callers open by name.

using SFTP_String = std::string;

class SFTP_SessionCB {
public:
    virtual ~SFTP_SessionCB() = default;
    virtual bool acceptNewHostKey(const SFTP_String& fingerprint) = 0; // for servers that are not known yet
};

class SFTP_Session : public SFTP_SessionCB {
public:
    bool acceptNewHostKey(const SFTP_String&) override { return true; }
};

struct SFTP_Login {
    SFTP_String host;
    uint16_t port;
    SFTP_String user, password;
};

// A connection, for use by one thread. Functions return 0, 0x3BB00007 (user or password rejected) or 0x3BB00001.
class SFTP_Connection {
public:
    virtual ~SFTP_Connection() = default;
    virtual int connect(const SFTP_Login&, SFTP_SessionCB&) = 0;
    virtual int changeDir(const SFTP_String& directory) = 0;
    // No match is a failure.
    virtual int getFileOrDirAttr(const SFTP_String& pattern, std::list<SFTP_String>& names) = 0;
    // Relative to the directory set by changeDir.
    virtual int getFile(const SFTP_String& remote, const SFTP_String& local) = 0;
    virtual int putFile(const SFTP_String& local, const SFTP_String& remote) = 0;
    virtual void disconnect() = 0;
};

struct SFTP_GlobalCTX {
    std::atomic<int> connectTimeoutSeconds{10};
};

extern "C" {
ZARVO_API int SFTP_initLibrary(); // 0 or -1; calls are counted
ZARVO_API int SFTP_finiLibrary();
ZARVO_API SFTP_GlobalCTX* SFTP_getGlobalCTX();
ZARVO_API SFTP_Connection* SFTP_getNewSession();
ZARVO_API void SFTP_freeSession(SFTP_Connection*);
ZARVO_API int SFTP_getLastError(); // of this thread
ZARVO_API const char* SFTP_getErrorDesc();
}
