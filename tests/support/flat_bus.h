// flat_bus.h: 64 KB of plain memory behind `zbus`, with a log of what the CPU does there.
//
//     FlatBus bus;
//     bus.put(0x100, {0x3E, 0x05});  // LD A,5
//     z80_step(cpu);
//
// Only one may exist at a time: it takes over the process's bus until it is destroyed.
#pragma once

#include <array>
#include <cassert>
#include <cstdint>
#include <initializer_list>
#include <ostream>
#include <vector>

#include "console/z80.h"

// A write to memory, or a read or write of a port.
struct BusAccess {
    enum class Kind { Write, In, Out } kind;
    uint16_t address;
    uint8_t value;
    uint64_t cycles;  // the CPU's count when it uses a port; 0 for a memory write

    bool operator==(const BusAccess&) const = default;
    friend std::ostream& operator<<(std::ostream& out, const BusAccess& access) {
        constexpr const char* names[] = {"write", "in", "out"};
        return out << names[int(access.kind)] << std::hex << " " << access.address << " "
                   << int(access.value) << std::dec << " at " << access.cycles;
    }
};

class FlatBus {
  public:
    std::array<uint8_t, 0x10000> memory{};
    std::vector<BusAccess> accesses;
    const Z80* watched = nullptr;  // the CPU whose cycles are logged with a port's reads and writes
    uint32_t rom_size = 0;         // writes below this address are logged but change nothing

    FlatBus() {
        assert(!current && "one bus at a time");
        current = this;
        saved = zbus;
        for (int page = 0; page < 64; page++) {
            zbus.read[page] = &memory[page * 0x400];
            zbus.write[page] = nullptr;  // every write goes to on_write
        }
        zbus.on_write = [](uint16_t address, uint8_t value) {
            if (address >= current->rom_size) current->memory[address] = value;
            current->accesses.push_back({BusAccess::Kind::Write, address, value, 0});
        };
        zbus.on_in = [](uint16_t port) {
            const uint8_t value = port_value(port);
            current->accesses.push_back({BusAccess::Kind::In, port, value, current->cycles()});
            return value;
        };
        zbus.on_out = [](uint16_t port, uint8_t value) {
            current->accesses.push_back({BusAccess::Kind::Out, port, value, current->cycles()});
        };
    }
    ~FlatBus() {
        zbus = saved;
        current = nullptr;
    }
    FlatBus(const FlatBus&) = delete;
    FlatBus& operator=(const FlatBus&) = delete;

    void put(uint16_t address, std::initializer_list<int> bytes) {
        for (int byte : bytes) memory[address++] = uint8_t(byte);
    }

    // What a port answers. It depends on the port's number, so a read from the wrong port shows.
    static uint8_t port_value(uint16_t port) { return port * 7 + (port >> 8) * 13; }

  private:
    uint64_t cycles() const { return watched ? watched->cycles : 0; }

    static inline FlatBus* current = nullptr;
    ZBus saved;
};
