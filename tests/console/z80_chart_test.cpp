// Compares the length and the T-states of every opcode with the manual's charts, and checks how far
// it counts R up.
#include <gtest/gtest.h>

#include <cstdint>
#include <sstream>
#include <string>
#include <vector>

#include "support/flat_bus.h"

namespace {

// Each cell is "length.T-states", with "/T-states" behind it for a branch that is taken. An "x"
// stands for the length of an instruction that always jumps, "-" for a prefix. HALT has the length
// 0 because PC stays on it.
constexpr const char* kMain = R"(
1.4 3.10 1.7 1.6 1.4 1.4 2.7 1.4        1.4 1.11 1.7 1.6 1.4 1.4 2.7 1.4
2.8/13 3.10 1.7 1.6 1.4 1.4 2.7 1.4     x.12 1.11 1.7 1.6 1.4 1.4 2.7 1.4
2.7/12 3.10 3.16 1.6 1.4 1.4 2.7 1.4    2.7/12 1.11 3.16 1.6 1.4 1.4 2.7 1.4
2.7/12 3.10 3.13 1.6 1.11 1.11 2.10 1.4 2.7/12 1.11 3.13 1.6 1.4 1.4 2.7 1.4
1.4 1.4 1.4 1.4 1.4 1.4 1.7 1.4         1.4 1.4 1.4 1.4 1.4 1.4 1.7 1.4
1.4 1.4 1.4 1.4 1.4 1.4 1.7 1.4         1.4 1.4 1.4 1.4 1.4 1.4 1.7 1.4
1.4 1.4 1.4 1.4 1.4 1.4 1.7 1.4         1.4 1.4 1.4 1.4 1.4 1.4 1.7 1.4
1.7 1.7 1.7 1.7 1.7 1.7 0.4 1.7         1.4 1.4 1.4 1.4 1.4 1.4 1.7 1.4
1.4 1.4 1.4 1.4 1.4 1.4 1.7 1.4         1.4 1.4 1.4 1.4 1.4 1.4 1.7 1.4
1.4 1.4 1.4 1.4 1.4 1.4 1.7 1.4         1.4 1.4 1.4 1.4 1.4 1.4 1.7 1.4
1.4 1.4 1.4 1.4 1.4 1.4 1.7 1.4         1.4 1.4 1.4 1.4 1.4 1.4 1.7 1.4
1.4 1.4 1.4 1.4 1.4 1.4 1.7 1.4         1.4 1.4 1.4 1.4 1.4 1.4 1.7 1.4
1.5/11 1.10 3.10/10 x.10 3.10/17 1.11 2.7 x.11   1.5/11 x.10 3.10/10 - 3.10/17 x.17 2.7 x.11
1.5/11 1.10 3.10/10 2.11 3.10/17 1.11 2.7 x.11   1.5/11 1.4 3.10/10 2.11 3.10/17 - 2.7 x.11
1.5/11 1.10 3.10/10 1.19 3.10/17 1.11 2.7 x.11   1.5/11 x.4 3.10/10 1.4 3.10/17 - 2.7 x.11
1.5/11 1.10 3.10/10 1.4 3.10/17 1.11 2.7 x.11    1.5/11 1.6 3.10/10 1.4 3.10/17 - 2.7 x.11
)";

// Opcodes after DD or FD. Lengths and T-states include the prefix.
constexpr const char* kIndexed = R"(
2.8 4.14 2.11 2.10 2.8 2.8 3.11 2.8          2.8 2.15 2.11 2.10 2.8 2.8 3.11 2.8
3.12/17 4.14 2.11 2.10 2.8 2.8 3.11 2.8      x.16 2.15 2.11 2.10 2.8 2.8 3.11 2.8
3.11/16 4.14 4.20 2.10 2.8 2.8 3.11 2.8      3.11/16 2.15 4.20 2.10 2.8 2.8 3.11 2.8
3.11/16 4.14 4.17 2.10 3.23 3.23 4.19 2.8    3.11/16 2.15 4.17 2.10 2.8 2.8 3.11 2.8
2.8 2.8 2.8 2.8 2.8 2.8 3.19 2.8             2.8 2.8 2.8 2.8 2.8 2.8 3.19 2.8
2.8 2.8 2.8 2.8 2.8 2.8 3.19 2.8             2.8 2.8 2.8 2.8 2.8 2.8 3.19 2.8
2.8 2.8 2.8 2.8 2.8 2.8 3.19 2.8             2.8 2.8 2.8 2.8 2.8 2.8 3.19 2.8
3.19 3.19 3.19 3.19 3.19 3.19 1.8 3.19       2.8 2.8 2.8 2.8 2.8 2.8 3.19 2.8
2.8 2.8 2.8 2.8 2.8 2.8 3.19 2.8             2.8 2.8 2.8 2.8 2.8 2.8 3.19 2.8
2.8 2.8 2.8 2.8 2.8 2.8 3.19 2.8             2.8 2.8 2.8 2.8 2.8 2.8 3.19 2.8
2.8 2.8 2.8 2.8 2.8 2.8 3.19 2.8             2.8 2.8 2.8 2.8 2.8 2.8 3.19 2.8
2.8 2.8 2.8 2.8 2.8 2.8 3.19 2.8             2.8 2.8 2.8 2.8 2.8 2.8 3.19 2.8
2.9/15 2.14 4.14/14 x.14 4.14/21 2.15 3.11 x.15   2.9/15 x.14 4.14/14 - 4.14/21 x.21 3.11 x.15
2.9/15 2.14 4.14/14 3.15 4.14/21 2.15 3.11 x.15   2.9/15 2.8 4.14/14 3.15 4.14/21 - 3.11 x.15
2.9/15 2.14 4.14/14 2.23 4.14/21 2.15 3.11 x.15   2.9/15 x.8 4.14/14 2.8 4.14/21 - 3.11 x.15
2.9/15 2.14 4.14/14 2.8 4.14/21 2.15 3.11 x.15    2.9/15 2.10 4.14/14 2.8 4.14/21 - 3.11 x.15
)";

constexpr const char* kEd40To7F = R"(
2.12 2.12 2.15 4.20 2.8 x.14 2.8 2.9    2.12 2.12 2.15 4.20 2.8 x.14 2.8 2.9
2.12 2.12 2.15 4.20 2.8 x.14 2.8 2.9    2.12 2.12 2.15 4.20 2.8 x.14 2.8 2.9
2.12 2.12 2.15 4.20 2.8 x.14 2.8 2.18   2.12 2.12 2.15 4.20 2.8 x.14 2.8 2.18
2.12 2.12 2.15 4.20 2.8 x.14 2.8 2.8    2.12 2.12 2.15 4.20 2.8 x.14 2.8 2.8
)";

std::vector<std::string> cells(const std::string& chart) {
    std::istringstream text(chart);
    return {std::istream_iterator<std::string>(text), {}};
}

// Runs the instruction with branches taken and not taken, and compares with the cell.
void expect_cell(const std::string& cell, const std::vector<int>& code, int r_step) {
    SCOPED_TRACE(testing::Message() << "cell " << cell << " of " << testing::PrintToString(code));
    if (cell == "-") return;
    const bool jumps = cell[0] == 'x';
    const int length = jumps ? -1 : cell[0] - '0';
    const int t_states = std::stoi(cell.substr(2));
    const size_t slash = cell.find('/');
    const int taken = slash == std::string::npos ? t_states : std::stoi(cell.substr(slash + 1));

    constexpr uint16_t kStart = 0x4000;
    FlatBus bus;
    for (size_t i = 0; i < code.size(); i++) bus.memory[kStart + i] = code[i];
    bool fell_through = false, branched = false;
    for (int f : {0x00, 0xFF}) {
        for (int bc : {0x0001, 0x0100, 0x0201}) {  // ends LDIR; ends DJNZ and OTIR; ends neither
            Z80 cpu{};
            cpu.F = f;
            cpu.A = 0x55;  // found nowhere in memory by CPIR
            cpu.B = bc >> 8;
            cpu.C = bc & 0xFF;
            cpu.SP = 0x8000;
            cpu.PC = kStart;
            cpu.R = 0x7F;
            const int used = z80_step(cpu);
            const bool next = !jumps && cpu.PC == kStart + length;
            (next ? fell_through : branched) = true;
            EXPECT_EQ(used, next ? t_states : taken);
            EXPECT_EQ(cpu.cycles, used);
            const bool loads_r = code[0] == 0xED && code[1] == 0x4F;
            EXPECT_EQ(cpu.R, loads_r ? 0x55 : r_step - 1);
        }
    }
    EXPECT_EQ(fell_through, !jumps);
    EXPECT_EQ(branched, jumps || slash != std::string::npos);
}

TEST(Z80Chart, MainAndIndexed) {
    const auto main = cells(kMain), indexed = cells(kIndexed);
    ASSERT_EQ(main.size(), 256u);
    ASSERT_EQ(indexed.size(), 256u);
    for (int op = 0; op < 256; op++) {
        // The operand is a distance of 0x11 or an address of 0x2211. Neither leads to the next
        // instruction.
        expect_cell(main[op], {op, 0x11, 0x22}, 1);
        for (int prefix : {0xDD, 0xFD}) expect_cell(indexed[op], {prefix, op, 0x11, 0x22}, 2);
    }
}

TEST(Z80Chart, BitOperations) {
    for (int op = 0; op < 256; op++) {
        const bool bit = op >= 0x40 && op < 0x80, memory = (op & 7) == 6;
        expect_cell(!memory ? "2.8" : bit ? "2.12" : "2.15", {0xCB, op}, 2);
        for (int prefix : {0xDD, 0xFD}) {
            expect_cell(bit ? "4.20" : "4.23", {prefix, 0xCB, 0x11, op}, 2);
        }
    }
}

TEST(Z80Chart, ExtendedAndHoles) {
    const auto chart = cells(kEd40To7F);
    ASSERT_EQ(chart.size(), 64u);
    for (int op = 0; op < 256; op++) {
        const int column = op & 7;
        std::string cell = "2.8";
        if (op >= 0x40 && op < 0x80) cell = chart[op - 0x40];
        if (op >= 0xA0 && op < 0xB0 && column < 4) cell = "2.16";
        if (op >= 0xB0 && op < 0xC0 && column < 4) cell = "2.16/21";
        expect_cell(cell, {0xED, op, 0x11, 0x22}, 2);
    }
}

}  // namespace
