// game_ram.h: the game's own variables that this folder reads and writes.
//
// The test cartridge keeps them at the same places (cartridge/memory_map.txt), and a test compares
// the two lists.
#pragma once

#include <cstdint>

#include "console/machine.h"

namespace game::ram {

inline constexpr uint16_t kMode = 0xC01F;  // low 4 bits, see Mode
inline constexpr uint16_t kLevel = 0xC023;
inline constexpr uint16_t kLives = 0xC025;
inline constexpr uint16_t kMoney = 0xC030;  // 3 bytes BCD, lowest first
inline constexpr uint16_t kFrameCounter = 0xC038;
inline constexpr uint16_t kContinueMarker = 0xC057;
inline constexpr uint16_t kGameOverCount = 0xC07F;
inline constexpr uint16_t kStoryPointer = 0xC094;  // where the ending's text has scrolled to
inline constexpr uint16_t kScrollX = 0xC0AF;
inline constexpr uint16_t kTitleCount = 0xC103;
inline constexpr uint16_t kTitleStep = 0xC227;
inline constexpr uint16_t kLogoStep = 0xC228;
inline constexpr uint16_t kObjects = 0xC300;  // 24 records of 32 bytes, the hero's first
inline constexpr uint16_t kHeroX = 0xC30B;
inline constexpr uint16_t kEndingScene = 0xD800;

// From kLevelStart on the game is being played: rewind and the run timer work.
enum Mode : uint8_t {
    kTitle = 0,
    kTitleMenu = 1,
    kDemo = 2,
    kLevelStart = 3,
    kLevelLeft = 4,
    kLifeLost = 6,  // with the last life: game over
    kMessage = 7,
    kEnding = 8,
    kPlay = 10,
};

inline uint8_t& at(sms::Machine& machine, uint16_t address) {
    return machine.ram[address & 0x1FFF];
}
inline uint8_t read(const sms::Machine& machine, uint16_t address) {
    return machine.ram[address & 0x1FFF];
}
inline uint16_t read_word(const sms::Machine& machine, uint16_t address) {
    return static_cast<uint16_t>(read(machine, address) | read(machine, address + 1) << 8);
}

inline uint8_t mode(const sms::Machine& machine) {
    return read(machine, kMode) & 0x0F;
}

}  // namespace game::ram
