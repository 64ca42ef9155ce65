// run.h: runs of generated stages, as the game object sees them.
//
// For now a do-nothing neighbour: start_run() never starts a run (run.cpp), so Run::active stays
// false and the game object's branches for runs rest. The stage maker takes this folder over and
// keeps these names, since the game object, the saved state and the picture read them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "game/runs/level/stage_record.h"

namespace game {

struct RunOptions {
    int stages = 12;
    bool interludes = true;
    int lives = 3;
};

struct RunState {
    bool active = false;
    uint32_t seed = 0;
    int stage = -1;  // the stage whose image is in the machine; -1: the ROM as the player gave it
    RunOptions options;
    solvane::Stage record;
};

// One stage made ahead of need, handed over by a thread of its own.
struct StageMade {
    uint32_t seed = 0;
    int stage = 0;
    int stages = 0;
    std::vector<uint8_t> rom;  // the unedited image it was made from
    std::vector<uint8_t> image;
    solvane::Stage record;
    std::string error;
    bool ok = false;
};

}  // namespace game
