// rom.h: where the game's ROM image keeps its data, each place under one name, in the order of
// the offsets. A damaged image may be shorter than any of them: readers check their bounds.
#pragma once

#include <cstdint>

namespace game::rom {

inline constexpr uint32_t kContinuePrice = 0x048C;  // BCD, the lower two digits first
inline constexpr uint32_t kItemPalette = 0x23FD;
inline constexpr uint32_t kGhostFramePointer = 0x8C6D;
inline constexpr uint32_t kKnockedOutPoses = 0x8D23;  // a count, then the address of each
inline constexpr uint32_t kFont = 0xB305;             // 8 bytes a letter, from the blank on
inline constexpr uint32_t kFontMain = 0xB385;         // its digits and capitals
inline constexpr uint32_t kStory = 0xF96A;            // the ending's text, up to the bank's end
inline constexpr uint32_t kHeroTileSets = 0x10000;    // a word for each set; all lie in this bank
inline constexpr uint32_t kBraceletTiles = 0x170B1;
inline constexpr uint32_t kHeroIconTiles = 0x17191;
inline constexpr uint32_t kCrownTiles = 0x1C449;
inline constexpr uint32_t kMoneyBagTiles = 0x1D349;
inline constexpr uint32_t kGhostTiles = 0x1EFC9;
inline constexpr uint32_t kFoodTiles = 0x1F0A9;
inline constexpr uint32_t kPlayPalette = 0x1FC9E;

// The story's first letter as the game sees it, with its bank mapped in.
inline constexpr uint16_t kStoryAddress = 0x8000 | kStory % 0x4000;

}  // namespace game::rom
