// known_looks.h: whether an object's sprite tiles are still its own.
//
// The game may load other creatures over the tiles of what has left the screen. Beside the screen
// that would show: the old one would take on the new one's shape.
#pragma once

#include "render/builder/build_context.h"

namespace render {

// The screen shows this look, so its tiles are right.
void learn_look(BuildContext& build, uint16_t look);

// Also true of a look that the screen has never shown.
bool has_its_tiles(const BuildContext& build, uint16_t look);

}  // namespace render
