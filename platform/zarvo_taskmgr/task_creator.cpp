/*
 * Maps command codes to the rows of their task classes under a mutex, so that tables can be
 * registered while other threads look up commands.
 */
#include "zarvo_taskmgr/task_creator.h"

ZarvoTaskCreator* ZarvoTaskCreator::Instance() {
    static auto* const instance = new ZarvoTaskCreator; // never destroyed: commands may arrive until the very end
    return instance;
}

void ZarvoTaskCreator::registerTable(std::span<const ZarvoTaskRow> table) {
    const std::lock_guard lock(m_mutex);
    for (const auto& row : table) {
        // All codes of a row share one copy. Callers of find co-own it, so it outlives a
        // replacement or clear().
        const auto shared = std::make_shared<const ZarvoTaskRow>(row);
        for (const u32 code : row.cmdCodes) m_rows.insert_or_assign(code, shared);
    }
}

std::shared_ptr<const ZarvoTaskRow> ZarvoTaskCreator::find(u32 cmdCode) {
    const std::lock_guard lock(m_mutex);
    const auto row = m_rows.find(cmdCode);
    return row != m_rows.end() ? row->second : nullptr;
}

void ZarvoTaskCreator::clear() {
    const std::lock_guard lock(m_mutex);
    m_rows.clear();
}
