// sound.h: the arena makes no sound of its own. It keeps the game's sound driver running, and
// nothing else of the game, and asks it for the game's effects and music.
#pragma once

#include <array>
#include <cstdint>

#include "console/machine.h"

namespace game::arena {

// The driver's ids, named for what they mean here.
namespace sfx {
inline constexpr uint8_t kRoundWon = 0x86;
inline constexpr uint8_t kLastLife = 0x89;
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
inline constexpr uint8_t kBoxBreaks = 0xA3;
inline constexpr uint8_t kZap = 0xA4;
inline constexpr uint8_t kPellet = 0xA5;
inline constexpr uint8_t kShot = 0xA8;
inline constexpr uint8_t kTick = 0xAD;
inline constexpr uint8_t kSignal = 0xAE;
inline constexpr uint8_t kResultsMusic = 0xB0;
inline constexpr uint8_t kResultsOpen = 0xB3;
inline constexpr uint8_t kCountdown = 0xB4;
}  // namespace sfx

// What the arena's frame leaves for the sound runner. A runner is a plain function, and one
// machine runs at a time, so there is one of these in the process.
struct SoundOrder {
    bool run = false;     // the driver is due, once
    uint8_t pending = 0;  // the id to hand it then; 0: none
};
SoundOrder& sound_order();

// The machine's runner during a match.
void sound_runner(sms::Machine& machine, uint64_t target_cycles);

bool music_plays(const sms::Machine& machine);

// The shower's noise never ends by itself. It mutes two of the music's channels: keep them before
// it starts, to hand them back when it is stopped. False when it wasn't playing.
std::array<uint8_t, 2> channels_before_noise(const sms::Machine& machine);
bool stop_noise(sms::Machine& machine, const std::array<uint8_t, 2>& kept_channels);

}  // namespace game::arena
