// engine.h: runs whole translated routines of the game, on trial.
//
// A routine runs its loops and calls in one go, even past the end of the scan line. The engine
// therefore saves the machine first, and keeps the result only if neither an interrupt nor the
// frame's end fell due meanwhile. Otherwise it puts everything back and lets the blocks run the
// same code. The engine is off unless TB_ENGINE names routines. Routines call it through
// engine::Ctx (generated.h).
//
// With TB_ENGINE_CHECK set as well, every call is compared with the original code, unless an
// interrupt or the frame's end falls due meanwhile. The program then reports the differences as
// they come, and a summary at its end. With TB_ENGINE_REPORT it also reports at its end how often
// the routines' results were kept.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>

#include "translated/generated.h"

namespace engine {

// Chooses the routines that run: all of them ("1", "on" or "all"), those with the labels in a
// comma-separated list, or none (null).
void configure(const char* choice);
void configure_from_env();  // takes TB_ENGINE's choice, unless configure() was called before
bool any_enabled();

// Call it for every ROM that is loaded, after rt::init().
void init(size_t rom_size);

// The enabled routine that begins at these two addresses, or null.
const Override* at(int linear, uint16_t address);

struct Stats {
    uint64_t kept = 0;
    uint64_t put_back = 0;
    uint64_t retired = 0;  // routines given up, since no trial of them succeeded
};
extern Stats stats;  // counts since the program started

// The engine's two runners (sms::Runner). run_verify() runs both the original code and the routine
// from the same state, compares all that they changed, and goes on with the original's result.
void run(sms::Machine& machine, uint64_t target_cycles);
void run_verify(sms::Machine& machine, uint64_t target_cycles);

uint64_t verify_report(FILE* file);  // returns the number of mismatches
void print_stats(FILE* file);

}  // namespace engine
