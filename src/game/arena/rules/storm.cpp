// The lowland's storm: a cloud drifts across the arena, halts now and then, and strikes downwards.

#include "game/arena/picture/patterns.h"
#include "game/arena/rules/rules.h"
#include "game/arena/sound.h"

namespace game::arena {
namespace {

using Phase = Storm::Phase;

void enter(Storm& storm, Phase phase, int timer) {
    storm.phase = phase;
    storm.timer = timer;
}

void send_cloud(Arena& arena) {
    Storm& storm = arena.storm;
    const bool from_left = arena.rand_below(2) == 1;
    storm.x = from_left ? -28 : 260;
    storm.vx = 0.6f * sign_if(from_left);
    storm.y = float(10 + arena.rand_below(12));
    storm.strikes = 0;
    enter(storm, Phase::Drifting, 60 + arena.rand_below(90));
}

void drift(Arena& arena) {
    Storm& storm = arena.storm;
    storm.x += storm.vx;
    if (storm.x < -32 || storm.x > 264) {
        enter(storm, Phase::NoCloud, 420 + arena.rand_below(480));
    } else if (runs_out(storm.timer) && storm.x > 8 && storm.x < 224) {
        enter(storm, Phase::Charging, 24);
    }
}

void start_bolt(Arena& arena) {
    constexpr int kLongest = 22;
    Storm& storm = arena.storm;
    int tiles = 0;
    for (; tiles < kLongest; tiles++) {
        const float y = storm.bolt_top() + tile_top(tiles);
        if (y >= tile_top(kMapRows) || arena.solid_at(storm.bolt_x(), y + 4)) break;
    }
    storm.bolt_length = std::max(tiles, 1);
    storm.bolt_drawn = 0;
    enter(storm, Phase::Striking, 0);
    arena.sound(sfx::kLightning);
    arena.log("the storm strikes at %.0f, %d tiles down", storm.bolt_x(), storm.bolt_length);
}

void advance(Arena& arena) {
    Storm& storm = arena.storm;
    switch (storm.phase) {
        case Phase::NoCloud:
            if (runs_out(storm.timer)) send_cloud(arena);
            break;
        case Phase::Drifting: drift(arena); break;
        case Phase::Charging:
            if (runs_out(storm.timer)) start_bolt(arena);
            break;
        case Phase::Striking:
            if (every(2, storm.timer) && ++storm.bolt_drawn >= storm.bolt_length) {
                enter(storm, Phase::BoltShown, 20);
            }
            break;
        case Phase::BoltShown:
            if (!runs_out(storm.timer)) break;
            storm.bolt_drawn = 0;
            storm.strikes++;
            enter(storm, Phase::Drifting, 90 + arena.rand_below(120));
            break;
    }
}

bool reaches(const Storm& storm, const Fighter& f) {
    const float head = f.y - 22;
    const bool in_bolt = storm.bolt_drawn > 0 && std::abs(f.x - storm.bolt_x()) < 8 &&
                         f.y > storm.bolt_top() &&
                         head < storm.bolt_top() + tile_top(storm.bolt_drawn);
    const bool in_cloud =
        f.x > storm.x - 4 && f.x < storm.x + 28 && f.y > storm.y + 2 && head < storm.y + 14;
    return in_bolt || in_cloud;
}

}  // namespace

void Arena::storm_begin(sms::Machine& machine) {
    if (!load_storm(*this, machine.vdp)) return;
    storm.on = true;
    enter(storm, Phase::NoCloud, 240 + rand_below(240));
    log_setup("Tarpo Lowland's storm");
}

void Arena::storm_step() {
    if (!storm.on || end_timer > 0) return;
    advance(*this);
    if (!storm.has_cloud()) return;
    for (int player = 0; player < kSeats; player++) {
        const Fighter& f = fighters[player];
        if (!f.in_round() || f.hurt > 0 || !reaches(storm, f)) continue;
        if (!f.protected_from_harm()) log("P%d is struck by the lightning", player + 1);
        hurt_by(*this, "lightning", player, storm.bolt_x());
    }
}

}  // namespace game::arena
