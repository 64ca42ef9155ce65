// small_pack.h: an art pack file that is made in no time. It has a magenta backdrop for each of the
// console's background colours.
#pragma once

#include <cstdint>
#include <vector>

#include "base/bytes.h"

inline std::vector<uint8_t> small_pack() {
    std::vector<uint8_t> bytes = {'T', 'B', 'P', '3'};
    const auto add = [&](std::initializer_list<uint32_t> words) {
        for (const uint32_t word : words) append_u32(bytes, word);
    };
    constexpr uint32_t kColours = 64, kRows = 224;
    add({1, 0, 0, 1});  // tiles, palette, materials, scale
    add({7, 0, 0, 1});  // a tile that no screen has
    for (int i = 0; i < 64; i++) add({0xFF000000});
    add({0xE0000000 | kColours});
    for (uint32_t colour = 0; colour < kColours; colour++) {
        add({colour, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0x3F800000});  // one layer; no haze, no weather
        add({1, kRows, 0, 0, 0, 0, 0, 0});
        for (uint32_t row = 0; row < kRows; row++) add({0xFFFF00FF});
    }
    return bytes;
}
