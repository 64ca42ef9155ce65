// reports.h: what the arena can report to developers. The functions check their switches
// (switches.h) themselves, and none changes the course of a match.
#pragma once

#include <cstdint>
#include <vector>

#include "game/arena/arena.h"

namespace game::arena {

// --- about a level, at its set-up ---
struct SortedSpots {
    std::vector<Spot> kept;
    std::vector<Spot> trapped;
    std::vector<Spot> shut_in;
};
void dump_solid(const Arena& arena);
void check_edges(const Arena& arena, const sms::Vdp& vdp);  // ground that is drawn but not solid
void explain_trapped_spot(const Arena& arena, Spot spot, bool spikes_above);
void report_spots(const Arena& arena, const SortedSpots& sorted);

// --- about fighters that tremble, are stuck, or sink into blocks ---
void note_jitter(const Arena& arena, Fighter& fighter);
void check_move(Arena& arena, int player, uint8_t pad, Spot before);
void trace_turn(const Arena& arena, int player, uint8_t pad);
void log_drawing(const Arena& arena, int player, float move_x, size_t pose);

// --- about a round ---
void check_enemies(const Arena& arena);
void note_activity(Arena& arena);
void report_activity(Arena& arena);

}  // namespace game::arena
