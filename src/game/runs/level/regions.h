// regions.h: the connected regions of a map, each as the list of its cells.
#pragma once

#include <algorithm>
#include <vector>

#include "base/regions.h"
#include "game/runs/level/cell_map.h"

namespace game::solvane {

struct Cell {
    int row = 0;
    int col = 0;

    bool operator==(const Cell&) const = default;
};
using Region = std::vector<Cell>;  // the cell that it grew from comes first

// `bottom` and `right` are the last row and column inside the box.
struct Bounds {
    int top = 0;
    int bottom = 0;
    int left = 0;
    int right = 0;

    int width() const { return right - left + 1; }
    int height() const { return bottom - top + 1; }
    bool holds(int row, int col) const {
        return row >= top && row <= bottom && col >= left && col <= right;
    }
};

inline Bounds bounds_of(const Region& region) {
    Bounds box{region[0].row, region[0].row, region[0].col, region[0].col};
    for (const Cell cell : region) {
        box = {std::min(box.top, cell.row), std::max(box.bottom, cell.row),
               std::min(box.left, cell.col), std::max(box.right, cell.col)};
    }
    return box;
}

// Grows from `start` over the cells not yet `seen` for which `joins(row, col)` holds, and marks
// them as seen.
template <typename Joins>
Region grow_region(Cell start, ByteMap& seen, Joins joins, Touching touching = Touching::BySides) {
    Region region;
    std::vector<GridPoint> points;
    flood({start.col, start.row}, touching, points, [&](GridPoint p) {
        const bool is_start = region.empty();
        if (!is_start && (seen.get(p.y, p.x, 1) || !joins(p.y, p.x))) return false;
        seen.at(p.y, p.x) = 1;
        region.push_back({p.y, p.x});
        return true;
    });
    return region;
}

// All regions of a map, in the order of their first cells, row by row.
template <typename Belongs>
std::vector<Region> find_regions(const ByteMap& map, Belongs belongs,
                                 Touching touching = Touching::BySides) {
    ByteMap seen(map.rows, map.cols);
    std::vector<Region> regions;
    for (int row = 0; row < map.rows; row++) {
        for (int col = 0; col < map.cols; col++) {
            if (seen.at(row, col) || !belongs(row, col)) continue;
            regions.push_back(grow_region({row, col}, seen, belongs, touching));
        }
    }
    return regions;
}

// A region's blocks in their bounding box, with `around` in the box's other cells.
template <typename Block>
CellMap<Block> cut_out(const ByteMap& map, const Region& region, Block around) {
    const Bounds box = bounds_of(region);
    CellMap<Block> piece(box.height(), box.width(), around);
    for (const Cell cell : region) {
        piece.at(cell.row - box.top, cell.col - box.left) = map.at(cell.row, cell.col);
    }
    return piece;
}

}  // namespace game::solvane
