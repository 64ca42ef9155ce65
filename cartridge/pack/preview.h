// preview.h: draws levels and screens as picture files, to look at without starting the game. The
// files are PPM, which most picture programs read.
#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "level.h"
#include "palette.h"
#include "screen.h"

namespace pack {

void draw_levels(const std::vector<Level>& levels, const std::map<std::string, Theme>& themes,
                 const Palettes& palettes, const std::filesystem::path& folder);

void draw_screens(const std::vector<StillScreen>& screens, const Palettes& palettes,
                  const std::filesystem::path& folder);

}  // namespace pack
