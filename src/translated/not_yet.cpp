// Stands in for the routine engine and the patches, which are being written: no routine runs, and
// the patches' hooks do nothing.
#include <cstring>

#include "translated/block_runtime.h"
#include "translated/engine.h"
#include "translated/patches.h"

namespace engine {

uint64_t g_clock = 0;
int32_t g_lines = 0;
Stats stats;
uint8_t patch_on[kPatchCount] = {};

bool Ctx::stop() {
    return true;
}
bool Ctx::call_to(uint16_t, uint16_t, uint16_t) {
    return true;
}
void Ctx::jump_to(uint16_t, uint16_t) {}

void configure(const char*) {}
void configure_from_env() {}
bool any_enabled() {
    return false;
}
void init(size_t) {}
const Override* at(int, uint16_t) {
    return nullptr;
}
void run(sms::Machine& machine, uint64_t target) {
    rt::run_rec(machine, target);
}
void run_verify(sms::Machine& machine, uint64_t target) {
    rt::run_rec(machine, target);
}

void configure_patches(const char*) {}
void configure_patches_from_env() {}
bool patches_chosen() {
    return false;
}
bool set_patch(const char* name, bool on) {
    for (int i = 0; i < kPatchCount; i++) {
        if (std::strcmp(kPatchNames[i], name) == 0) {
            patch_on[i] = on;
            return true;
        }
    }
    return false;
}
void hooks_trial_begin() {}
void hooks_trial_end(bool) {}

namespace hooks {
int boat_dive_width = 0, boat_dive_below = 16, spawn_window = 64;
void spawn_reset() {}
bool spawn_busy() {
    return false;
}
void boatdive(Ctx&, const PatchSite&) {}
void boatdive_list(Ctx&, const PatchSite&) {}
void coins_asked(Ctx&, const PatchSite&) {}
void coins_engine(Ctx&, const PatchSite&) {}
void flamebehind(Ctx&, const PatchSite&) {}
void flamescroll(Ctx&, const PatchSite&) {}
void interpret(Ctx&, const PatchSite&) {}
void msgtext_opening(Ctx&, const PatchSite&) {}
void msgtext_wrote(Ctx&, const PatchSite&) {}
void observe_clear(Ctx&, const PatchSite&) {}
void observe_spawn(Ctx&, const PatchSite&) {}
void shaftcam(Ctx&, const PatchSite&) {}
void shaftcam_line(Ctx&, const PatchSite&) {}
void spawn_after(Ctx&, const PatchSite&) {}
void spawn_before(Ctx&, const PatchSite&) {}
void spawn_tail(Ctx&, const PatchSite&) {}
}  // namespace hooks

}  // namespace engine
