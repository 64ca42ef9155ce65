// A plain stand-in for the scene builder: the console's own picture in the middle of the canvas.

#include "render/builder/builder.h"

#include <algorithm>

#include "console/machine.h"

namespace render {

namespace {

constexpr uint8_t kDisplayEnabled = 0x40;  // in the video chip's register 1

// The chosen entry of the title's menu, where the scene builder will draw it into the picture.
Text title_word(const std::string& word, const Options& options) {
    constexpr int kMiddle = 176;     // screen column: the picture's left third is the hero's
    constexpr int kKeptBeyond = 48;  // columns that are built but not seen
    const int width = options.view_right - options.view_left - kKeptBeyond;
    Text text;
    text.x = 0.5f + float(kMiddle - kScreenWidth / 2) / float(width);
    text.y = 157;
    text.text = "< " + word + " >";
    text.pinned = true;
    text.panel = true;
    text.panel_colour = 0x000000FF;
    return text;
}

}  // namespace

void Builder::build(const sms::Machine& machine, const Options& options, const Frame* previous,
                    Frame* out) {
    for (int y = 0; y < kScreenHeight; y++) {
        const uint32_t* from = &machine.vdp.pixels[y * kScreenWidth];
        uint32_t* to = &out->canvas[(y + kScreenY) * kCanvasWidth + kScreenX];
        constexpr uint32_t kFlags = kCellScene << 24;
        std::transform(from, from + kScreenWidth, to,
                       [](uint32_t pixel) { return (pixel & 0xFFFFFF) | kFlags; });
    }
    out->texts.clear();
    if (options.title_choice >= 0)
        out->texts.push_back(title_word(options.words[options.title_choice], options));
    const auto& lines = machine.vdp.record.lines;
    out->display_on = std::any_of(lines.begin(), lines.end(),
                                  [](const auto& line) { return line.regs[1] & kDisplayEnabled; });
    out->number = machine.vdp.record.frame;
    const int step = previous ? int(out->number - previous->number) : 1;
    status_.fill(machine, options, step >= 0 && step <= 8 ? step : 1, *out);
    out->valid = 1;
}

void Builder::copy_learned(const Builder&) {}

}  // namespace render
