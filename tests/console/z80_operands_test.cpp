// Which registers and memory each opcode works on, with and without prefix. What it computes from
// them is tested in z80_arithmetic_test.cpp.
#include <gtest/gtest.h>

#include <array>
#include <cstdint>
#include <vector>

#include "console/z80_ops.h"
#include "support/flat_bus.h"
#include "support/z80_text.h"

namespace {

constexpr int kDistance = 0x11;

// A CPU whose registers hold different values, and the code that it is about to run.
struct Bench {
    FlatBus bus;
    int prefix;
    Z80 cpu{.A = 0x9A,
            .F = 0x01,
            .B = 0x12,
            .C = 0x34,
            .D = 0x56,
            .E = 0x78,
            .H = 0xA1,
            .L = 0xC3,
            .IX = 0xB5E7,
            .IY = 0xD4F6,
            .SP = 0x8421,
            .PC = 0x0100};
    Z80 wanted = cpu;
    std::array<uint8_t, 0x10000> wanted_memory;

    Bench(int prefix, std::vector<int> code) : prefix(prefix) {
        for (size_t i = 0x8000; i < bus.memory.size(); i++) bus.memory[i] = i * 31 + (i >> 8);
        if (prefix) code.insert(code.begin(), prefix);
        for (size_t i = 0; i < code.size(); i++) bus.memory[cpu.PC + i] = code[i];
        wanted_memory = bus.memory;
    }

    uint16_t index() const { return prefix == 0xDD ? cpu.IX : cpu.IY; }
    uint16_t address() const { return prefix ? index() + kDistance : cpu.H << 8 | cpu.L; }

    // The operand that an opcode calls 0 to 7: B, C, D, E, H, L, the byte in memory, A. With
    // `halves`, a prefix turns H and L into the halves of the index register.
    uint8_t byte(int number, bool halves) const {
        if (number == 6) return wanted_memory[address()];
        if (halves && prefix && number == 4) return index() >> 8;
        if (halves && prefix && number == 5) return index() & 0xFF;
        const uint8_t registers[] = {cpu.B, cpu.C, cpu.D, cpu.E, cpu.H, cpu.L, 0, cpu.A};
        return registers[number];
    }
    void want(int number, bool halves, uint8_t value) {
        uint16_t& index = prefix == 0xDD ? wanted.IX : wanted.IY;
        uint8_t* registers[] = {&wanted.B, &wanted.C, &wanted.D, &wanted.E,
                                &wanted.H, &wanted.L, nullptr,   &wanted.A};
        if (number == 6)
            wanted_memory[address()] = value;
        else if (halves && prefix && number == 4)
            index = value << 8 | (index & 0xFF);
        else if (halves && prefix && number == 5)
            index = (index & 0xFF00) | value;
        else
            *registers[number] = value;
    }

    // The pair that an opcode calls 0 to 3: BC, DE, HL or the index register, SP.
    uint16_t pair(int number) const {
        const uint16_t hl = prefix ? index() : z80_hl(cpu);
        const uint16_t pairs[] = {z80_bc(cpu), z80_de(cpu), hl, cpu.SP};
        return pairs[number];
    }
    void want_pair(int number, uint16_t value) {
        if (number == 3) {
            wanted.SP = value;
        } else {
            want(2 * number, true, value >> 8);
            want(2 * number + 1, true, value & 0xFF);
        }
    }

    // Lengths, times and MEMPTR have tests of their own.
    void check() {
        z80_step(cpu);
        wanted.PC = cpu.PC, wanted.R = cpu.R, wanted.MEMPTR = cpu.MEMPTR;
        wanted.cycles = cpu.cycles;
        EXPECT_EQ(z80_text(cpu), z80_text(wanted));
        EXPECT_TRUE(bus.memory == wanted_memory);
    }
};

// Calls `test(prefix, op)` for the opcodes from `first` to `last`, alone and behind DD and FD.
template <typename Test>
void for_opcodes(int first, int last, Test test) {
    for (int prefix : {0x00, 0xDD, 0xFD}) {
        for (int op = first; op <= last; op++) {
            SCOPED_TRACE(testing::Message() << std::hex << "prefix " << prefix << " opcode " << op);
            test(prefix, op);
        }
    }
}

TEST(Z80Operands, LoadsAndArithmetic) {
    constexpr void (*kOperations[])(Z80&, uint8_t) = {z80_add8, z80_adc8, z80_sub8, z80_sbc8,
                                                      z80_and8, z80_xor8, z80_or8,  z80_cp8};
    for_opcodes(0x40, 0xBF, [&](int prefix, int op) {
        if (op == 0x76) return;  // HALT
        const int to = op >> 3 & 7, from = op & 7;
        Bench bench(prefix, {op, kDistance});
        if (op < 0x80) {
            const bool halves = to != 6 && from != 6;
            bench.want(to, halves, bench.byte(from, halves));
        } else {
            kOperations[to](bench.wanted, bench.byte(from, true));
        }
        bench.check();
    });
}

TEST(Z80Operands, StepsAndConstants) {
    for_opcodes(0x00, 0x3F, [](int prefix, int op) {
        const int number = op >> 3, column = op & 7;
        if (column < 4 || column > 6) return;
        const bool distance = prefix && number == 6;
        Bench bench(prefix, distance ? std::vector{op, kDistance, 0x99} : std::vector{op, 0x99});
        const uint8_t old = bench.byte(number, true);
        const uint8_t value = column == 4   ? z80_inc8(bench.wanted, old)
                              : column == 5 ? z80_dec8(bench.wanted, old)
                                            : 0x99;
        bench.want(number, true, value);
        bench.check();
    });
}

TEST(Z80Operands, Bits) {
    constexpr uint8_t (*kRotates[])(Z80&, uint8_t) = {z80_rlc, z80_rrc, z80_rl,  z80_rr,
                                                      z80_sla, z80_sra, z80_sll, z80_srl};
    for_opcodes(0x00, 0xFF, [&](int prefix, int op) {
        const int group = op >> 6, row = op >> 3 & 7, number = op & 7;
        Bench bench(prefix, prefix ? std::vector{0xCB, kDistance, op} : std::vector{0xCB, op});
        const int from = prefix ? 6 : number;
        uint8_t value = bench.byte(from, false);
        if (group == 1) {  // flags 3 and 5 of a byte in memory: see z80_step_test.cpp
            const uint8_t seen = !prefix && number == 6 ? 0 : prefix ? bench.address() >> 8 : value;
            z80_bit(bench.wanted, row, value, seen);
        } else {
            if (group == 0) value = kRotates[row](bench.wanted, value);
            if (group == 2) value &= ~(1 << row);
            if (group == 3) value |= 1 << row;
            bench.want(from, false, value);
            bench.want(number, false, value);
        }
        bench.check();
    });
}

TEST(Z80Operands, Pairs) {
    for_opcodes(0, 3, [](int prefix, int number) {
        const int row = number << 4;
        {
            Bench load(prefix, {row | 0x01, 0x77, 0x66});
            load.want_pair(number, 0x6677);
            load.check();
        }
        for (int step : {1, -1}) {
            Bench count(prefix, {row | (step == 1 ? 0x03 : 0x0B)});
            count.want_pair(number, count.pair(number) + step);
            count.check();
        }
        {
            Bench add(prefix, {row | 0x09});
            add.want_pair(2, z80_add16(add.wanted, add.pair(2), add.pair(number)));
            add.check();
        }
        const bool af = number == 3;
        {
            Bench push(prefix, {0xC5 | row});
            const uint16_t value = af ? z80_af(push.cpu) : push.pair(number);
            push.wanted.SP -= 2;
            push.wanted_memory[push.wanted.SP] = value & 0xFF;
            push.wanted_memory[push.wanted.SP + 1] = value >> 8;
            push.check();
        }
        Bench pop(prefix, {0xC1 | row});
        const uint16_t value = z80_read16(pop.cpu.SP);
        pop.wanted.SP += 2;
        af ? z80_set_af(pop.wanted, value) : pop.want_pair(number, value);
        pop.check();
    });
}

TEST(Z80Operands, Conditions) {
    // NZ, Z, NC, C, PO, PE, P, M
    constexpr uint8_t kFlags[] = {kFlagZ, kFlagC, kFlagP, kFlagS};
    for (int condition = 0; condition < 8; condition++) {
        for (int f = 0; f < 256; f++) {
            const bool holds = ((f & kFlags[condition / 2]) != 0) == (condition % 2 == 1);
            const int row = condition << 3;
            std::vector<int> opcodes = {0xC0 | row, 0xC2 | row, 0xC4 | row};  // RET, JP, CALL
            if (condition < 4) opcodes.push_back(0x20 | row);                 // JR
            for (int op : opcodes) {
                Bench bench(0, {op, 0x55, 0x55});
                bench.cpu.F = f;
                z80_step(bench.cpu);
                EXPECT_EQ(bench.cpu.PC > 0x0103, holds) << std::hex << op << " with F " << f;
            }
        }
    }
}

}  // namespace
