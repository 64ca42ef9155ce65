// The test cartridge under the translated blocks and under their reference, which only interprets.
#include "translated/block_runtime.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <fstream>
#include <iterator>
#include <memory>
#include <string>
#include <vector>

#include "console/machine.h"
#include "support/z80_text.h"

namespace {

std::vector<uint8_t> cartridge() {
    std::ifstream file(std::string(CARTRIDGE_FOLDER) + "/cartridge.sms", std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

std::unique_ptr<sms::Machine> started(sms::Runner runner) {
    auto machine = std::make_unique<sms::Machine>();
    EXPECT_TRUE(machine->load_rom(cartridge()));
    rt::init(machine->rom.size());
    machine->runner = runner;
    machine->reset();
    return machine;
}

// Presses something else every few frames, so that the game gets on.
uint8_t scripted_pad(uint64_t frame) {
    const uint64_t mixed = (frame / 24 + 1) * 0x9E3779B97F4A7C15u;
    return mixed >> 58;  // any of the six buttons
}

TEST(BlockRuntime, PlaysTheCartridgeAsTheInterpreterDoes) {
    const auto blocks = started(rt::run_rec), interpreted = started(rt::run_interp_blocks);
    for (int frame = 0; frame < 3000; frame++) {
        for (sms::Machine* machine : {blocks.get(), interpreted.get()}) {
            machine->pad1 = scripted_pad(frame);
            machine->pause = frame % 700 == 650;
            machine->run_frame();
        }
        ASSERT_EQ(z80_text(blocks->cpu), z80_text(interpreted->cpu)) << "frame " << frame;
        ASSERT_EQ(blocks->ram, interpreted->ram) << "frame " << frame;
        ASSERT_EQ(blocks->vdp.vram, interpreted->vdp.vram) << "frame " << frame;
        ASSERT_EQ(blocks->audio, interpreted->audio) << "frame " << frame;
        blocks->audio.clear();
        interpreted->audio.clear();
    }
    EXPECT_GT(rt::stats.blocks, 3000u);
}

}  // namespace
