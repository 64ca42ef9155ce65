// vdp_scene.h: puts tiles, sprites and colours into the video chip the way a game does.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

#include "console/vdp.h"

inline void set_register(sms::Vdp& vdp, int number, int value) {
    vdp.write_control(static_cast<uint8_t>(value));
    vdp.write_control(static_cast<uint8_t>(0x80 | number));
}

inline void write_vram(sms::Vdp& vdp, int address, const std::vector<uint8_t>& bytes) {
    vdp.write_control(static_cast<uint8_t>(address));
    vdp.write_control(static_cast<uint8_t>(0x40 | address >> 8));
    for (uint8_t byte : bytes) vdp.write_data(byte);
}

inline void set_colour(sms::Vdp& vdp, int index, int colour) {
    vdp.write_control(static_cast<uint8_t>(index));
    vdp.write_control(0xC0);
    vdp.write_data(static_cast<uint8_t>(colour));
}

// Eight rows of eight pixels; a hexadecimal digit is the pixel's colour, anything else colour 0.
inline std::vector<uint8_t> tile(const std::array<std::string_view, 8>& rows) {
    std::vector<uint8_t> bytes;
    for (std::string_view row : rows) {
        std::array<uint8_t, 4> planes{};
        for (int x = 0; x < 8; x++) {
            const size_t digit = std::string_view("0123456789abcdef").find(row[x]);
            const size_t colour = digit == std::string_view::npos ? 0 : digit;
            for (int plane = 0; plane < 4; plane++) {
                planes[plane] |= (colour >> plane & 1) << (7 - x);
            }
        }
        bytes.insert(bytes.end(), planes.begin(), planes.end());
    }
    return bytes;
}

// The table lies at 0x3F00, as after a reset; `y` is one above the sprite's first line.
inline void put_sprite(sms::Vdp& vdp, int index, int x, int y, int pattern) {
    write_vram(vdp, 0x3F00 + index, {static_cast<uint8_t>(y)});
    write_vram(vdp, 0x3F80 + index * 2, {static_cast<uint8_t>(x), static_cast<uint8_t>(pattern)});
}

inline void end_sprites(sms::Vdp& vdp, int count) { write_vram(vdp, 0x3F00 + count, {0xD0}); }
