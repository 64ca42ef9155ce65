// write_code.h: writes the game's code as C++ text.
//
// All instructions but calls become the same text in blocks and in routines. A routine connects its
// blocks with jumps, and asks between them whether it may continue.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "game_code.h"

// The blocks, or the routines, that begin at addresses from `first` up to `last`.
std::string blocks_text(const GameCode& code, uint16_t first, uint16_t last);
std::string routines_text(const GameCode& code, uint16_t first, uint16_t last);

struct RomDigests {
    std::string sha1;
    uint32_t crc32 = 0;
};

std::string tables_text(const GameCode& code, std::span<const uint8_t> image);
// In a file of its own, so that a program which only compares digests links no game code.
std::string digests_text(const RomDigests& rom, const RomDigests& other, bool may_be_real);
