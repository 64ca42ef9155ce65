// status_values.h: what the HUD shows of the running game, and the shake of its screen.
#pragma once

#include <cstdint>

#include "render/scene/frame.h"
#include "render/scene/options.h"

namespace sms {
struct Machine;
}

namespace render {

class StatusValues {
  public:
    // Fills the frame's shake and the builder's part of its HUD record. `step` is the number of
    // game frames since the last picture; the frame's `display_on` is already known.
    void fill(const sms::Machine& machine, const Options& options, int step, Frame& frame);

  private:
    void shake(const sms::Machine& machine, const Options& options, int step, Frame& frame);

    int shake_index_ = -1;  // place in the shake's table, -1: the screen is still
    uint8_t shake_last_ = 0;
    int status_frames_ = 0;  // pictures in a row that could show values, up to 3
};

}  // namespace render
