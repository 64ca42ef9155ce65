// arena.h: the battle mode for four players, as the game object and the menus see it.
//
// For now a do-nothing neighbour: begin() never starts a match (arena.cpp), so `active` stays
// false. The real match takes this folder over and keeps these names: the lobby writes the
// settings, and the game object copies the rest into the picture and the HUD on every frame of a
// match.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "render/scene/frame.h"

namespace sms {
struct Machine;
}

namespace game::arena {

enum class Who : uint8_t { nobody = 0, human = 1, cpu = 2 };

struct Fighter {
    Who who = Who::nobody;
    float x = 0;  // the middle of the body, in console pixels
    float y = 0;  // the feet
    int lives = 0;
    int out = 0;  // above 0 while knocked out and waiting to come back
};

struct Arena {
    // --- settings, written before a match ---
    int lives = 5;
    bool shake = true;
    bool enemies = false;
    int wins_needed = 20;
    int cpu_level = 1;    // 0 easy, 1 normal, 2 hard
    int seconds = 0;      // a round's time limit; 0: none
    int stage = 0;        // index into kStageNames
    int teams = 0;        // 0 none, 1 P1+P2, 2 P1+P3, 3 P1+P4 against the others
    bool narrow = false;  // made for the console's own 256 pixels only

    // --- the match ---
    bool active = false;
    bool leave = false;  // "End" was chosen: back to the title
    int round = 0;       // grows with every round set up
    int round_winner = -1;
    int end_timer = 0;    // above 0 while a round's result is shown
    int countdown = 0;    // frames before a round starts
    int time_left = 0;    // frames left of a round with a time limit
    int sudden_left = 0;  // frames left of the last seconds of a round without one
    std::array<Fighter, 4> fighters;
    std::array<int, 4> wins = {};
    std::vector<render::Frame::Sprite> sprites;

    // Per sprite pattern: which pixels show a flashing suit, and in which palette entry.
    struct Flash {
        std::array<uint64_t, 256> mask = {};
        std::array<uint8_t, 256> entry = {};
    } flash;

    int glove_fill = 3;  // the glove's two palette entries
    int glove_edge = 6;
    std::array<int, 3> food_offsets = {4, 2, 10};  // x offsets of the food item's three tiles

    // --- the results screen ---
    bool results = false;
    int cursor = 0;
    int results_frames = 0;
    int winner = -1;
    std::array<std::array<uint32_t, 24 * 32>, 4> portraits = {};

    static const std::array<const char*, 9> kStageNames;

    // Sets up the first round and puts its ROM image and sound runner into the machine.
    bool begin(sms::Machine& machine, const std::vector<uint8_t>& rom, uint32_t seed,
               const Who* who, std::string* err);
    void step(sms::Machine& machine, const uint8_t pads[4]);

    std::vector<std::string> hud() const;
    const uint8_t* own16(int pattern) const;
    std::string winner_text(int winner) const;
    std::string clock() const;
    std::string stat_line(int seat, int falls) const;
    std::string title(int seat) const;
    uint8_t suit_colour(const sms::Machine& machine, int seat) const;
};

}  // namespace game::arena
