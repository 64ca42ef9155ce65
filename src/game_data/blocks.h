// blocks.h: the blocks that the program knows by their numbers, and the kinds of blocks.
//
// A block is 2 x 2 tiles: four name-table words, top left, top right, bottom left, bottom right.
// The video chip ignores a word's top three bits. The game uses them to say what the tile does.
#pragma once

#include <cstdint>

namespace game::block {

inline constexpr int kPixels = 16;
inline constexpr int kCount = 256;  // in a level's block table

// The same in every level.
inline constexpr uint8_t kSkullBox = 0x01;
inline constexpr uint8_t kQuestionBox = 0x02;
inline constexpr uint8_t kStarBox = 0x03;
inline constexpr uint8_t kMoneyBag = 0x0A;
inline constexpr uint8_t kRock = 0x10;

constexpr bool is_box(int block) {
    return block >= kSkullBox && block <= kStarBox;
}

// In the grassland of level 4.
inline constexpr uint8_t kGrassBlades = 0x7D;
inline constexpr uint8_t kGrassTurf = 0x7E;
inline constexpr uint8_t kFirstGrassHouse = 0x81;
inline constexpr uint8_t kLastGrassHouse = 0x8E;
inline constexpr uint8_t kGrassSoil = 0x8F;

constexpr bool is_grass(int block) {
    return block == kGrassBlades || block == kGrassTurf;
}

// The deadly pools of levels 7 and 8.
inline constexpr uint8_t kLavaSurface = 0xBE;
inline constexpr uint8_t kLavaBody = 0xBF;
inline constexpr uint8_t kStakes = 0xDF;
inline constexpr uint8_t kStakesBed = 0xE0;

// In both castles.
inline constexpr uint8_t kSkullStone = 0x08;
inline constexpr uint8_t kFloorButton = 0x09;

// In the castle of level 11.
inline constexpr uint8_t kCastleLadder = 0xE2;
inline constexpr uint8_t kLadderTop = 0xE3;
inline constexpr uint8_t kCrusherStem = 0xE4;
inline constexpr uint8_t kCrusherHead = 0xE5;
inline constexpr uint8_t kCastleSpikes = 0xE6;

// In the last castle, level 16.
inline constexpr uint8_t kFinaleLadder = 0x52;
inline constexpr uint8_t kFinaleSpikes = 0x54;
inline constexpr uint8_t kPoolTop = 0x55;
inline constexpr uint8_t kPoolBody = 0x56;
inline constexpr uint8_t kPoolBottom = 0x57;
inline constexpr uint8_t kShowerPipe = 0x58;
inline constexpr uint8_t kShowerHead = 0x59;

// A tile's kind is the top three bits of its word. A block has the highest kind of its four tiles.
inline constexpr uint16_t kSolidTile = 0x8000;
inline constexpr int kKindShift = 13;
enum Kind : uint8_t {
    kPlain = 0,
    kWater = 1,
    kItem = 2,    // taken by touch
    kHazard = 3,  // also ladders and doors
    kSolid = 4,
    kBreakable = 6,
    kBox = 7,

    kSpecialBit = 2,  // set in items, hazards, breakable blocks and boxes only
};

// Which of a block's tiles are solid.
enum Quarters : uint8_t {
    kTopLeft = 1,
    kTopRight = 2,
    kBottomLeft = 4,
    kBottomRight = 8,
    kTopHalf = kTopLeft | kTopRight,
    kBottomHalf = kBottomLeft | kBottomRight,
    kWhole = kTopHalf | kBottomHalf,
};

}  // namespace game::block
