/*
 * Keeps idle connections for reuse, with a mutex guarding the list and the exit flag. Sessions
 * take the most recently returned one that still works and has the current configuration;
 * unsuitable ones are closed on the way. If none is left, a new one is opened after the lock is
 * released.
 */
#include "dbgate/pool.h"

#include "dbgate/configuration.h"

namespace dao {

Pool& Pool::instance() {
    static Pool& pool = *new Pool; // never destroyed, because sessions in static objects return their connections later
    static const struct AtExit {
        ~AtExit() {
            {
                // This lock must end before clear(), which locks the same mutex.
                const std::lock_guard lock(pool.m_mutex);
                pool.m_atExit = true;
            }
            pool.clear();
        }
    } atExit;
    return pool;
}

std::unique_ptr<Connection> Pool::take() {
    const Configuration& wanted = configuration();
    {
        const std::lock_guard lock(m_mutex);
        while (!m_idle.empty()) {
            auto connection = std::move(m_idle.back());
            m_idle.pop_back();
            if (&connection->configuration() == &wanted && connection->isStillThere()) return connection;
        }
    }
    return Connection::open(wanted);
}

void Pool::giveBack(std::unique_ptr<Connection> connection) {
    if (!connection->isAlive()) return clear(); // the others have probably lost their server too
    const std::lock_guard lock(m_mutex);
    if (!m_atExit && m_idle.size() < kMostIdle) m_idle.push_back(std::move(connection));
}

void Pool::clear() {
    // Declared before the lock, so the connections are closed after the mutex is released.
    std::vector<std::unique_ptr<Connection>> idle;
    const std::lock_guard lock(m_mutex);
    idle.swap(m_idle);
}

} // namespace dao
