// Plays the test cartridge with the translated blocks and with their reference, which only
// interprets.
#include "translated/block_runtime.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdint>
#include <iterator>
#include <memory>
#include <vector>

#include "console/machine.h"
#include "support/cartridge.h"
#include "support/pad_script.h"
#include "support/temp_folder.h"
#include "support/z80_text.h"
#include "translated/generated.h"

namespace {

std::unique_ptr<sms::Machine> started(sms::Runner runner) {
    auto machine = std::make_unique<sms::Machine>();
    EXPECT_TRUE(machine->load_rom(cartridge_image()));
    rt::init(machine->rom.size());
    machine->runner = runner;
    machine->reset();
    return machine;
}

TEST(BlockRuntime, PlaysTheCartridgeAsTheInterpreterDoes) {
    // From the title into a level, with jumps, punches and the pause map.
    PadScript script(
        "200:a*5 400:a*5 600:a*5 640:right*4000 660:a*3/40 675:b*3/25 1500:pause*5 "
        "1600:pause*5 2500:left*300");
    const auto blocks = started(rt::run_rec), interpreted = started(rt::run_interp_blocks);
    for (int frame = 0; frame < 4000; frame++) {
        for (sms::Machine* machine : {blocks.get(), interpreted.get()}) script.run_frame(*machine);
        ASSERT_EQ(z80_text(blocks->cpu), z80_text(interpreted->cpu)) << "frame " << frame;
        ASSERT_EQ(blocks->ram, interpreted->ram) << "frame " << frame;
        ASSERT_EQ(blocks->vdp.vram, interpreted->vdp.vram) << "frame " << frame;
        ASSERT_EQ(blocks->audio, interpreted->audio) << "frame " << frame;
        blocks->audio.clear();
        interpreted->audio.clear();
    }
    EXPECT_GT(rt::stats.blocks, 100'000u);
}

TEST(BlockRuntime, FindsTheBootCodesBlocks) {
    // Where blocks start in the start-up code. All its instructions are at fixed addresses.
    constexpr uint16_t expected[] = {
        0x0000, 0x0006, 0x0008, 0x0010, 0x001B, 0x001E, 0x0020, 0x0021, 0x0030, 0x0031, 0x0033,
        0x0037, 0x0038, 0x0053, 0x0057, 0x0062, 0x0066, 0x006F, 0x0076, 0x007D, 0x0082, 0x0085,
        0x008D, 0x0097, 0x0099, 0x009C, 0x009F, 0x00A7, 0x00AA, 0x00AD, 0x00B9, 0x00BA, 0x00BD,
        0x00C0, 0x00DE, 0x00EA, 0x00ED, 0x00F3, 0x00F6, 0x00FC, 0x0107, 0x010F, 0x0126, 0x013F,
        0x0141, 0x0145, 0x0146, 0x014A, 0x014B, 0x014F, 0x0154, 0x0158, 0x0159, 0x015A, 0x015F,
        0x0167, 0x0168, 0x0169, 0x016D, 0x016E, 0x0172, 0x0177, 0x017B, 0x017C, 0x0184, 0x0185,
        0x018A, 0x018B, 0x0190, 0x0192, 0x0193, 0x0195, 0x0198, 0x019D, 0x01A6};
    std::vector<uint16_t> found;
    for (int i = 0; i < rec_block_count && rec_blocks[i].address < 0x01A7; i++) {
        found.push_back(rec_blocks[i].address);
    }
    EXPECT_EQ(found, std::vector<uint16_t>(std::begin(expected), std::end(expected)));
}

TEST(BlockRuntime, BlocksTakeTheirTime) {
    struct Case {
        const char* name;
        uint16_t start;
        Z80 cpu;
        int t_states;
        uint16_t next;
    };
    const Case cases[] = {
        {"power-on, up to the load of SP", 0x0000, {}, 22, 0x0006},
        {"JR to the start-up code", 0x0006, {}, 12, 0x0085},
        {"RET Z not taken", 0x001B, {.A = 0x80}, 13, 0x001E},
        {"OUTI loop, last round", 0x0033, {.B = 1, .C = 0xBE}, 23, 0x0037},
        {"OUTI loop goes on", 0x0033, {.B = 2, .C = 0xBE}, 28, 0x0033},
        {"LDIR, one byte a call", 0x0097, {.B = 2, .D = 0xC0, .H = 0xC0}, 21, 0x0097},
        {"LDIR, last byte", 0x0097, {.C = 1, .D = 0xC0, .H = 0xC0}, 16, 0x0099},
        {"EI stands alone", 0x00B9, {}, 4, 0x00BA},
    };
    const auto machine = started(rt::run_rec);
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        machine->cpu = c.cpu;
        machine->cpu.PC = c.start;
        const uint64_t blocks_before = rt::stats.blocks;
        rt::step_block(*machine);
        EXPECT_EQ(rt::stats.blocks, blocks_before + 1);
        EXPECT_EQ(machine->cpu.cycles, c.t_states);
        EXPECT_EQ(machine->cpu.PC, c.next);
    }
}

TEST(BlockRuntime, InterpretsWhereNoBlockStarts) {
    struct Case {
        const char* name;
        uint16_t start;
        uint8_t bank;  // in slot 2
        int missed;    // new places in the ROM where a block would help
    };
    const Case cases[] = {
        {"code in RAM", 0xC100, 2, 0},
        {"in the middle of a block", 0x0009, 2, 1},
        {"the same place again", 0x0009, 2, 0},
        {"a block's bytes seen through another slot", 0x8008, 0, 1},
    };
    const auto machine = started(rt::run_rec);
    machine->ram[0x100] = 0xC9;  // RET
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        machine->bank[2] = c.bank;
        machine->map();
        machine->cpu.PC = c.start;
        machine->cpu.SP = 0xDFF0;
        const rt::Stats before = rt::stats;
        rt::step_block(*machine);
        EXPECT_EQ(rt::stats.blocks, before.blocks);
        EXPECT_EQ(rt::stats.stretches, before.stretches + 1);
        EXPECT_EQ(rt::stats.missed, before.missed + c.missed);
    }
    const TempFolder folder;
    rt::dump_missed(folder.path("missed").c_str());
    EXPECT_THAT(folder.read_text("missed"), testing::HasSubstr("\n00009 0009 2\n"));
}

TEST(BlockRuntime, TakesAnInterruptOneBlockAfterEi) {
    const auto machine = started(rt::run_rec);
    machine->cpu.PC = 0x00B9;  // EI, then CALL 0x02F6
    machine->cpu.SP = 0xDFF0;
    machine->vdp.status = 0x80;
    machine->vdp.reg[1] = 0x20;
    for (uint16_t next : {0x00BA, 0x02F6, 0x0038}) {
        rt::run_rec(*machine, machine->cpu.cycles + 1);
        EXPECT_EQ(machine->cpu.PC, next);
    }
}

TEST(BlockRuntime, HaltedCpuWaitsForTheLineToEnd) {
    const auto machine = started(rt::run_rec);
    // As in a state that was saved right after EI. `ei_shadow` must be cleared during the wait, or
    // no interrupt would ever end it.
    machine->cpu = {
        .SP = 0xDFF0, .PC = 0x1234, .R = 0xFF, .IFF1 = 1, .halted = 1, .ei_shadow = 1, .cycles = 3};
    rt::run_rec(*machine, 228);
    EXPECT_EQ(machine->cpu.cycles, 231u);
    EXPECT_EQ(machine->cpu.R, 0x80 | ((0x7F + 57) & 0x7F));
    rt::halt_wait(*machine, 228);  // already there
    EXPECT_EQ(machine->cpu.cycles, 231u);
    machine->vdp.status = 0x80;
    machine->vdp.reg[1] = 0x20;
    rt::run_rec(*machine, 232);
    EXPECT_EQ(machine->cpu.PC, 0x0038);
}

}  // namespace
