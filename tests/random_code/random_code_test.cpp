// Every translated block of a random image against the interpreter: the whole CPU record, and all
// writes and port accesses in order with the cycle count that each port access saw.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstddef>
#include <fstream>
#include <iterator>
#include <memory>
#include <random>
#include <set>
#include <vector>

#include "support/flat_bus.h"
#include "support/z80_text.h"
#include "translated/generated.h"

namespace {

constexpr int kStatesPerBlock = 40;

Z80 random_state(std::mt19937& random, uint16_t pc) {
    Z80 cpu;
    auto* bytes = reinterpret_cast<uint8_t*>(&cpu);
    for (size_t i = 0; i < offsetof(Z80, IFF1); i++) bytes[i] = random();
    cpu.PC = pc;
    cpu.IFF1 = random() & 1;
    cpu.IFF2 = random() & 1;
    cpu.IM = random() % 3;
    cpu.ei_shadow = random() & 1;
    cpu.cycles = random();
    if (random() % 4 == 0) cpu.B = 1;  // the last round of a loop
    return cpu;
}

// Runs the same instructions as the block.
void interpret(Z80& cpu, const std::set<uint16_t>& starts) {
    bool ends;
    do {
        ends = z80_ends_block(cpu.PC);
        z80_step(cpu);
    } while (!ends && !starts.contains(cpu.PC));
}

TEST(RandomCode, BlocksDoWhatTheInterpreterDoes) {
    std::ifstream file(RANDOM_IMAGE, std::ios::binary);
    const std::vector<uint8_t> image{std::istreambuf_iterator<char>(file), {}};
    ASSERT_FALSE(image.empty());
    ASSERT_GT(rec_block_count, 150);
    std::set<uint16_t> starts;
    for (int i = 0; i < rec_block_count; i++) starts.insert(rec_blocks[i].address);

    std::mt19937 random(2);
    const auto bus = std::make_unique<FlatBus>();
    bus->rom_size = image.size();
    for (uint8_t& byte : bus->memory) byte = random();
    std::ranges::copy(image, bus->memory.begin());
    const auto before = bus->memory;

    for (int i = 0; i < rec_block_count; i++) {
        for (int n = 0; n < kStatesPerBlock; n++) {
            SCOPED_TRACE(testing::Message() << "block " << std::hex << rec_blocks[i].address);
            const Z80 state = random_state(random, rec_blocks[i].address);
            Z80 translated = state, interpreted = state;

            bus->watched = &translated;
            rec_blocks[i].run(translated);
            const auto accesses = std::exchange(bus->accesses, {});
            const auto memory = std::exchange(bus->memory, before);

            bus->watched = &interpreted;
            interpret(interpreted, starts);
            ASSERT_EQ(z80_text(translated), z80_text(interpreted)) << "from " << z80_text(state);
            ASSERT_EQ(accesses, bus->accesses);
            ASSERT_TRUE(memory == bus->memory);
            bus->accesses.clear();
            bus->memory = before;
        }
    }
}

}  // namespace
