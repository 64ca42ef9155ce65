// tiles.h: the console's tile format: 8 rows of 4 bytes, one byte for each bit of a colour index.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>

namespace game {

inline constexpr size_t kTileBytes = 32;

// The colour index (0 to 15) at a column of one row of 4 bytes; column 0 is on the left.
constexpr uint8_t tile_pixel(const uint8_t* row, int column) {
    uint8_t index = 0;
    for (int plane = 0; plane < 4; plane++) index |= (row[plane] >> (7 - column) & 1) << plane;
    return index;
}

constexpr bool is_blank_tile(const uint8_t* tile) {
    return std::all_of(tile, tile + kTileBytes, [](uint8_t byte) { return byte == 0; });
}

using TilePixels = std::array<uint8_t, 64>;

constexpr TilePixels planar_pixels(const uint8_t* tile) {
    TilePixels pixels{};
    for (int i = 0; i < 64; i++) pixels[i] = tile_pixel(tile + i / 8 * 4, i % 8);
    return pixels;
}

constexpr void pack_pixels(const TilePixels& pixels, uint8_t* tile) {
    for (size_t i = 0; i < kTileBytes; i++) tile[i] = 0;
    for (int i = 0; i < 64; i++) {
        for (int plane = 0; plane < 4; plane++) {
            if (pixels[i] >> plane & 1) tile[i / 8 * 4 + plane] |= 0x80 >> i % 8;
        }
    }
}

// A colour of the console: two bits each of red, green and blue, red lowest; as 0xRRGGBBFF.
constexpr uint32_t console_colour(uint8_t colour) {
    const uint32_t red = (colour & 3) * 0x55;
    const uint32_t green = (colour >> 2 & 3) * 0x55;
    const uint32_t blue = (colour >> 4 & 3) * 0x55;
    return red << 24 | green << 16 | blue << 8 | 0xFF;
}

}  // namespace game
