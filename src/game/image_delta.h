// image_delta.h: the difference between two images of the same size, for rewind.
//
// A delta is a list of runs: how many equal bytes to skip, how many bytes follow, and those bytes
// as the XOR of both images. Applied to either image it therefore gives the other. Both counts are
// stored 7 bits to a byte, the lowest bits first.
#pragma once

#include <cstdint>
#include <vector>

namespace game {

// `out` is emptied first; its memory is used again.
void encode_delta(const std::vector<uint8_t>& older, const std::vector<uint8_t>& newer,
                  std::vector<uint8_t>& out);
void apply_delta(const std::vector<uint8_t>& delta, std::vector<uint8_t>& image);

}  // namespace game
