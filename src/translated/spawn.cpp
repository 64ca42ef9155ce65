// The spawn patch: enemies stand in the widened picture before the game would load them.
//
// The game loads the enemies of a screen when its boundary is reached. Shortly before that, this
// patch has the game's own loader run for the coming screen (an early load). At the boundary the
// game loads the screen itself: the early enemies are then held aside, the loader makes fresh
// copies into free slots, and the early ones take the copies' places and go on as they were.
//
//   spawn_before   at the loader's entry: begins one or the other
//   spawn_tail     inside the loader, where it has found the list
//   spawn_after    once the loader is done: finishes what spawn_before began
#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <optional>
#include <span>
#include <string>
#include <utility>

#include "base/env.h"
#include "console/machine.h"
#include "console/z80_ops.h"
#include "game_data/ram.h"
#include "translated/patch_state.h"
#include "translated/patches.h"

namespace engine::hooks {

int spawn_window = 64;

namespace {

namespace ram = game::ram;

constexpr uint16_t kUsualLoader = 0x6F48;  // the only one that the patch understands
constexpr uint8_t kLoadNow = 0x80;
constexpr uint8_t kFromRight = 0xFF, kFromLeft = 0x01;  // where a new enemy waits: its kSide

// Fields of an enemy's slot.
enum Field { kType, kFlags, kData = 3, kSide = 9, kAboveBelow, kXFraction, kX, kY = 0x0E };
constexpr Field kWhatLoaderFills[] = {kType, kData, kSide, kAboveBelow, kXFraction, kX, kY};

// A flame circles around a point that it keeps in fields of its own.
constexpr uint8_t kFlame = 0x3D;
constexpr uint8_t kFlameLit = 0x01;  // in kFlags, once the fields below hold
constexpr int kFlameX = 0x1F, kFlameXFraction = 3, kFlameY = 0x1E;
constexpr int kFlameSide = 0x1A, kFlameBusy = 0x19;
constexpr int kFlameHold = 0x1B;  // two bytes

struct Switches {
    bool debug = [] {
        const std::optional<std::string> text = env_text("TB_SPAWN_DEBUG");
        return text && !text->empty() && text->front() != '0';
    }();
    bool hold_flames = !env_is_set("TB_SPAWN_FLAME_HOLD_OLD");
    bool match_flames = !env_is_set("TB_SPAWN_FLAME_OLD");
    bool leave_scenery = !env_is_set("TB_SPAWN_SCENE_OLD");
};

const Switches& switches() {
    static const Switches values;
    return values;
}

SpawnState& state() {
    return patch_state.spawn;
}

// ---- Slots

uint16_t field(int slot, int offset) {
    return static_cast<uint16_t>(ram::kEnemySlots + slot * sizeof(EnemySlot) + offset);
}
uint8_t get(int slot, int offset) {
    return z80_read(field(slot, offset));
}
void set(int slot, int offset, uint8_t value) {
    z80_write(field(slot, offset), value);
}

EnemySlot read_slot(int slot) {
    EnemySlot bytes;
    for (size_t i = 0; i < bytes.size(); i++) bytes[i] = get(slot, static_cast<int>(i));
    return bytes;
}
void write_slot(int slot, const EnemySlot& bytes) {
    for (size_t i = 0; i < bytes.size(); i++) set(slot, static_cast<int>(i), bytes[i]);
}

bool is_lit_flame(int slot) {
    return get(slot, kType) == kFlame && (get(slot, kFlags) & kFlameLit);
}
uint16_t flame_x(int slot) {
    return static_cast<uint16_t>(get(slot, kFlameX) << 8 | get(slot, kFlameXFraction));
}
void set_flame_x(int slot, uint16_t x) {
    set(slot, kFlameX, static_cast<uint8_t>(x >> 8));
    set(slot, kFlameXFraction, static_cast<uint8_t>(x));
}
void hold_flame(int slot) {
    set(slot, kFlameHold, 0xFE);
    set(slot, kFlameHold + 1, 1);
}

int spawn_free_slots() {
    int free = 0;
    for (int slot = 0; slot < kEnemySlots; slot++) free += get(slot, kType) == 0;
    return free;
}

// ---- Messages

void log(const sms::Machine& machine, int screen, const char* text, int a, int b) {
    if (!switches().debug) return;
    const uint16_t scroll = z80_read16(ram::kScrollX);
    std::fprintf(stderr,
                 "spawn: frame %llu screen %d %s %d %d (scroll %02x.%02x, C0B7 %02x, acc %04x)\n",
                 static_cast<unsigned long long>(machine.frames), screen, text, a, b, scroll >> 8,
                 scroll & 0xFF, z80_read(ram::kColumnCounter), z80_read16(ram::kToColumn));
}

// The same screen would give the same message in every frame.
void log_once(const sms::Machine& machine, int screen, uint64_t& counter, const char* text, int a,
              int b) {
    if (state().last_logged_screen == screen) return;
    state().last_logged_screen = screen;
    counter++;
    log(machine, screen, text, a, b);
}

// ---- Lists

// Where the loader would put the entry now, in 1/256 pixels.
uint16_t place_of(const EnemyList::Entry& entry) {
    const uint8_t whole = z80_read(ram::kScrollX + 1) + entry.x - z80_read(ram::kListXOffset);
    return static_cast<uint16_t>(whole << 8 | z80_read(ram::kScrollX));
}

void dump(const EnemyList& list) {
    if (!switches().debug) return;
    for (int i = 0; i < list.count; i++) {
        const EnemyList::Entry& entry = list.entries[i];
        std::fprintf(stderr, "  entry %02x y %02x x %02x data %02x: now %04x\n", entry.type,
                     entry.y, entry.x, entry.data, place_of(entry));
    }
    for (int slot = 0; slot < kEnemySlots; slot++) {
        std::fprintf(stderr, "  slot %d:", slot + 7);
        for (const uint8_t byte : read_slot(slot)) std::fprintf(stderr, " %02x", byte);
        std::fputc('\n', stderr);
    }
}

EnemyList spawn_list(int screen) {
    constexpr int kMostSpecial = 8;
    uint16_t at = z80_read16(z80_read16(ram::kListTable) + (2 * screen & 0xFF));
    EnemyList list;
    for (int special = 0; z80_read(at) & 0x80; special++) {
        const uint8_t head = z80_read(at);
        const bool octopus_arm = !(head & 1) && (head & 2);
        if (octopus_arm || special == kMostSpecial) {
            list.left_to_game = 1;
            return list;
        }
        at += (head & 1) || (head & 4) ? 5 : 2 + z80_read(at + 1);
        list.after_special = 1;
    }
    list.plain_group = at;
    list.count = std::min<int>(z80_read(at++), kMostEntries);
    for (int i = 0; i < list.count; i++, at += 4) {
        list.entries[i] = {z80_read(at), z80_read(at + 1), z80_read(at + 2), z80_read(at + 3)};
    }
    return list;
}

// These belong to a place rather than live there, and look wrong when they wait beside it.
bool spawn_scenery(uint8_t type) {
    constexpr uint8_t kScenery[] = {0x0D, 0x0E, 0x0F, 0x10, 0x14, 0x15, 0x16, 0x17, 0x19,
                                    0x1C, 0x1D, 0x1E, 0x1F, 0x43, 0x45, 0x46, 0x47, 0x48,
                                    0x49, 0x4B, 0x4C, 0x50, 0x51, 0x52, 0x53, 0x61, 0x63};
    return switches().leave_scenery && std::ranges::find(kScenery, type) != std::end(kScenery);
}

// ---- Which slot holds which entry

using Slots = std::array<int8_t, kMostEntries>;  // -1: none

// The slot is exactly what the loader makes of the entry now.
bool spawn_fresh(int slot, const EnemyList::Entry& entry, uint8_t direction) {
    const uint16_t x = place_of(entry);
    return get(slot, kType) == entry.type && get(slot, kY) == entry.y &&
           get(slot, kData) == entry.data && get(slot, kX) == x >> 8 &&
           get(slot, kXFraction) == (x & 0xFF) && get(slot, kSide) == direction &&
           get(slot, kAboveBelow) == 0;
}

// A flame's data byte is gone once it is lit, and it has circled since.
bool is_flame_of(int slot, const EnemyList::Entry& entry, uint8_t direction) {
    const uint16_t apart = flame_x(slot) - place_of(entry) + 0x200;
    return entry.type == kFlame && is_lit_flame(slot) && get(slot, kFlameY) == entry.y &&
           get(slot, kFlameSide) == direction && get(slot, kFlameBusy) == 0 && apart <= 0x400;
}

// The early load is still that of this screen.
bool spawn_same(const sms::Machine& machine, int screen, int count, uint8_t direction) {
    const EarlyLoad& early = state().early;
    return early.active && early.screen == screen && early.list.count == count &&
           early.frame <= machine.frames && early.level == z80_read(ram::kLevel) &&
           early.direction == direction;
}

// An early enemy may have moved since, or changed into something else on its side of the boundary.
bool is_still_there(const EarlyLoad::Enemy& enemy) {
    if (enemy.slot < 0 || (get(enemy.slot, kType) & 0x7F) == 0) return false;
    return get(enemy.slot, kType) == enemy.type || get(enemy.slot, kSide) != 0;
}

// Finds the slots of the entries, each slot once; returns how many have one. `early` may be null.
int spawn_match(const EnemyList& list, uint8_t direction, const EarlyLoad* early, Slots& slots) {
    std::array<bool, kEnemySlots> used{};
    int found = 0;
    slots.fill(-1);
    const auto take = [&](int entry, int slot) {
        slots[entry] = static_cast<int8_t>(slot);
        used[slot] = true;
        found++;
    };
    const auto take_first = [&](auto fits) {
        for (int i = 0; i < list.count; i++) {
            for (int slot = 0; slot < kEnemySlots && slots[i] < 0; slot++) {
                if (!used[slot] && fits(slot, list.entries[i], direction)) take(i, slot);
            }
        }
    };
    for (int i = 0; early && i < list.count; i++) {
        const EarlyLoad::Enemy& enemy = early->enemies[i];
        if (is_still_there(enemy) && !used[enemy.slot]) take(i, enemy.slot);
    }
    take_first(spawn_fresh);
    if (switches().match_flames) take_first(is_flame_of);
    return found;
}

// ---- Before the boundary

// How far away the boundary is, in 1/256 pixels; nothing when it is beyond the window or when no
// screen follows.
std::optional<uint32_t> distance_to_boundary(uint8_t direction, int window_px) {
    const uint32_t window = static_cast<uint32_t>(window_px) << 8;
    const uint32_t to_column = z80_read16(ram::kToColumn) & 0x7FF;
    const uint16_t column = z80_read16(ram::kTileColumn);
    constexpr uint16_t kLastTileColumn = 0xF80, kTileColumnStep = 0x80;
    if (direction == kFromLeft) {
        const uint32_t distance = (column & kLastTileColumn) * 16 - to_column + 0x800;
        if (distance > window || z80_read(ram::kScreenColumn) == 0) return std::nullopt;
        return distance;
    }
    const int columns = ((256 - z80_read(ram::kColumnCounter)) & 0xFF) >> 1 & 0x1F;
    const uint32_t distance = to_column + columns * 0x800 + 1;
    if (distance > window) return std::nullopt;
    int screen = z80_read(ram::kScreenColumn), offset = column;
    for (int i = 0; i <= columns; i++) {
        if (offset < kLastTileColumn) {
            offset += kTileColumnStep;
        } else {
            offset = 0;
            if (++screen >= z80_read(ram::kLastColumn)) return std::nullopt;
        }
    }
    return distance;
}

// The screen that the camera moves towards.
struct Ahead {
    uint8_t direction;
    int screen;
    uint32_t distance;
};

std::optional<Ahead> screen_ahead(uint8_t screen_byte, uint8_t flags, int window_px) {
    const bool left = flags & ram::kGoesLeft, right = flags & ram::kGoesRight;
    if (z80_read(ram::kNoEarlyWork) != 0 || window_px <= 0 || (flags & 0x83) || left == right)
        return std::nullopt;
    const uint8_t direction = right ? kFromRight : kFromLeft;
    const int screen = right ? screen_byte + 1 : screen_byte - 1;
    if (screen < 0 || screen > 0x7F) return std::nullopt;
    const std::optional<uint32_t> distance = distance_to_boundary(direction, window_px);
    if (!distance) return std::nullopt;
    return Ahead{direction, screen, *distance};
}

// Whether the entry's place lies beyond the screen's edge already, so that nobody sees it appear.
// It tells a screen's own enemies, too, from equal ones of the screen before.
bool is_beyond_edge(const EnemyList::Entry& entry, uint8_t direction, uint32_t distance) {
    const uint32_t x = place_of(entry);
    return direction == kFromRight ? x >= distance + 0x500 : x + distance <= 0xFAFF;
}

// Some enemies don't wait for the boundary. Who came in and was beaten, or left again, must not
// come early once more, or they would never end while the hero stands still.
void note_met() {
    for (EarlyLoad::Enemy& enemy : state().early.enemies) {
        if (is_still_there(enemy) && get(enemy.slot, kSide) == 0) enemy.met = 1;
    }
}

// The game puts flames out that are far from its screen: keeps those burning that came early.
void hold_flames(const sms::Machine& machine, int screen) {
    if (!switches().hold_flames || screen == 0x7F) return;
    const EnemyList list = spawn_list(screen + 1);
    const bool same = spawn_same(machine, screen + 1, list.count, kFromRight);
    Slots slots;
    spawn_match(list, kFromRight, same ? &state().early : nullptr, slots);
    for (int i = 0; i < list.count; i++) {
        if (slots[i] >= 0 && list.entries[i].type == kFlame && is_lit_flame(slots[i])) {
            hold_flame(slots[i]);
        }
    }
}

// Those that stand there already belong to the new early load.
void adopt_enemies(const Slots& slots, uint32_t distance) {
    EarlyLoad& early = state().early;
    for (int i = 0; i < early.list.count; i++) {
        EarlyLoad::Enemy& enemy = early.enemies[i];
        if (slots[i] < 0 || enemy.slot >= 0) continue;
        if (!is_beyond_edge(early.list.entries[i], early.direction, distance)) continue;
        enemy = {.slot = slots[i], .type = get(slots[i], kType), .held = read_slot(slots[i])};
        enemy.held[kType] = 0;
    }
}

void look_ahead(const sms::Machine& machine, uint8_t screen_byte, uint8_t flags) {
    SpawnState& s = state();
    EarlyLoad& early = s.early;
    const int awaited = early.direction == kFromRight ? screen_byte + 1 : screen_byte - 1;
    if (early.screen != awaited || early.level != z80_read(ram::kLevel)) early.active = 0;
    if (early.active) note_met();
    hold_flames(machine, screen_byte);

    const std::optional<Ahead> ahead = screen_ahead(screen_byte, flags, spawn_window);
    if (!ahead) return;
    const uint8_t direction = ahead->direction;
    const int screen = ahead->screen;

    const EnemyList list = spawn_list(screen);
    if (list.left_to_game) {
        return log_once(machine, screen, s.stats.octopus_screens,
                        "the octopus's arms: left to the game", 0, 0);
    }
    Slots slots;
    const bool same = spawn_same(machine, screen, list.count, direction);
    spawn_match(list, direction, same ? &early : nullptr, slots);
    EnemyLoad load = {.kind = EnemyLoad::kEarly,
                      .direction = direction,
                      .screen_byte = screen_byte,
                      .start_at_group = list.after_special,
                      .screen = screen,
                      .list = list};
    int wanted = 0;
    for (int i = 0; i < list.count; i++) {
        const EnemyList::Entry& entry = list.entries[i];
        const bool met = same && early.enemies[i].met;
        load.wanted[i] = slots[i] < 0 && !met &&
                         is_beyond_edge(entry, direction, ahead->distance) &&
                         !spawn_scenery(entry.type);
        wanted += load.wanted[i];
    }
    if (wanted == 0) return;
    // The loader makes the whole list, wanted or not.
    const int free = spawn_free_slots();
    if (free < list.count) {
        return log_once(machine, screen, s.stats.waited_for_slots, "not enough free slots", free,
                        list.count);
    }

    for (int slot = 0; slot < kEnemySlots; slot++) load.slots[slot] = read_slot(slot);
    if (!same) {
        early = {.active = 1,
                 .level = z80_read(ram::kLevel),
                 .direction = direction,
                 .screen = screen,
                 .frame = machine.frames,
                 .list = list};
    }
    adopt_enemies(slots, ahead->distance);
    z80_write(ram::kScreenByte, static_cast<uint8_t>(screen | kLoadNow));
    s.load = load;
    s.stats.loads++;
    s.stats.after_special += list.after_special;
    log(machine, screen,
        list.after_special ? "early load (the plain group after special ones)" : "early load",
        wanted, static_cast<int>(ahead->distance >> 8));
}

void finish_early_load(const EnemyLoad& load) {
    SpawnState& s = state();
    z80_write(ram::kScreenByte, load.screen_byte);
    std::array<bool, kEnemySlots> taken;
    for (int slot = 0; slot < kEnemySlots; slot++) taken[slot] = load.slots[slot][kType] != 0;
    for (int i = 0; i < load.list.count; i++) {
        const EnemyList::Entry& entry = load.list.entries[i];
        int slot = 0;
        while (slot < kEnemySlots && (taken[slot] || !spawn_fresh(slot, entry, load.direction))) {
            slot++;
        }
        if (slot == kEnemySlots) continue;
        taken[slot] = true;
        if (load.wanted[i]) {
            s.early.enemies[i] = {
                .slot = static_cast<int8_t>(slot), .type = entry.type, .held = load.slots[slot]};
            s.stats.placed_early++;
        } else {
            write_slot(slot, load.slots[slot]);
            s.stats.put_back++;
        }
    }
    dump(load.list);
}

// ---- At the boundary

void prepare_boundary(const sms::Machine& machine, uint8_t screen_byte, uint8_t flags) {
    SpawnState& s = state();
    const int screen = screen_byte & ~kLoadNow;
    const uint8_t direction = flags & ram::kGoesLeft ? kFromLeft : kFromRight;
    const EnemyList list = spawn_list(screen);
    const bool same = spawn_same(machine, screen, list.count, direction);
    const EarlyLoad* early = same ? &s.early : nullptr;
    s.early.active = 0;
    if (list.count == 0 || z80_read(ram::kNoEarlyWork) != 0 || (flags & 0x03)) return;

    EnemyLoad load = {
        .kind = EnemyLoad::kBoundary, .direction = direction, .screen = screen, .list = list};
    const int found = spawn_match(list, direction, early, load.aside_slot);
    std::optional<EnemySlot> free_slot;
    for (int slot = 0; slot < kEnemySlots && !free_slot; slot++) {
        if (get(slot, kType) == 0) free_slot = read_slot(slot);
    }
    for (int i = 0; i < list.count; i++) {
        const int slot = load.aside_slot[i];
        if (slot < 0) continue;
        load.aside[i] = read_slot(slot);
        if (early && early->enemies[i].slot == slot) {
            write_slot(slot, early->enemies[i].held);
        } else if (free_slot) {
            write_slot(slot, *free_slot);
        } else {
            set(slot, kType, 0);
        }
    }
    load.expected = std::min(spawn_free_slots(), list.count);
    s.load = load;
    s.stats.boundaries++;
    if (found > 0) {
        log(machine, screen, "boundary: early ones held aside, the game loads", found, list.count);
    }
}

// The early enemy takes the place of its fresh copy.
void put_back_early(int slot, const EnemySlot& early, bool is_flame) {
    SpawnState& s = state();
    const EnemySlot fresh = read_slot(slot);
    const auto unchanged = [&](Field field) { return fresh[field] == early[field]; };
    s.stats.kept++;
    s.stats.kept_in_place += std::ranges::all_of(kWhatLoaderFills, unchanged);
    write_slot(slot, early);
    if (!is_flame || !switches().hold_flames || !(early[kFlags] & kFlameLit)) return;

    // The flame's centre was moved with the picture; from here on the game counts from the centre
    // that it gives a new one. This frame's scrolling is still to come, and the next frame's is
    // mended when it is known (mend_flames).
    const uint16_t scroll = z80_read16(ram::kScrollStep);
    s.flames[slot] = {.due = 1, .scroll = scroll};
    set_flame_x(slot, static_cast<uint16_t>((fresh[kX] << 8 | fresh[kData]) - scroll));
    set(slot, 4, fresh[4]);
    set(slot, 5, 0x10);
    if (is_lit_flame(slot)) hold_flame(slot);
}

void mend_flames() {
    for (int slot = 0; slot < kEnemySlots; slot++) {
        SpawnState::FlameFix& fix = state().flames[slot];
        if (fix.due && get(slot, kType) == kFlame) {
            set_flame_x(slot, flame_x(slot) + fix.scroll - z80_read16(ram::kScrollStep));
        }
        fix.due = 0;
    }
}

// Enemies that stand there twice would be a fault of this patch: counted, and told when debugging.
void count_doubles(const sms::Machine& machine, const EnemyLoad& load) {
    uint64_t& doubles = state().stats.doubles;
    for (int a = 0; a < kEnemySlots; a++) {
        for (int b = a + 1; b < kEnemySlots && get(a, kType) != 0; b++) {
            const auto equal = [&](Field field) { return get(a, field) == get(b, field); };
            if (!std::ranges::all_of(kWhatLoaderFills, equal)) continue;
            doubles++;
            log(machine, load.screen, "DOUBLE", a + 7, b + 7);
        }
    }
    const std::span entries(load.list.entries.data(), load.list.count);
    for (size_t i = 0; i < entries.size(); i++) {
        const uint8_t type = entries[i].type;
        const auto same = [&](const EnemyList::Entry& entry) { return entry.type == type; };
        if (std::ranges::any_of(entries.first(i), same)) continue;
        int there = 0;
        for (int slot = 0; slot < kEnemySlots; slot++) {
            there += get(slot, kType) == type && get(slot, kSide) == load.direction;
        }
        const int in_list = static_cast<int>(std::ranges::count_if(entries, same));
        if (there <= in_list) continue;
        doubles += there - in_list;
        log(machine, load.screen, "DOUBLE (more of a type off to the right than the screen has)",
            type, there);
    }
}

void finish_boundary(const sms::Machine& machine, const EnemyLoad& load) {
    SpawnStats& stats = state().stats;
    std::array<bool, kEnemySlots> taken{};
    const auto find_fresh = [&](const EnemyList::Entry& entry) {
        for (int slot = 0; slot < kEnemySlots; slot++) {
            if (!taken[slot] && spawn_fresh(slot, entry, load.direction)) return slot;
        }
        return -1;
    };
    int kept = 0, placed = 0;
    for (int i = 0; i < load.list.count; i++) {
        const int slot = load.aside_slot[i];
        if (slot < 0) continue;
        const int fresh = find_fresh(load.list.entries[i]);
        if (fresh < 0) {
            stats.dropped++;
            log(machine, load.screen, "boundary: no slot for the fresh copy: the early one dropped",
                i, 0);
            continue;
        }
        if (fresh != slot) {
            const EnemySlot other = read_slot(slot);
            write_slot(slot, read_slot(fresh));
            write_slot(fresh, other);
        }
        taken[slot] = true;
        put_back_early(slot, load.aside[i], load.list.entries[i].type == kFlame);
        kept++;
    }
    for (int i = 0; i < load.list.count; i++) {
        if (load.aside_slot[i] >= 0) continue;
        const int fresh = find_fresh(load.list.entries[i]);
        if (fresh < 0) continue;
        taken[fresh] = true;
        placed++;
    }
    stats.placed_by_load += placed;
    log(machine, load.screen, "boundary: early ones kept, placed by the load", kept, placed);
    count_doubles(machine, load);
    if (load.expected > kept + placed) {
        stats.missing += load.expected - kept - placed;
        log(machine, load.screen, "MISSING", kept + placed, load.expected);
        dump(load.list);
    }
}

// ---- After a saved state was loaded

// The screen column where an entry of the current screen's list was put. For the list of the screen
// ahead it lies one screen further on.
int home_of(const EnemyList::Entry& entry, const Ahead& ahead) {
    const int to_go = int(ahead.distance >> 8) * (ahead.direction == kFromRight ? 1 : -1);
    return (((place_of(entry) >> 8) - to_go) & 0xFF) + to_go;
}

// The enemy that is most likely the entry's, though he has moved: of its type, near its place, and
// nearer to that than to any place of the current screen's list. -1: none.
int find_wanderer(const EnemyList::Entry& entry, const Ahead& ahead, const EnemyList& current,
                  const Slots& taken) {
    constexpr int kFarthestWalk = 128;
    const int home = home_of(entry, ahead) + (ahead.direction == kFromRight ? 256 : -256);
    int found = -1, nearest = kFarthestWalk;
    for (int slot = 0; slot < kEnemySlots; slot++) {
        if (get(slot, kType) != entry.type || std::ranges::count(taken, slot) > 0) continue;
        const int x = get(slot, kX) - 256 * int8_t(get(slot, kSide));
        const int walked = std::abs(x - home);
        const auto lives_nearer = [&](const EnemyList::Entry& other) {
            return other.type == entry.type && std::abs(x - home_of(other, ahead)) <= walked;
        };
        if (walked >= nearest) continue;
        if (std::ranges::any_of(std::span(current.entries).first(current.count), lives_nearer))
            continue;
        found = slot;
        nearest = walked;
    }
    return found;
}

void find_early_enemies(const sms::Machine& machine) {
    constexpr int kWholeScreen = 256;  // the state may be from a wider picture than today's
    const uint8_t screen_byte = z80_read(ram::kScreenByte);
    if (z80_read16(ram::kLoader) != kUsualLoader) return;
    const std::optional<Ahead> ahead =
        screen_ahead(screen_byte, z80_read(ram::kCameraFlags), kWholeScreen);
    if (!ahead) return;
    const EnemyList list = spawn_list(ahead->screen), current = spawn_list(screen_byte);
    Slots slots;
    spawn_match(list, ahead->direction, nullptr, slots);
    for (int i = 0; i < list.count; i++) {
        if (slots[i] < 0 && !spawn_scenery(list.entries[i].type))
            slots[i] = int8_t(find_wanderer(list.entries[i], *ahead, current, slots));
    }
    state().early = {.active = 1,
                     .level = z80_read(ram::kLevel),
                     .direction = ahead->direction,
                     .screen = ahead->screen,
                     .frame = machine.frames,
                     .list = list};
    adopt_enemies(slots, ahead->distance);
}

void start_once() {
    static const bool started = [] {
        if (env_is_set("TB_SPAWN_W")) spawn_window = static_cast<int>(env_number("TB_SPAWN_W"));
        if (switches().debug) std::atexit([] { spawn_print_stats(stderr); });
        return true;
    }();
    (void)started;
}

}  // namespace

void spawn_before(Ctx& ctx, const PatchSite&) {
    start_once();
    SpawnState& s = state();
    s.load.kind = EnemyLoad::kNone;
    s.load.start_at_group = 0;
    mend_flames();
    if (z80_read16(ram::kLoader) != kUsualLoader) {
        s.early.active = 0;
        return;
    }
    const uint8_t screen_byte = z80_read(ram::kScreenByte), flags = z80_read(ram::kCameraFlags);
    if (screen_byte & kLoadNow) {
        prepare_boundary(*ctx.machine, screen_byte, flags);
    } else {
        look_ahead(*ctx.machine, screen_byte, flags);
    }
}

void spawn_tail(Ctx& ctx, const PatchSite&) {
    EnemyLoad& load = state().load;
    if (!load.start_at_group) return;
    load.start_at_group = 0;
    z80_set_hl(*ctx.cpu, load.list.plain_group);
}

void spawn_after(Ctx& ctx, const PatchSite&) {
    const EnemyLoad load = state().load;
    state().load.kind = EnemyLoad::kNone;
    state().load.start_at_group = 0;
    if (load.kind == EnemyLoad::kEarly) finish_early_load(load);
    if (load.kind == EnemyLoad::kBoundary) finish_boundary(*ctx.machine, load);
}

void spawn_reset() {
    SpawnState& s = state();
    s.early = {};
    s.load = {};
    s.flames = {};
}

bool spawn_busy() {
    const SpawnState& s = state();
    const auto is_early = [](const EarlyLoad::Enemy& enemy) { return enemy.slot >= 0; };
    return s.early.active && std::ranges::any_of(s.early.enemies, is_early);
}

bool spawn_loading() {
    return state().load.kind != EnemyLoad::kNone;
}

void spawn_give_up_loading() {
    EnemyLoad& load = state().load;
    if (load.kind == EnemyLoad::kNone) return;
    if (load.kind == EnemyLoad::kEarly) z80_write(ram::kScreenByte, load.screen_byte);
    load = {};
}

// The lists are read as the game's loader sees them, with their bank in the third slot.
void spawn_state_loaded(sms::Machine& machine) {
    constexpr uint8_t kListBank = 2;
    const uint8_t bank = std::exchange(machine.bank[2], kListBank);
    machine.map();
    find_early_enemies(machine);
    machine.bank[2] = bank;
    machine.map();
}

void spawn_print_stats(FILE* file) {
    const SpawnStats& s = state().stats;
    const auto number = [](uint64_t value) { return static_cast<unsigned long long>(value); };
    std::fprintf(
        file,
        "spawn: window %d px; early: %llu loader runs (%llu after special descriptors), "
        "%llu enemies placed early, %llu put back; waited for slots %llu, octopus screens "
        "%llu; boundaries %llu: %llu enemies there early kept (%llu exactly where the load "
        "put them), %llu placed by the load itself, %llu dropped; doubles %llu, missing "
        "%llu\n",
        spawn_window, number(s.loads), number(s.after_special), number(s.placed_early),
        number(s.put_back), number(s.waited_for_slots), number(s.octopus_screens),
        number(s.boundaries), number(s.kept), number(s.kept_in_place), number(s.placed_by_load),
        number(s.dropped), number(s.doubles), number(s.missing));
}

}  // namespace engine::hooks
