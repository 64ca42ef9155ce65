// find_way: finds a way through a level, to show that a player can finish it, and writes it down as
// a pad script for tests.
//
//     find_way IMAGE LEVEL [MOST_SECONDS]
//
// It plays the real game, a few frames at a time, and goes on from the most promising place first:
// places further on in the level, reached early. Each place (8 x 8 pixels of the map, rising or
// falling, fast or slow) is tried once. Nothing is cheated: the hero has one life and no powder.
#include <array>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <queue>
#include <set>
#include <string>
#include <tuple>
#include <vector>

#include "cartridge/places.h"
#include "console/machine.h"

namespace ram = cartridge::ram;

namespace {

constexpr int kFramesAMove = 8;
constexpr int kMessage = 7, kLevelLeft = 4, kLevelRuns = 0x8A;  // modes of the game
constexpr uint8_t kLeft = 0x04, kRight = 0x08, kUp = 0x01, kDown = 0x02, kJump = 0x10,
                  kPunch = 0x20;
constexpr uint8_t kMoves[] = {kRight, kRight | kJump, kRight | kPunch, 0, kLeft, kLeft | kJump,
                              kUp,    kDown};

// A machine without its picture, so that thousands fit into memory.
struct Snapshot {
    Z80 cpu;
    std::array<uint8_t, 0x2000> ram;
    std::array<uint8_t, 0x4000> vram;
    std::array<uint8_t, 32> cram;
    std::array<uint8_t, 16> reg;
    uint16_t addr;
    uint8_t code, latch, second, read_buf, status, line_irq, line_counter, vscroll;
    std::array<uint8_t, 3> bank;
    int32_t line;
    uint64_t frames;
};

Snapshot take(const sms::Machine& m) {
    const sms::Vdp& v = m.vdp;
    return {m.cpu,          m.ram,     v.vram,   v.cram,     v.reg,    v.addr,
            v.code,         v.latch,   v.second, v.read_buf, v.status, v.line_irq,
            v.line_counter, v.vscroll, m.bank,   m.line,     m.frames};
}

void put(const Snapshot& s, sms::Machine& m) {
    sms::Vdp& v = m.vdp;
    m.cpu = s.cpu;
    m.ram = s.ram;
    v.vram = s.vram;
    v.cram = s.cram;
    v.reg = s.reg;
    std::tie(v.addr, v.code, v.latch, v.second) = std::tie(s.addr, s.code, s.latch, s.second);
    std::tie(v.read_buf, v.status, v.line_irq) = std::tie(s.read_buf, s.status, s.line_irq);
    std::tie(v.line_counter, v.vscroll) = std::tie(s.line_counter, s.vscroll);
    std::tie(m.bank, m.line, m.frames) = std::tie(s.bank, s.line, s.frames);
    m.map();
}

struct Node {
    Snapshot machine;
    int before;  // the node this one came from
    uint8_t move;
};

int byte(const sms::Machine& m, int address) {
    return m.ram[address & 0x1FFF];
}

// Where he is: screen row, column and row of 8 pixels; whether he rises, whole pixels a frame to
// the side, and how often the king was hit.
using Cell = std::tuple<int, int, int, bool, int, int>;
constexpr int kHeroX = 0x0C, kHeroY = 0x0E, kHeroSpeedX = 0x10, kHeroSpeedY = 0x12;
constexpr int kLastThing = 16 * 32, kBehaviour = 2, kState = 0x18, kKing = 14;

Cell cell(const sms::Machine& m) {
    const int x = byte(m, ram::screen_column.first) * 256 - byte(m, ram::scroll_x.first + 1) +
                  (byte(m, ram::scroll_x.first + 1) ? 256 : 0) +
                  byte(m, ram::objects.first + kHeroX);
    const int y = byte(m, ram::objects.first + kHeroY) + byte(m, ram::scroll_y.first);
    return {byte(m, ram::screen_row.first),
            x / 8,
            y / 8,
            byte(m, ram::objects.first + kHeroSpeedY) > 0x7F,
            byte(m, ram::objects.first + kHeroSpeedX),
            byte(m, ram::objects.first + kLastThing + kBehaviour) == kKing
                ? byte(m, ram::objects.first + kLastThing + kState)
                : 0};
}

// Further on is better, and so is earlier. Level 13 runs to the left, level 1 down and then on; in
// the castles any way may be the right one.
int promise(const sms::Machine& m, const Cell& at, int level) {
    const int x = std::get<1>(at) * 8;
    const int row = std::get<0>(at);
    const int way = level == 13                  ? -x
                    : level == 1                 ? row * 400 + x
                    : level == 11 || level == 16 ? 0
                                                 : x;
    return way - int(m.frames);
}

void print_way(const std::vector<Node>& nodes, int last) {
    std::vector<uint8_t> moves;
    for (int i = last; nodes[i].before >= 0; i = nodes[i].before)
        moves.insert(moves.begin(), nodes[i].move);
    static constexpr const char* kNames[] = {"up", "down", "left", "right", "a", "b"};
    const uint64_t start = nodes[0].machine.frames;
    for (int bit = 0; bit < 6; bit++) {
        for (size_t i = 0; i < moves.size(); i++) {
            if (!(moves[i] >> bit & 1)) continue;
            size_t end = i + 1;
            if (bit < 4) {  // buttons are tapped anew in each move
                while (end < moves.size() && moves[end] >> bit & 1) end++;
            }
            std::printf("%llu:%s*%zu ", (unsigned long long)(start + i * kFramesAMove), kNames[bit],
                        bit < 4 ? (end - i) * kFramesAMove : size_t(kFramesAMove / 2));
            i = end - 1;
        }
    }
    std::printf("\n");
}

}  // namespace

int main(int argc, char** argv) {
    if (argc < 3) {
        std::fprintf(stderr, "usage: find_way IMAGE LEVEL [MOST_SECONDS]\n");
        return 2;
    }
    const int level = std::atoi(argv[2]);
    const int most_seconds = argc > 3 ? std::atoi(argv[3]) : 60;
    std::ifstream file(argv[1], std::ios::binary);
    static sms::Machine machine;
    if (!machine.load_rom({std::istreambuf_iterator<char>(file), {}})) return 2;
    machine.runner = sms::run_interpreter;
    machine.no_video = true;
    machine.reset();
    while (machine.frames < 640) {
        machine.pad1 = machine.frames == 200 || machine.frames == 400 ? kJump : 0;
        if (machine.frames == 201) machine.ram[ram::level.first & 0x1FFF] = uint8_t(level);
        machine.run_frame();
    }

    std::vector<Node> nodes{{take(machine), -1, 0}};
    std::set<Cell> seen{cell(machine)};
    std::priority_queue<std::pair<int, int>> open;
    open.push({promise(machine, cell(machine), level), 0});
    const auto began = std::chrono::steady_clock::now();
    Cell furthest = cell(machine);
    int furthest_node = 0;
    while (!open.empty()) {
        if (std::chrono::steady_clock::now() - began > std::chrono::seconds(most_seconds)) break;
        const int from = open.top().second;
        open.pop();
        for (const uint8_t move : kMoves) {
            put(nodes[from].machine, machine);
            for (int i = 0; i < kFramesAMove; i++) {
                machine.pad1 = i < kFramesAMove / 2 ? move : move & ~(kJump | kPunch);
                machine.run_frame();
            }
            // Somebody talks: he would go on after a press, but a way with a stop in it is a poor
            // script. Only who stands at the end of the level is heard out.
            const bool talked = byte(machine, ram::mode.first) == kMessage;
            while (byte(machine, ram::mode.first) == kMessage) {
                machine.pad1 = machine.frames / 8 % 2 ? kJump : 0;
                machine.run_frame();
            }
            const int mode = byte(machine, ram::mode.first);
            if (mode == kLevelLeft) {
                nodes.push_back({take(machine), from, move});
                std::printf("level %d: frame %llu, %zu places\n", level,
                            (unsigned long long)machine.frames, nodes.size());
                print_way(nodes, int(nodes.size()) - 1);
                return 0;
            }
            const Cell at = cell(machine);
            if (mode != kLevelRuns || talked || !seen.insert(at).second) continue;
            nodes.push_back({take(machine), from, move});
            if (at > furthest) {
                furthest = at;
                furthest_node = int(nodes.size()) - 1;
            }
            open.push({promise(machine, at, level), int(nodes.size()) - 1});
        }
    }
    std::printf("level %d: NO WAY among %zu places; furthest: row %d, x %d, y %d\n", level,
                nodes.size(), std::get<0>(furthest), std::get<1>(furthest) * 8,
                std::get<2>(furthest) * 8);
    print_way(nodes, furthest_node);
    return 1;
}
