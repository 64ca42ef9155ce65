#include "support/picture.h"

#include <zlib.h>

#include <algorithm>
#include <cstdlib>

#include "base/env.h"
#include "base/png.h"
#include "game/intake/rom_file.h"

int largest_difference(uint32_t a, uint32_t b) {
    int largest = 0;
    for (int shift = 0; shift < 32; shift += 8) {
        const int from = a >> shift & 0xFF;
        const int to = b >> shift & 0xFF;
        largest = std::max(largest, std::abs(from - to));
    }
    return largest;
}

int largest_difference(const Picture& a, const Picture& b) {
    if (a.w != b.w || a.h != b.h) return 256;
    int largest = 0;
    for (size_t i = 0; i < a.pixels.size(); i++)
        largest = std::max(largest, largest_difference(a.pixels[i], b.pixels[i]));
    return largest;
}

Picture read_png(const std::string& path) {
    constexpr size_t kWidthAt = 16, kHeightAt = 20, kDataAt = 41;  // the pixels are one chunk
    std::vector<uint8_t> file;
    if (!game::read_file(path, file, 64 << 20) || file.size() < kDataAt) return {};
    const auto number_at = [&](size_t at) { return file[at + 2] << 8 | file[at + 3]; };
    Picture picture{number_at(kWidthAt), number_at(kHeightAt), {}};
    const size_t row_size = 1 + 3 * size_t(picture.w);
    std::vector<uint8_t> rows(row_size * size_t(picture.h));
    uLongf size = rows.size();
    if (uncompress(rows.data(), &size, &file[kDataAt], file.size() - kDataAt) != Z_OK) return {};
    for (size_t row = 0; row < rows.size(); row += row_size) {
        for (size_t at = row + 1; at < row + row_size; at += 3)
            picture.pixels.push_back(rgba(rows[at], rows[at + 1], rows[at + 2]));
    }
    return picture;
}

void keep_picture(const Picture& picture, const std::string& name) {
    const auto folder = env_text("TEST_PICTURES");
    if (!folder) return;
    std::vector<uint32_t> words = picture.pixels;  // the writer wants blue in the lowest byte
    for (uint32_t& p : words) p = (p & 0xFF00FF00) | (p & 0xFF) << 16 | (p >> 16 & 0xFF);
    write_png(*folder + "/" + name + ".png", words.data(), picture.w, picture.h, false);
}
