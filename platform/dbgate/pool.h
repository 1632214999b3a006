#pragma once

#include "dbgate/connection.h"

#include <mutex>
#include <vector>

namespace dao {

// Connections that no session is using.
class Pool {
public:
    static Pool& instance();

    std::unique_ptr<Connection> take();         // an idle connection or a new one; throws a CExecStatus
    void giveBack(std::unique_ptr<Connection>); // closes it if it is broken, or if there are too many
    void clear();

private:
    static constexpr std::size_t kMostIdle = 16;

    std::mutex m_mutex;
    std::vector<std::unique_ptr<Connection>> m_idle;
    bool m_atExit = false;
};

} // namespace dao
