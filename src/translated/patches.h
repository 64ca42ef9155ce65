// patches.h: small changes to what the game does, switched on and off by name.
//
// The translated code calls a hook (generated.h) at each patch's places while the patch is on. The
// interpreter knows no patches, so nothing here works in a game that is only interpreted.
#pragma once

#include <cstdint>

#include "translated/generated.h"

namespace engine {

// Switches all patches as TB_PATCH says ("1", "all" or names parted by commas). While the variable
// is unset the program chooses for itself, and patches_chosen() is false.
void configure_patches(const char* choice);
void configure_patches_from_env();
bool patches_chosen();

bool set_patch(const char* name, bool on);  // false when there is no patch of that name

// The routine engine brackets every trial with these, so that what the patches noted in a trial
// that is put back counts for nothing.
void hooks_trial_begin();
void hooks_trial_end(bool kept);

namespace hooks {

// Set by whoever wants the patch to act: the generated runs and the application.
extern int boat_dive_width;  // 0: leave the boat's dive as it is
extern int boat_dive_below;
extern int spawn_window;  // how many pixels before a screen's edge its enemies are loaded

void spawn_reset();  // forget early enemies: the game was reset or another state was loaded
bool spawn_busy();   // an early load is still waiting for its boundary: keep the patch on

}  // namespace hooks
}  // namespace engine
