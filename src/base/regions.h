// regions.h: the connected regions of a grid.
#pragma once

#include <span>
#include <vector>

#include "base/grid.h"

enum class Touching { kBySides, kBySidesOrCorners };

struct GridRegions {
    static constexpr int kNone = -1;

    struct Region {
        int size = 0;
        GridBox box;
    };

    Grid<int> labels;          // the cell's place in `list`, or kNone
    std::vector<Region> list;  // in the order of their first cells, row by row

    int size_at(GridPoint p) const { return labels[p] == kNone ? 0 : list[labels[p]].size; }

    // The first of the largest regions, or kNone.
    int largest() const {
        const auto smaller = [](const Region& a, const Region& b) { return a.size < b.size; };
        if (list.empty()) return kNone;
        return static_cast<int>(std::max_element(list.begin(), list.end(), smaller) - list.begin());
    }
};

// Touching cells of equal value form a region; cells of value 0 belong to none.
template <class T>
GridRegions label_regions(const Grid<T>& grid, Touching touching) {
    static constexpr GridPoint kSteps[] = {{0, -1},  {0, 1},  {-1, 0}, {1, 0},
                                           {-1, -1}, {1, -1}, {-1, 1}, {1, 1}};
    const std::span steps(kSteps, touching == Touching::kBySides ? 4 : 8);

    GridRegions regions{Grid<int>(grid.w, grid.h, GridRegions::kNone), {}};
    std::vector<GridPoint> open;
    for (GridPoint start : grid.box()) {
        const T value = grid[start];
        if (value == 0 || regions.labels[start] != GridRegions::kNone) continue;
        const int label = static_cast<int>(regions.list.size());
        GridRegions::Region region;
        regions.labels[start] = label;
        open.push_back(start);
        while (!open.empty()) {
            const GridPoint p = open.back();
            open.pop_back();
            region.size++;
            region.box.include(p);
            for (GridPoint step : steps) {
                const GridPoint next = p + step;
                if (grid.value_or(next) != value || regions.labels[next] == label) continue;
                regions.labels[next] = label;
                open.push_back(next);
            }
        }
        regions.list.push_back(region);
    }
    return regions;
}
