// levels.h: the game's levels by their numbers, which are their slots in its per-level tables.
#pragma once

#include <cstdint>

namespace game::level {

inline constexpr int kShaft = 1;  // Mt Ovrand, the only one that goes down
inline constexpr int kLake = 3;
inline constexpr int kGrassland = 4;
inline constexpr int kSea = 5;
inline constexpr int kLavaCave = 7;
inline constexpr int kForest = 8;
inline constexpr int kBoat = 9;      // a water level with a row of screens above the surface
inline constexpr int kLowland = 10;  // the one with the storm
inline constexpr int kCastle = 11;
inline constexpr int kLeftward = 13;  // the Swamp, crossed from right to left
inline constexpr int kFinale = 16;    // Morvad's Castle
inline constexpr int kLast = 17;
inline constexpr int kLastSlot = 18;  // kLevelHeaders and kLevelEnemies have one more entry
inline constexpr int kWaterLevels[] = {kLake, kSea, kBoat};

// What the hero starts a level on.
enum Ride : uint8_t { kOnFoot = 0, kByBoat = 1, kByZoomrig = 9 };

}  // namespace game::level
