// rom.h: where the game's ROM image keeps its data, each place under one name, in the order of
// the offsets. A damaged image may be shorter than any of them: readers check their bounds.
#pragma once

#include <cstdint>

namespace game::rom {

inline constexpr uint32_t kContinuePrice = 0x048C;     // BCD, the lower two digits first
inline constexpr uint32_t kLevelMarks = 0x0D2A;        // a word; all kLevel... count from level 0
inline constexpr uint32_t kLevelStarts = 0x0DA1;       // the hero's x and y in the start screen
inline constexpr uint32_t kLevelMusic = 0x0DC4;        // a byte
inline constexpr uint32_t kLevelRides = 0x0E1E;        // a byte, see level::Ride
inline constexpr uint32_t kLevelClasses = 0x0E2F;      // a byte
inline constexpr uint32_t kLevelTiles = 0x0E7B;        // a word
inline constexpr uint32_t kLevelPalettes = 0x1110;     // a word
inline constexpr uint32_t kLevelSpriteTiles = 0x1140;  // a word
inline constexpr uint32_t kLevelAnimations = 0x156B;   // a word
inline constexpr uint32_t kItemPalette = 0x23FD;
inline constexpr uint32_t kTabletPalette = 0x2674;  // 32 colours of the pause screen's close-up
inline constexpr uint32_t kLevelHeaders = 0x66D4;   // a word: the offset of the level's header
inline constexpr uint32_t kListBank = 0x8000;       // the enemy lists and their pointers
inline constexpr uint32_t kGhostFramePointer = 0x8C6D;
inline constexpr uint32_t kKnockedOutPoses = 0x8D23;  // a count, then the address of each
inline constexpr uint32_t kFont = 0xB305;             // 8 bytes a letter, from the blank on
inline constexpr uint32_t kFontMain = 0xB385;         // its digits and capitals
inline constexpr uint32_t kLevelEnemies = 0xB503;     // a word: address of its list pointers
inline constexpr uint32_t kListRoom = 0xBEB6;         // unused: for a made stage's lists
inline constexpr uint32_t kListRoomEnd = 0xC000;
inline constexpr uint32_t kLevelSecondMarks = 0xC47E;  // a word
inline constexpr uint32_t kStory = 0xF96A;             // the ending's text, up to the bank's end
inline constexpr uint32_t kHeroTileSets = 0x10000;     // a word for each set; all lie in this bank
inline constexpr uint32_t kBlockBank = 0x14000;        // the block tables and their blocks
inline constexpr uint32_t kGoldDoorWords = 0x14420;    // 4 x 6 name-table words
inline constexpr uint32_t kBraceletTiles = 0x170B1;
inline constexpr uint32_t kHeroIconTiles = 0x17191;
inline constexpr uint32_t kTrapTilesBank = 0x1C000;
inline constexpr uint32_t kCrownTiles = 0x1C449;
inline constexpr uint32_t kMoneyBagTiles = 0x1D349;
inline constexpr uint32_t kRiddenBikeTiles = 0x1D429;
inline constexpr uint32_t kGhostTiles = 0x1EFC9;
inline constexpr uint32_t kFoodTiles = 0x1F0A9;
inline constexpr uint32_t kPlayPalette = 0x1FC9E;
inline constexpr uint32_t kSpareBank = 0x20000;  // past the game's end: a made stage's screens

// The story's first letter as the game sees it, with its bank mapped in.
inline constexpr uint16_t kStoryAddress = 0x8000 | kStory % 0x4000;

}  // namespace game::rom
