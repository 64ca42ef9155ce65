// wing_judge.h: checks what the wings show. When the cartridge's camera reaches a place that a wing
// has shown, the console's own background there must have the same colours. For pictures without an
// art pack.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "console/machine.h"
#include "render/scene/frame.h"
#include "support/cartridge_camera.h"

class WingJudge {
  public:
    struct Verdict {
        size_t compared = 0;
        size_t wrong = 0;
    };

    // Call it after every frame.
    void watch(const sms::Machine& machine, const CartridgeCamera& camera,
               const render::Frame& frame);

    Verdict verdict() const;  // without the tiles that turned out to be animated

  private:
    struct Shown {
        int x = -1;  // in the level; -1: nothing to compare
        int y = 0;
        uint32_t rgb = 0;
        uint16_t word = 0;
    };
    struct Tile {
        std::array<uint8_t, 32> pattern{};
        int changes = 0;
        Verdict verdict;
    };

    Shown& shown_at(int x, int y) { return shown_[(y & 255) * 1024 + (x & 1023)]; }
    void count_changes(const sms::FrameRecord& record);
    void judge(const sms::FrameRecord& record, int x, int line, const Shown& shown);

    std::vector<Shown> shown_ = std::vector<Shown>(256 * 1024);
    std::array<Tile, 512> tiles_{};
    bool was_running_ = false;
};
