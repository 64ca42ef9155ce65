// ordered_dither.h: the order in which the pixels of a 4 x 4 square are replaced, so that the
// replaced ones are always evenly spread.
#pragma once

namespace render {

inline constexpr int kDitherLevels = 16;

// The pixel's place in that order, 0 to 15.
constexpr int dither_at(int x, int y) {
    constexpr int kOrder[4][4] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};
    return kOrder[y & 3][x & 3];
}

}  // namespace render
