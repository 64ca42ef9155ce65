// cartridge_walker.h: walks the test cartridge's hero through a level, so that tests need no script
// that breaks with every change of a map. It sees what the game itself sees: solid tiles and
// objects.
#pragma once

#include <cstdint>

#include "console/machine.h"

class CartridgeWalker {
  public:
    // The pad for the next frame. The hero runs to the right, jumps over pits, walls and creatures,
    // and stops at the level's end.
    uint8_t pad(const sms::Machine& machine);

  private:
    struct Game;
    uint8_t next_pad(const Game& game);

    int last_frame_ = -1;  // the game's own count; one of its frames may take two of the console's
    uint8_t last_pad_ = 0;
    int jump_ = 0;         // frames for which the button stays down
    int stuck_ = 0;        // frames without progress
    int step_back_ = 0;    // frames to go back for a run-up
    uint32_t last_x_ = 0;  // in the level
};
