// packgen.h: the art pack generator. It repaints the game's graphics, taken from the player's own
// ROM, in the style of a 16-bit console. One ROM always gives the same pack, byte for byte.
//
// Read in this order
//   packgen.cpp      the stages of make()
//   capture/         plays the game without a window and sorts what it shows
//   redraw/          repaints those pictures in 16-bit style, on several threads
//   tiles/           tiles painted by rules of their own, and the choice between redrawn versions
//   tablet/          the close-up of the Zenbo Stone
//   backdrops/       the parallax scenery
//   pack_writer.h    the file, which render/scene/art_pack.h reads
//   paint/           what all painters share: pictures, their colours, random numbers
#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <string>
#include <vector>

namespace packgen {

// What another thread may watch, and steer, while make() runs.
struct Progress {
    std::atomic<int> done{0};
    std::atomic<int> total{1};
    std::atomic<bool> cancel{false};  // make() only reads it
    std::mutex mutex;                 // guards `stage`
    std::string stage;
};

struct Options {
    int threads = 1;          // redraw workers
    std::string debug_dir{};  // gets every dump, redraw, layer and special tile; empty: none
    bool verbose = false;     // log lines on standard error
};

// Makes the pack file at `path`, and replaces an older one only if it succeeds. All threads have
// ended when it returns.
//
// It plays games of its own on the process-wide bus, so nothing else may run or load a game
// meanwhile. The caller keeps the game in English for that time (msgtext::hold_english): otherwise
// the pack would contain the letters of another language.
bool make(const std::vector<uint8_t>& rom, const std::string& path, Progress& progress,
          const Options& options, std::string* error);

}  // namespace packgen
