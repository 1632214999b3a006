#pragma once

#include <cstddef>
#include <cstdlib>
#include <memory>
#include <mutex>
#include <new>
#include <vector>

// Pools of fixed-size cells, which processes pass to the report functions. Nothing allocates from them yet.

class CAllocatorBase {
public:
    virtual ~CAllocatorBase() = default;
    virtual void* allocate(unsigned size) = 0;
    virtual void deallocate(void* memory) = 0;
};

class CVariableAllocator : public CAllocatorBase {
public:
    void* allocate(unsigned size) override { return std::malloc(size); }
    void deallocate(void* memory) override { std::free(memory); }
};

// Cells of one size, taken from pages that are kept until the end. The cell that was freed last is reused first.
template <unsigned PageSize, unsigned CellSize> class CFixedAllocator : public CAllocatorBase {
    struct Cell {
        Cell* next; // only while the cell is free; otherwise its user owns all of it
        std::byte rest[(CellSize + 7) / 8 * 8];
    };

public:
    static constexpr std::size_t cellsPerPage = PageSize / sizeof(Cell);

    void* allocate(unsigned = CellSize) override {
        std::lock_guard lock(m_mutex);
        if (!m_pFreeCells) addPage();
        Cell* cell = m_pFreeCells;
        m_pFreeCells = cell->next;
        return cell;
    }
    void deallocate(void* memory) override {
        if (!memory) return;
        std::lock_guard lock(m_mutex);
        Cell* cell = new (memory) Cell;
        cell->next = m_pFreeCells;
        m_pFreeCells = cell;
    }

private:
    void addPage() {
        m_pPages.push_back(std::make_unique_for_overwrite<Cell[]>(cellsPerPage));
        Cell* page = m_pPages.back().get();
        for (std::size_t i = 0; i < cellsPerPage; ++i) {
            page[i].next = m_pFreeCells;
            m_pFreeCells = &page[i];
        }
    }

    std::mutex m_mutex;
    std::vector<std::unique_ptr<Cell[]>> m_pPages;
    Cell* m_pFreeCells = nullptr;
};

template <unsigned PageSize> class CSmartMemPool {
public:
    explicit CSmartMemPool(const char* /*owner*/) {
        add<4, 8, 12, 16, 20, 24, 28, 32, 36, 40, 44, 48, 52, 56, 60, 64>();
        add<72, 80, 88, 96, 104, 112, 120, 128, 144, 160, 176, 192, 208, 224, 240, 256>();
        add<288, 320, 352, 390, 422, 454, 486, 512, 576, 640, 704, 768, 832, 896, 960, 1024>();
        m_allocators.push_back(std::make_unique<CVariableAllocator>());
    }
    // The fixed sizes in ascending order, then the allocator for any other size.
    CAllocatorBase& at(std::size_t index) const { return *m_allocators.at(index); }

private:
    template <unsigned... CellSize> void add() {
        (m_allocators.push_back(std::make_unique<CFixedAllocator<PageSize, CellSize>>()), ...);
    }
    std::vector<std::unique_ptr<CAllocatorBase>> m_allocators;
};
