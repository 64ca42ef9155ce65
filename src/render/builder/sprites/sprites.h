// sprites.h: what the files in this folder share. sprite_memory.h lists those files.
#pragma once

#include <cstdlib>

#include "render/builder/build_context.h"

namespace render {

void add_entities(BuildContext& build);          // entities.cpp
void match_sprite_motion(BuildContext& build);   // motion.cpp
void find_subpixel_places(BuildContext& build);  // subpixel.cpp
void trace_wings(const BuildContext& build);     // wing_trace.cpp

// Sprite patterns below this are the hero's.
int hero_tile_limit(const BuildContext& build);  // subpixel.cpp

// The fraction of a pixel in a place that is given in 1/256 pixel.
constexpr float fraction_of(uint16_t word) {
    return float(word & 0xFF) / 256;
}

inline bool is_within(const Sprite& a, const Sprite& b, int across, int down) {
    return std::abs(a.x - b.x) <= across && std::abs(a.y - b.y) <= down;
}

// How far the background has scrolled sideways since the last picture, on the sprite's top line.
inline float scroll_at(const FrameInfo& frame, const Sprite& sprite) {
    return frame.line_motion[std::clamp(sprite.y + kScreenY, 0, kCanvasHeight - 1)];
}

}  // namespace render
