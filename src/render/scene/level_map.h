// level_map.h: one whole level of the game as a grid of name-table words.
//
// Only the wide tracker makes maps (tracking/level_layout.h) and changes them. The built frames
// share the maps and only read them.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

namespace render {

constexpr uint16_t kUnknownCell = 0xFFFF;  // nothing has filled the cell

constexpr int kTileSize = 8;            // pixels
constexpr int kScreenTileColumns = 32;  // one screen of a level, in tiles
constexpr int kScreenTileRows = 24;

// A screen line that always scrolls with the level. Lines at the top and the bottom may not.
constexpr int kMiddleLine = 96;

struct LevelMap {
    using Cells = std::vector<uint16_t>;  // row by row

    // Trackers make maps on several threads.
    static inline std::atomic<uint64_t> next_serial{1};

    LevelMap() = default;
    LevelMap(int columns, int rows)
        : width(columns), height(rows), cells(size_t(columns) * size_t(rows), kUnknownCell) {}

    uint64_t serial = next_serial++;  // every map has its own; 0 means no map
    int32_t width = 0;                // in tiles
    int32_t height = 0;
    Cells cells;
    uint64_t edits = 0;                 // raised whenever `cells` change, so that readers notice it
    std::shared_ptr<const Cells> base;  // `cells` without what was learned from the screen

    bool contains(int x, int y) const { return x >= 0 && x < width && y >= 0 && y < height; }
    size_t index(int x, int y) const { return size_t(y) * size_t(width) + size_t(x); }

    // Everything outside the map is unknown.
    uint16_t at(int x, int y) const { return contains(x, y) ? cells[index(x, y)] : kUnknownCell; }

    // Returns true if the cell has changed. The caller must then raise `edits`.
    bool put(int x, int y, uint16_t word) {
        if (!contains(x, y) || cells[index(x, y)] == word) return false;
        cells[index(x, y)] = word;
        return true;
    }
};

}  // namespace render
