// shoot.h: the geometry of shooting, from the zoomrig or with the bracelet.
#pragma once

#include <optional>

#include "game/arena/cpu/senses.h"

namespace game::arena::cpu {

// How far away the target is, if a shot fired now would meet it.
std::optional<float> shot_lines_up(const Terrain& terrain, const Fighter& shooter,
                                   const Fighter& target, bool right);

// The x of a place to stand on the target's floor, about so far from it; its own x without one.
float stand_off(const Terrain& terrain, const Fighter& me, const Fighter& target, float distance);

}  // namespace game::arena::cpu
