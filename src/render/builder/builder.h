// builder.h: from the machine's video state to one built picture (render::Frame).
//
// For now a plain stand-in (builder.cpp): build() copies the console's own 256 x 192 picture into
// the middle of the canvas. The scene builder takes this file over behind the same names; the game
// object, the picture worker and the generator of art packs use only what stands here.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "render/builder/status_values.h"
#include "render/scene/frame.h"
#include "render/scene/options.h"

namespace sms {
struct Machine;
}

namespace render {

// One whole level of the game as name-table words.
struct LevelMap {
    uint64_t serial = 0;  // no two maps share one, and 0 names none
    int width = 0;        // in tiles
    int height = 0;
    std::vector<uint16_t> cells;
    uint64_t edits = 0;  // grows with every change of `cells`
    std::shared_ptr<const std::vector<uint16_t>> base;
};

// Finds the console's screen inside the level, frame after frame. Copies share the maps.
class WideTracker {
  public:
    std::shared_ptr<LevelMap> map;
    bool located = false;
    int cam_x = 0;  // the map's pixel in the screen's top left corner
    int cam_y = 0;
};

class Builder {
  public:
    Builder() = default;
    Builder(Builder&&) = default;
    Builder& operator=(Builder&&) = default;

    WideTracker tracker;

    // `previous` is the picture before this one, or null when there is none to go on from.
    void build(const sms::Machine& machine, const Options& options, const Frame* previous,
               Frame* out);

    // Takes over what `old` has learned of the level, for a builder made anew in mid-play.
    void copy_learned(const Builder& old);

  private:
    StatusValues status_;
};

}  // namespace render
