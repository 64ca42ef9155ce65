// sounds.h: the numbers by which the game asks its driver for a sound, at ram::kSoundRequest.
//
// The arena plays nearly all of them too. A sound is named for its use in the game or, where we
// don't know that, for its use in the arena. Sounds that the program never plays aren't listed. The
// test cartridge's assembler reads the lines below as sfx_kPunch and so on.
#pragma once

#include <cstdint>

namespace game::sfx {

inline constexpr uint8_t kVictory = 0x86;
inline constexpr uint8_t kLifeLost = 0x89;
inline constexpr uint8_t kPunch = 0x8A;
inline constexpr uint8_t kBlow = 0x8B;
inline constexpr uint8_t kBlockBreaks = 0x8C;
inline constexpr uint8_t kBag = 0x8E;
inline constexpr uint8_t kPickUp = 0x8F;
inline constexpr uint8_t kJump = 0x91;
inline constexpr uint8_t kFanfare = 0x95;
inline constexpr uint8_t kLightning = 0x9E;
inline constexpr uint8_t kShower = 0x9F;
inline constexpr uint8_t kClank = 0xA0;
inline constexpr uint8_t kTrapSteps = 0xA2;
inline constexpr uint8_t kBoxBreaks = 0xA3;
inline constexpr uint8_t kZap = 0xA4;
inline constexpr uint8_t kPellet = 0xA5;
inline constexpr uint8_t kShot = 0xA8;
inline constexpr uint8_t kTick = 0xAD;
inline constexpr uint8_t kSignal = 0xAE;
inline constexpr uint8_t kResultsMusic = 0xB0;
inline constexpr uint8_t kResultsOpen = 0xB3;
inline constexpr uint8_t kCountdown = 0xB4;

}  // namespace game::sfx
