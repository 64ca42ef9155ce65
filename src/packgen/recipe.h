// recipe.h: make() with jobs, switches and known tiles of the caller's choice, for tests and tools.
#pragma once

#include "packgen/capture/jobs.h"
#include "packgen/capture/known_tiles.h"
#include "packgen/packgen.h"
#include "packgen/switches.h"

namespace packgen {

struct Recipe {
    std::vector<Job> jobs = make16_jobs();
    Switches switches{};
    KnownTiles known{};
};

bool make_from(const Recipe& recipe, const std::vector<uint8_t>& rom, const std::string& path,
               Progress& progress, const Options& options, std::string* error);

}  // namespace packgen
