// builder.h: from the machine's video state to one built picture (render::Frame).
//
// For now a plain stand-in (builder.cpp): build() copies the console's own 256 x 192 picture into
// the middle of the canvas. The scene builder takes this file over behind the same names; the game
// object, the picture worker and the generator of art packs use only what stands here.
#pragma once

#include "render/builder/status_values.h"
#include "render/scene/frame.h"
#include "render/scene/options.h"
#include "render/scene/wide_tracker.h"

namespace sms {
struct Machine;
}

namespace render {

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
