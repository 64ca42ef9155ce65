// translate: turns the Z80 code of a ROM image into C++.
//
//     translate IMAGE FOLDER [--other IMAGE] [--starts FILE] [--any-image]
//
// FOLDER receives tables.cpp, digests.cpp and, for every 0x800 bytes of code, blocks_XXXX.cpp and
// routines_XXXX.cpp; a file whose text stays the same isn't touched, so little is compiled again.
//   --other      the game's other revision, of which only the digests are kept
//   --starts     more places where code starts, as rt::dump_missed() writes them
//   --any-image  for tests: take an image that isn't the game's, and translate only its blocks
#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "base/crc32.h"
#include "base/sha1.h"
#include "game_code.h"
#include "game_facts.h"
#include "write_code.h"

namespace {

using Bytes = std::vector<uint8_t>;

constexpr size_t kImageSize = 131'072;
constexpr size_t kCopierHeader = 512;
constexpr uint32_t kAddressesPerFile = 0x800;

[[noreturn]] void fail(const std::string& message) {
    std::cerr << "translate: " << message << "\n";
    std::exit(1);
}

Bytes read_file(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    if (!file) fail("can't read " + path);
    return {std::istreambuf_iterator<char>(file), {}};
}

void write_if_changed(const std::filesystem::path& path, const std::string& text) {
    std::ifstream old(path, std::ios::binary);
    if (old && std::string(std::istreambuf_iterator<char>(old), {}) == text) return;
    std::ofstream file(path, std::ios::binary);
    file << text;
    file.close();
    if (!file) fail("can't write " + path.string());
}

// Takes off what dumping devices add: a header, and filling behind the image.
Bytes fitted(Bytes file) {
    if (file.size() % 0x4000 == kCopierHeader)
        file.erase(file.begin(), file.begin() + kCopierHeader);
    if (file.size() > kImageSize) {
        const uint8_t filling = file[kImageSize];
        const bool filled = (filling == 0x00 || filling == 0xFF) &&
                            std::all_of(file.begin() + kImageSize, file.end(),
                                        [&](uint8_t byte) { return byte == filling; });
        if (filled) file.resize(kImageSize);
    }
    return file;
}

bool has_bytes(const Bytes& image, size_t at, std::initializer_list<uint8_t> bytes) {
    return std::equal(bytes.begin(), bytes.end(), image.begin() + at);
}

// No more is checked than what every copy of the game is sure to have.
void check_game(const Bytes& image, const std::string& path) {
    const bool good = image.size() == kImageSize &&
                      has_bytes(image, 0x0000, {0xF3, 0xED, 0x56, 0x31, 0xF0, 0xDF, 0x18, 0x7D}) &&
                      has_bytes(image, 0x0038, {0xC3, 0xC0, 0x00});
    if (!good) fail(path + " isn't the game's ROM image");
}

RomDigests digests(const Bytes& image) {
    return {sha1_hex(image), crc32(image)};
}

// Only places where the bank lies in its own slot can be translated.
void read_starts(const std::string& path, std::set<uint16_t>& starts) {
    std::ifstream file(path);
    if (!file) fail("can't read " + path);
    for (std::string line; std::getline(file, line);) {
        unsigned linear, address;
        if (std::sscanf(line.c_str(), "%x %x", &linear, &address) == 2 && linear == address) {
            starts.insert(address);
        }
    }
}

}  // namespace

int main(int argc, char** argv) {
    std::vector<std::string> paths;
    std::set<uint16_t> starts;
    RomDigests other;
    bool any_image = false;
    for (int i = 1; i < argc; i++) {
        const std::string argument = argv[i];
        const auto value = [&] {
            if (i + 1 == argc) fail(argument + " needs a file");
            return std::string(argv[++i]);
        };
        if (argument == "--other")
            other = digests(fitted(read_file(value())));
        else if (argument == "--starts")
            read_starts(value(), starts);
        else if (argument == "--any-image")
            any_image = true;
        else
            paths.push_back(argument);
    }
    if (paths.size() != 2) fail("usage: translate IMAGE FOLDER [options]");

    const Bytes image = any_image ? read_file(paths[0]) : fitted(read_file(paths[0]));
    if (!any_image) {
        check_game(image, paths[0]);
        for (const KnownPlace& place : kKnownPlaces) starts.insert(place.address);
        for (const KnownSite& site : kSites) starts.insert(site.start);
    }
    GameCode code = find_code(image, starts);
    if (any_image) code.routines.clear();

    const std::filesystem::path folder = paths[1];
    std::filesystem::create_directories(folder);
    write_if_changed(folder / "tables.cpp", tables_text(code, image));
    write_if_changed(folder / "digests.cpp", digests_text(digests(image), other));
    for (uint32_t first = 0; first < 0xC000; first += kAddressesPerFile) {
        const uint16_t last = first + kAddressesPerFile - 1;
        const std::string suffix = "_" + hex(first, 4) + ".cpp";
        write_if_changed(folder / ("blocks" + suffix), blocks_text(code, first, last));
        write_if_changed(folder / ("routines" + suffix), routines_text(code, first, last));
    }
    std::printf("%zu blocks, %zu routines\n", code.blocks.size(), code.routines.size());
}
