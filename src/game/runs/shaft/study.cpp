// study.cpp: tools for learning from one of the game's levels what its blocks are good for.

#include <algorithm>
#include <climits>

#include "game/runs/shaft/shaft_work.h"

namespace game::solvane::shaft {

BlockCounts count_blocks(const ByteMap& map, int first_row, int last_row) {
    BlockCounts counts{};
    for (int row = first_row; row <= last_row; row++) {
        for (int col = 0; col < map.cols; col++) counts[map.at(row, col)]++;
    }
    return counts;
}

uint8_t background_block(const BlockSet& set, const BlockCounts& counts) {
    const int best = best_block(
        [&](int number) { return set.kind[number] == block::kPlain ? counts[number] : 0; });
    return static_cast<uint8_t>(std::max(best, 0));
}

bool plain_rock(const BlockSet& set, int number) {
    return set.solid[number] && !set.breakable(number);
}

bool feature_block(const BlockSet& set, int number) {
    return number > block::kStarBox && number != block::kMoneyBag &&
           set.kind[number] == block::kBreakable;
}

Clump take_clump(ByteMap& marks, Clump seeds) {
    Clump clump = std::move(seeds);
    for (const int cell : clump) marks.cells[cell] = 0;
    const auto take = [&](int row, int col) {
        if (!marks.get(row, col)) return;
        marks.at(row, col) = 0;
        clump.push_back(marks.index(row, col));
    };
    for (size_t i = 0; i < clump.size(); i++) {
        const int row = clump[i] / marks.cols;
        const int col = clump[i] % marks.cols;
        for (const int step : {-1, 1}) {
            take(row, col + step);
            take(row + step, col);
        }
    }
    return clump;
}

std::vector<Clump> clumps(ByteMap marks) {
    std::vector<Clump> found;
    for (int cell = 0; cell < std::ssize(marks.cells); cell++) {
        if (marks.cells[cell]) found.push_back(take_clump(marks, {cell}));
    }
    return found;
}

Area bounds(const Clump& clump, int cols) {
    Area area = {INT_MAX, 0, INT_MAX, 0};
    for (const int cell : clump) {
        area = {std::min(area.top, cell / cols), std::max(area.bottom, cell / cols),
                std::min(area.left, cell % cols), std::max(area.right, cell % cols)};
    }
    return area;
}

ByteMap cut_piece(const ByteMap& map, const Clump& clump, uint8_t background) {
    const Area area = bounds(clump, map.cols);
    ByteMap piece(area.bottom - area.top + 1, area.right - area.left + 1, background);
    for (const int cell : clump) {
        piece.at(cell / map.cols - area.top, cell % map.cols - area.left) = map.cells[cell];
    }
    return piece;
}

}  // namespace game::solvane::shaft
