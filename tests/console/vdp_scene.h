// vdp_scene.h: puts tiles, sprites and colours into the video chip the way a game does.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

#include "console/vdp.h"

inline void set_register(sms::Vdp& vdp, int number, int value) {
    vdp.write_control(uint8_t(value));
    vdp.write_control(uint8_t(0x80 | number));
}

inline void write_vram(sms::Vdp& vdp, int address, const std::vector<uint8_t>& bytes) {
    vdp.write_control(uint8_t(address));
    vdp.write_control(uint8_t(0x40 | address >> 8));
    for (uint8_t byte : bytes) vdp.write_data(byte);
}

inline void set_colour(sms::Vdp& vdp, int index, int colour) {
    vdp.write_control(uint8_t(index));
    vdp.write_control(0xC0);
    vdp.write_data(uint8_t(colour));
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

// The table is at 0x3F00, as after a reset; `y` is one less than the sprite's first line.
inline void put_sprite(sms::Vdp& vdp, int index, int x, int y, int pattern) {
    write_vram(vdp, 0x3F00 + index, {uint8_t(y)});
    write_vram(vdp, 0x3F80 + index * 2, {uint8_t(x), uint8_t(pattern)});
}

inline void end_sprites(sms::Vdp& vdp, int count) {
    write_vram(vdp, 0x3F00 + count, {0xD0});
}

// One picture that uses nearly everything that the chip can do.
inline void draw_test_card(sms::Vdp& vdp) {
    constexpr int kLetter = 1;
    constexpr int kFrame = 2;
    constexpr int kBall = 4;  // two tiles high
    vdp.reset();
    write_vram(vdp, kLetter * 32,
               tile({"22222222", "2.11111.", "2.1.....", "2.1.....", "2.1111..", "2.1.....",
                     "2.1.....", "2......."}));
    write_vram(vdp, kFrame * 32,
               tile({"33333333", "3......3", "3......3", "3......3", "3......3", "3......3",
                     "3......3", "33333333"}));
    write_vram(vdp, kBall * 32,
               tile({"..1111..", ".122221.", "12233221", "12333321", "12333321", "12333321",
                     "12333321", "12333321"}));
    write_vram(vdp, (kBall + 1) * 32,
               tile({"12333321", "12333321", "12333321", "12333321", "12333321", "12233221",
                     ".122221.", "..1111.."}));

    // Every fourth row of tiles uses the second palette, so that one can see the rows scroll.
    const int colours[] = {0x10, 0x3F, 0x03, 0x0C, 0x04, 0x2F, 0x0F, 0x33};
    for (int i = 0; i < 4; i++) set_colour(vdp, i, colours[i]);
    for (int i = 0; i < 4; i++) set_colour(vdp, 16 + i, colours[4 + i]);
    for (int row = 0; row < 28; row++) {
        for (int column = 0; column < 32; column++) {
            const bool in_front = column >= 8 && column < 16;
            const int turned = column % 4 * 2;
            const int palette = row % 4 == 0 ? 8 : 0;
            write_vram(vdp, 0x3800 + row * 64 + column * 2,
                       {uint8_t(in_front ? kFrame : kLetter),
                        uint8_t(turned | palette | (in_front ? 16 : 0))});
        }
    }
    for (int i = 0; i < 9; i++) put_sprite(vdp, i, 12 + i * 26, 90, kBall);
    put_sprite(vdp, 9, 100, 140, kBall);
    put_sprite(vdp, 10, 104, 144, kBall);
    end_sprites(vdp, 11);

    set_register(vdp, 0, 0x80 | 0x40 | 0x20);
    set_register(vdp, 1, 0x40 | 0x02);
    set_register(vdp, 7, 3);
    set_register(vdp, 8, 43);
    set_register(vdp, 9, 20);
    for (int line = 0; line < sms::kPictureHeight; line++) vdp.start_line(line, true);
}
