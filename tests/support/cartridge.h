// cartridge.h: the test cartridge, as the build made it.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

std::string cartridge_path();  // the image that a build without a ROM of its own plays
const std::vector<uint8_t>& cartridge_image();
// The same game with other habits; cartridge/code/habits.inc tells which. What plays the cartridge
// and could lean on a habit should play this one too.
const std::vector<uint8_t>& cartridge_with_other_habits();
const std::vector<uint8_t>& second_revision_image();  // the program knows it and refuses it
std::vector<uint8_t> padded_cartridge();              // a copy with room for a made stage
