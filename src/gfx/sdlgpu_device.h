// sdlgpu_device.h: the device on SDL's GPU API (Vulkan, Metal and whatever else SDL drives).
#pragma once

#include <string>

#include "gfx/device.h"

namespace gfx {

// Whether this program was built with the device.
bool have_sdlgpu();

// `window` is the SDL_Window to show pictures in; null makes a device that only draws into
// textures. `driver` names one of SDL's GPU drivers; null or empty leaves the choice to SDL.
// Returns null if there is no usable GPU, with the reason in *err (which may be null).
Device* make_sdlgpu_device(void* window, const char* driver, bool vsync, std::string* err);

}  // namespace gfx
