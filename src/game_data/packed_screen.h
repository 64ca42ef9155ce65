// packed_screen.h: one screen of a level, and the run-length code in which the ROM keeps it.
//
//   00       the end
//   01-7F    the next byte, that many times
//   80-FF    the next (code & 7F) bytes as they stand
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

namespace game {

inline constexpr int kScreenColumns = 16;  // blocks
inline constexpr int kScreenRows = 12;
inline constexpr int kScreenBlocks = kScreenColumns * kScreenRows;

using Screen = std::array<uint8_t, kScreenBlocks>;  // block numbers, row by row

inline constexpr uint8_t kLiteralCode = 0x80;
inline constexpr int kLongestRun = 0x7F;

struct DecodedScreen {
    int blocks = 0;      // that the codes gave; those beyond a screen's worth are only counted
    bool ended = false;  // the end code was among them
};

// Decodes at most `most_codes` codes. `byte_at(n)` gives the n-th byte of the packed screen: how
// addresses wrap, and what lies past the image's end, is the caller's business.
template <typename ByteAt>
DecodedScreen decode_packed_screen(ByteAt byte_at, int most_codes, Screen& screen) {
    DecodedScreen decoded;
    for (int codes = 0, at = 0; codes < most_codes && !decoded.ended; codes++) {
        const uint8_t code = byte_at(at++);
        const int length = code & kLongestRun;
        const bool literal = code & kLiteralCode;
        for (int i = 0; i < length && decoded.blocks + i < kScreenBlocks; i++) {
            screen[decoded.blocks + i] = byte_at(literal ? at + i : at);
        }
        at += literal ? length : 1;
        decoded.blocks += length;
        decoded.ended = code == 0;
    }
    return decoded;
}

// False unless the bytes at `offset` give exactly one screen. The image's end ends the screen.
bool unpack_screen(std::span<const uint8_t> rom, uint32_t offset, Screen& screen);

// Appends the packed screen, its end code included.
void pack_screen(const Screen& screen, std::vector<uint8_t>& packed);

}  // namespace game
