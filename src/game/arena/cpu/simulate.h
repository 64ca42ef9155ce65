// simulate.h: moves tried out on a copy of a fighter, with the arena's own physics.
//
// Nothing here allocates, draws a random number or changes anything but the copy.
#pragma once

#include <cstdint>

#include "game/arena/cpu/senses.h"

namespace game::arena::cpu {

inline constexpr int kJumpHolds[] = {kFullJump, 8};  // for a high and a low jump

constexpr Leap jump(int direction, int hold, int steer) {
    return {.direction = direction, .steer = steer, .hold = hold};
}

// One that steers back must first get clear of the edge.
constexpr Leap drop(int direction, int steer) {
    const int lead = steer == -direction ? 4 : 0;
    return {.direction = direction, .steer = steer, .lead = lead, .drop = true};
}

// Where a leap ends.
struct Landing {
    static constexpr int kDies = -1;
    static constexpr int kNowhere = -2;  // never left the ground, or came down on no stretch

    int stretch = kNowhere;  // on which it comes to rest
    float x = 0;             // where it touched down,
    int frames = 0;          // after so long in the air

    bool lands() const { return stretch >= 0; }
};

// A graph outlasts the shower and the crushers; a fighter about to jump must mind them.
enum class Dangers { Fixed, MovingToo };

// One frame with a pad that still has to pass the thumb of that level.
void sim_frame(Arena& arena, Fighter& copy, uint8_t pad, int level);

// One frame with a finished pad, for a fighter that may also be hurt or poisoned.
void guard_frame(Arena& arena, Fighter& copy, uint8_t pad);

Landing nav_sim(Arena& arena, const NavGraph& graph, Dangers dangers, Fighter copy, int level,
                const Leap& leap);

// --- what ends a simulation ---

inline bool off_the_map(const Fighter& f) {
    return f.x < -226 || f.x > 482 || f.y > 200;
}

inline bool in_spikes(const Terrain& terrain, float x, float y) {
    return terrain.spike_at(x, y - 2) || terrain.spike_at(x, y - 9);
}

// In its water, or where that will soon be.
inline bool in_shower(const Hazards& hazards, const Fighter& f) {
    constexpr float kMargin = 10;
    if (hazards.in_water(f.x, f.y - 4) || hazards.in_water(f.x, f.y - 20)) return true;
    return shower_is_on(hazards) && f.x > tile_left(hazards.shower_first) - kMargin &&
           f.x < tile_left(hazards.shower_last + 1) + kMargin;
}

}  // namespace game::arena::cpu
