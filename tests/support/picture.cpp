#include "support/picture.h"

#include <algorithm>
#include <cstdlib>

#include "base/env.h"
#include "base/png.h"

int largest_difference(const Picture& a, const Picture& b) {
    if (a.w != b.w || a.h != b.h) return 256;
    int largest = 0;
    for (size_t i = 0; i < a.pixels.size(); i++) {
        for (int shift = 0; shift < 32; shift += 8) {
            const int from = a.pixels[i] >> shift & 0xFF;
            const int to = b.pixels[i] >> shift & 0xFF;
            largest = std::max(largest, std::abs(from - to));
        }
    }
    return largest;
}

void keep_picture(const Picture& picture, const std::string& name) {
    const auto folder = env_text("TEST_PICTURES");
    if (!folder) return;
    std::vector<uint32_t> words = picture.pixels;  // the writer has blue in the lowest byte
    for (uint32_t& p : words) p = (p & 0xFF00FF00) | (p & 0xFF) << 16 | (p >> 16 & 0xFF);
    write_png(*folder + "/" + name + ".png", words.data(), picture.w, picture.h, false);
}
