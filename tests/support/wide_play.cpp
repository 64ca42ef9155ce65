#include "support/wide_play.h"

#include <utility>

#include "render/builder/cells.h"
#include "support/cartridge.h"

const render::Frame& Watcher::build(const sms::Machine& machine) {
    std::swap(frame, previous);
    builder.build(machine, options, previous.get(), frame.get());
    return *frame;
}

WidePlay::WidePlay(const std::string& script_text) : script(script_text) {
    machine->load_rom(cartridge_image());
    machine->runner = sms::run_interpreter;
    machine->reset();
}

const render::Frame& WidePlay::next() {
    script.run_frame(*machine);
    machine->audio.clear();
    return build(*machine);
}

void WidePlay::skip_to(uint64_t frames) {
    machine->no_video = true;
    script.run_to(*machine, frames);
    machine->no_video = false;
}

std::string script_for_level(int level) {
    return "200:a*5 201:C023=" + std::to_string(level) + " 400:a*5 420:pad2.right*2/60 ";
}

Picture canvas_picture(const render::Frame& frame) {
    using namespace render;
    Picture picture{kCanvasWidth, 2 * kCanvasHeight, {}};
    for (const uint32_t cell : frame.canvas)
        picture.pixels.push_back(rgba(cell >> 16 & 0xFF, cell >> 8 & 0xFF, cell & 0xFF));
    for (const uint32_t cell : frame.canvas) {
        const auto if_set = [&](uint32_t flag, int level) {
            return flags_of(cell) & flag ? level : 0;
        };
        picture.pixels.push_back(
            rgba(if_set(kCellMixB, 150) + if_set(kCellFront, 60) + if_set(kCellFilled, 45),
                 if_set(kCellScene, 60) + if_set(kCellMixA, 70) + if_set(kCellPool, 125),
                 if_set(kCellOpen, 150) + if_set(kCellOther, 105)));
    }
    return picture;
}
