// menu_sounds.h: the sounds of our menus, taken from the game that the player loaded.
//
// make() runs the game's sound driver on a copy of the machine and keeps what the PSG plays.
#pragma once

#include <cstdint>
#include <vector>

#include "console/machine.h"

namespace menu_sfx {

enum class Id : int { Move, Choose, Back, Step };

// Call it after each ROM load, between frames, on the thread that runs the game.
void make(const sms::Machine& source);

// Stereo pairs at 48,000 Hz. Empty when the id names no clip or the game's driver made none.
const std::vector<int16_t>& clip(Id id);

}  // namespace menu_sfx
