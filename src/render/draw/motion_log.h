// motion_log.h: what moved by how much in a picture, to find out why something jitters
// (TB_MOTION_LOG, and TB_MOTION_DX for more about each sprite).
#pragma once

#include <array>

#include "render/draw/figures.h"
#include "render/draw/scenery.h"

namespace render {

// One line on standard error. `drift` and `camera_x` are what the scene shader gets.
void log_motion(const FrameInfo& frame, const Look& look, const Scenery& scenery,
                const std::array<Scenery::Vec4, kMaxLayers>& drift, float camera_x);

}  // namespace render
