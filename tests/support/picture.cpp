#include "support/picture.h"

#include <zlib.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "base/env.h"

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

static void append_number(std::string& out, uint32_t value) {
    for (int shift = 24; shift >= 0; shift -= 8) out += char(value >> shift);
}

static void append_chunk(std::string& png, const std::string& type_and_data) {
    append_number(png, uint32_t(type_and_data.size() - 4));
    png += type_and_data;
    append_number(png, crc32(0, reinterpret_cast<const Bytef*>(type_and_data.data()),
                             uInt(type_and_data.size())));
}

void keep_picture(const Picture& picture, const std::string& name) {
    const auto folder = env_text("TEST_PICTURES");
    if (!folder) return;

    std::string rows;
    for (int y = 0; y < picture.h; y++) {
        rows += '\0';  // this row's filter: none
        rows.append(reinterpret_cast<const char*>(&picture.pixels[size_t(y) * picture.w]),
                    size_t(picture.w) * 4);
    }
    uLongf size = compressBound(rows.size());
    std::string packed(size, '\0');
    compress(reinterpret_cast<Bytef*>(packed.data()), &size,
             reinterpret_cast<const Bytef*>(rows.data()), rows.size());
    packed.resize(size);

    std::string header = "IHDR";
    append_number(header, picture.w);
    append_number(header, picture.h);
    header += {8, 6, 0, 0, 0};  // 8 bits a channel, RGBA
    std::string png = "\x89PNG\r\n\x1A\n";
    append_chunk(png, header);
    append_chunk(png, "IDAT" + packed);
    append_chunk(png, "IEND");

    if (std::FILE* file = std::fopen((*folder + "/" + name + ".png").c_str(), "wb")) {
        std::fwrite(png.data(), 1, png.size(), file);
        std::fclose(file);
    }
}
