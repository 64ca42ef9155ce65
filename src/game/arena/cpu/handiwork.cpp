// Punching things: the trapdoor's button, boxes, and blocks that are in the way or part of a dig.

#include "game/arena/cpu/nav.h"
#include "game/arena/cpu/thought.h"

namespace game::arena::cpu {
namespace {

// Whether a punch at `x` hits a block, at chest or knee height. Skull boxes don't count.
bool block_at(const Thought& t, float x) {
    return can_be_punched(t.arena, x, t.f.y - 14) || can_be_punched(t.arena, x, t.f.y - 6);
}

bool block_ahead(const Thought& t, int direction) {
    return block_at(t, t.f.x + 13 * direction);
}

bool body_ahead(const Thought& t, int direction) {
    return std::ranges::any_of(t.arena.fighters, [&](const Fighter& other) {
        return in_play(other) && direction * (other.x - t.f.x) > 0 && near(other, t.f, 13, 20);
    });
}

// A fighter less than 3 pixels short of its place can already reach the block. From further away it
// has to walk on, or it would take the block for a high one and jump at it for ever. But if another
// fighter is in its way, it would push against that one for ever, so it jumps to get past.
bool should_walk_to(const Thought& t, Point place, int direction) {
    return direction * (place.x - t.f.x) >= 3 && !body_ahead(t, direction);
}

void let_go(Thought& t) {
    t.pad &= ~(button::kSideways | button::kPunch | button::kJump);
}

bool faces_way(const Fighter& f, int direction) {
    return f.facing_right == (direction > 0);
}

// A block that isn't right in front of the fighter is higher up, so the fighter jumps to punch it.
bool punch_next_block(Thought& t) {
    const Fighter& f = t.f;
    const float down = t.dig.punch_at.y - f.y;
    const bool in_place = std::abs(t.dig.punch_at.x - f.x) < 6 && down > -4 && down < 60;
    if (!t.digs || !in_place || f.hurt != 0) return false;
    let_go(t);
    const int direction = -t.dig.approach_side;
    if (faces_way(f, direction) && block_ahead(t, direction)) {
        t.punch_if_released();
    } else if (!faces_way(f, direction) ||
               (f.on_ground && should_walk_to(t, t.dig.punch_at, direction))) {
        press(t.pad, direction);
    } else if (f.on_ground ? down < 4 && f.punch == 0 && std::abs(f.vx) < 0.5f : f.vy < 0) {
        t.pad |= button::kJump;
    }
    return true;
}

// Walks the last few pixels slowly: at a run, the fighter would slide past the place.
bool creep_to_place(Thought& t) {
    const Fighter& f = t.f;
    const Point place = t.digs ? t.dig.punch_at : t.goal;
    const float away = std::abs(place.x - f.x);
    if (!t.may_dig || !f.on_ground || !near(place, f, 24, 2) || away < (t.digs ? 5 : 7)) {
        return false;
    }
    const int stretch = nav_seg_at(t.arena, f.x, f.y);
    if (stretch == kNone || stretch != nav_seg_at(t.arena, place.x, place.y)) return false;
    let_go(t);
    const int direction = toward(f, place.x);
    if (direction * f.vx < 0.75f && away > 4 * f.vx * f.vx + 1) press(t.pad, direction);
    return true;
}

bool punch_box(Thought& t) {
    if (!near(t.goal, t.f, 8, 48)) return false;
    const int direction = -t.mind.punch_side;
    press(t.pad, direction);
    if (block_ahead(t, direction)) {
        t.punch_if_released();
    } else if (t.f.on_ground && std::abs(t.goal.y - t.f.y) < 4 &&
               !should_walk_to(t, t.goal, direction)) {
        t.pad |= button::kJump;
    }
    return true;
}

}  // namespace

bool work_the_button(Thought& t) {
    if (std::abs(t.goal.x - t.f.x) >= 5) return false;
    if (t.aim == Aim::PressButton) {
        press(t.pad, t.button_facing);
        if (faces_way(t.f, t.button_facing)) t.punch_if_released();
        return true;
    }
    if (t.aim != Aim::WatchButton) return false;
    let_go(t);
    t.f.facing_right = t.button_facing > 0;
    return true;
}

bool work_on_box(Thought& t) {
    return t.aim == Aim::Box && (punch_next_block(t) || creep_to_place(t) || punch_box(t));
}

bool clear_the_way(Thought& t) {
    Fighter& f = t.f;
    if (!f.on_ground) {
        const bool can_punch = f.on_foot() && f.hurt == 0;
        if (can_punch && block_ahead(t, right_if(f.facing_right)) && t.one_in(2)) {
            t.pad |= button::kPunch;
        }
        return false;
    }
    const float x = f.x + 14 * right_if(t.dx > 0);
    if (std::abs(t.dx) > 3 && f.on_foot() && block_at(t, x) && t.one_in(2)) {
        f.facing_right = t.dx > 0;
        press(t.pad, 0);
        t.pad |= button::kPunch;
        return true;
    }
    const bool wants_up = t.arena.solid_at(x, f.y - 6) || t.dy < -20;
    if (wants_up && safe_floor(t, x) && t.one_in(6)) t.pad |= button::kJump;
    return false;
}

}  // namespace game::arena::cpu
