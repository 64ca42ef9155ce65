// known_looks.h: whether an object's sprite tiles are still its own.
//
// The game may load another creature's tiles over those of one that has left the screen. In the
// wings, the old creature would then take on the new one's shape.
#pragma once

#include "render/builder/build_context.h"

namespace render {

// `look` is the address of the object's sprite layout. Call this while the screen shows it: its
// tiles are then the right ones.
void learn_look(BuildContext& build, uint16_t look);

// Also returns true for a look that the screen has never shown.
bool has_its_tiles(const BuildContext& build, uint16_t look);

}  // namespace render
