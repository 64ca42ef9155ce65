// cartridge.h: the test cartridge, as the build made it.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

std::string cartridge_path();  // the image that a build without a ROM of its own plays
const std::vector<uint8_t>& cartridge_image();
const std::vector<uint8_t>& second_revision_image();  // the program knows it and refuses it
std::vector<uint8_t> padded_cartridge();              // a copy with room for a made stage
