// picture.h: pictures that tests read back, compare and keep to be looked at.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct Picture {
    int w = 0;
    int h = 0;
    std::vector<uint32_t> pixels;  // bytes R, G, B, A; rows from the top

    uint32_t at(int x, int y) const { return pixels[size_t(y) * w + x]; }
};

// The word of a pixel with these channels.
constexpr uint32_t rgba(int r, int g, int b, int a = 255) {
    return uint32_t(r) | uint32_t(g) << 8 | uint32_t(b) << 16 | uint32_t(a) << 24;
}

// Largest difference of any channel between two pixels, or two pictures: 256 if the sizes differ.
int largest_difference(uint32_t a, uint32_t b);
int largest_difference(const Picture& a, const Picture& b);

// Reads what base/png.h wrote without alpha; an empty picture when there is no such file.
Picture read_png(const std::string& path);

// Writes NAME.png into the folder that TEST_PICTURES names. Without it nothing happens: an ordinary
// test run leaves no files.
void keep_picture(const Picture& picture, const std::string& name);
