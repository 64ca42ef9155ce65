// thing_caps.h: no more things than the game has objects for, and none on top of another.
#pragma once

#include <vector>

#include "game/runs/level/things.h"

namespace game::solvane {

// Whether a screen takes one more: six at most, and ten together with either neighbour.
bool screen_has_room(const std::vector<ThingList>& lists, int screen);

// Whether a thing at (x, y) would overlap one of the list.
bool too_close(const ThingList& list, int x, int y);

}  // namespace game::solvane
