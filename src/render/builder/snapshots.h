// snapshots.h: what the builder had learned after each of the last pictures.
//
// After a rewind it must not show ghosts, fades and cells of a future that is no more.
#pragma once

#include <cstdint>
#include <deque>
#include <optional>

#include "render/builder/learned_cells.h"
#include "render/builder/learned_state.h"
#include "render/scene/frame.h"

namespace render {

// A place between whole pixels: see sprites/subpixel.cpp.
struct Subpixel {
    float offset = 0;
    float rest = 0;
    bool on = false;
};

struct Subpixels {
    Subpixel scroll;
    Subpixel hero;

    static Subpixels of(const FrameInfo& frame) {
        return {{frame.motion_x, frame.motion_x_rest, frame.motion_x_on != 0},
                {frame.motion_y, frame.motion_y_rest, frame.motion_y_on != 0}};
    }
};

class Snapshots {
  public:
    // After every build. What is kept of this frame or a later one is dropped.
    void learned_keep(const LearnedState& state, const FrameInfo& frame, LearnedCells& cells);

    // Puts back what was known before `frame`; with nothing kept of that time `state` stays.
    // Returns the places that this very frame had, if it was built before. `state.holds.held`, too,
    // becomes that of this frame.
    std::optional<Subpixels> learned_recall(uint32_t frame, LearnedState& state,
                                            LearnedCells& cells);

  private:
    struct Learned {
        uint32_t frame;
        LearnedState state;
        Subpixels places;
    };

    // Returns the earliest of them.
    std::optional<Learned> drop_from(uint32_t frame);

    std::deque<Learned> learned_;  // the oldest first
};

}  // namespace render
