// A plain stand-in for the scene builder: the console's own picture in the middle of the canvas.

#include "render/builder.h"

#include <algorithm>

#include "console/machine.h"

namespace render {

void Builder::build(const sms::Machine& machine, const Options&, const Frame*, Frame* out) {
    for (int y = 0; y < kScreenHeight; y++) {
        const uint32_t* from = &machine.vdp.pixels[y * kScreenWidth];
        uint32_t* to = &out->canvas[(y + kScreenY) * kCanvasWidth + kScreenX];
        constexpr uint32_t kFlags = kCellScene << 24;
        std::transform(from, from + kScreenWidth, to,
                       [](uint32_t pixel) { return (pixel & 0xFFFFFF) | kFlags; });
    }
    out->hud_record.lives_on = true;  // the HUD, and with it the run timer, may be shown
    out->number = machine.vdp.record.frame;
    out->valid = 1;
}

void Builder::copy_learned(const Builder&) {}

}  // namespace render
