// mind.h: what the computer players keep between frames.
#pragma once

namespace game::arena::cpu {

// One fighter's thoughts. They are copied with the fighter whenever a move is tried out.
struct Mind {
    int plan = 0;
    int target = -1;   // the opponent that it is after
    float goal_x = 0;  // where it is making for
    float goal_y = 0;
    int wander = 0;  // frames
    int still = 0;

    // While one of these holds, the jump button is its own affair and is not kept down for it.
    bool cane_flight = false;
    bool arc = false;
    bool steered = false;
};

// What all computer players know of a round's arena. Every round begins with a fresh one.
struct Planners {};

}  // namespace game::arena::cpu
