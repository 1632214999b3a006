/*
 * Loads the SFTP wrapper library at run time and owns one of its connections. The constructor
 * opens the library, initialises it and gets the session; the destructor releases them in reverse
 * order. Each of these steps can fail, so callers test the object before they use `->`.
 */
#pragma once

#include "files/qelt_sftp.h"
#include "tracelog/tracelog.h"

#include <dlfcn.h>

// A connection of the SFTP library. It is open while this object exists.
class SftpSession {
    // `Entry` is a function type taken with decltype from the library's header, so arguments are
    // converted as that declaration asks although the address is looked up by name.
    template <class Entry, class... Given> auto call(const char* name, Given... arguments) const {
        return reinterpret_cast<Entry*>(::dlsym(m_library, name))(arguments...);
    }

public:
    SftpSession() : m_library(::dlopen("libqelt_sftp_wrapper.so", RTLD_LAZY | RTLD_LOCAL)) {
        if (!m_library)
            LogProcess::Warn(std::string("DLL_LOAD_ERROR  Failed to open DLL file ") + ::dlerror());
        else if (call<decltype(SFTP_initLibrary)>("SFTP_initLibrary") == 0)
            m_connection = call<decltype(SFTP_getNewSession)>("SFTP_getNewSession");
    }
    ~SftpSession() {
        if (m_connection) {
            call<decltype(SFTP_freeSession)>("SFTP_freeSession", m_connection);
            call<decltype(SFTP_finiLibrary)>("SFTP_finiLibrary");
        }
        if (m_library) ::dlclose(m_library);
    }
    SftpSession(const SftpSession&) = delete;
    SftpSession& operator=(const SftpSession&) = delete;

    // False if loading or initialisation failed; `->` would then give a null pointer.
    explicit operator bool() const { return m_connection != nullptr; }
    SFTP_Connection* operator->() const { return m_connection; }

    // Applies to all new connections of the process.
    void connectWithin(int seconds) const {
        call<decltype(SFTP_getGlobalCTX)>("SFTP_getGlobalCTX")->connectTimeoutSeconds = seconds;
    }

private:
    void* const m_library;
    SFTP_Connection* m_connection = nullptr;
};
