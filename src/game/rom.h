// rom.h: from the file that the player chose to the bytes of a ROM image.
//
// read_rom() takes a plain file or a zip, fit_rom() cuts a raw dump down to the plain image, and
// kRoms tells which images the program knows. Nothing here keeps state or logs: every refusal is a
// RomRead, and rom_read_message() words it for the player.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

namespace game {

inline constexpr size_t kRomImageSize = 131'072;            // every known image: 8 banks of 16 KB
inline constexpr size_t kLargestRomFile = 4 * 1024 * 1024;  // a plain file, or one entry of a zip
inline constexpr size_t kLargestZip = 64 * 1024 * 1024;

struct KnownRom {
    const char* sha1;  // 40 lower-case hexadecimal digits
    const char* name;
    uint32_t crc32;  // as a zip's directory gives it, so that the right entry is found unopened
};

// Row 0 is the other revision, recognised only to tell the player which one is needed; row 1 is the
// image that this build was translated from.
extern const std::array<KnownRom, 2> kRoms;

enum class RomRead : int {
    ok = 0,
    empty = 1,  // a folder, an empty file, or one that can't be read
    too_large = 2,
    zip_bad = 3,
    zip_none = 4,  // nothing in the zip looks like a ROM
};

// Reads a whole file of at most `max` bytes. `out` is empty after a failure, but untouched when the
// file can't even be opened.
bool read_file(const std::string& path, std::vector<uint8_t>& out, size_t max);

// Removes a copier's 512-byte header and the filling after the image, where that gives a known ROM.
std::vector<uint8_t> fit_rom(const std::vector<uint8_t>& rom);

bool is_known_rom(const std::string& sha1);

// `out` receives the image as stored, so fit_rom() is still to come. `entry` may be null; it
// receives the name of the zip's entry, or nothing for a plain file.
RomRead read_rom(const std::string& path, std::vector<uint8_t>& out, std::string* entry);

// What the player reads when read_rom() failed; empty for RomRead::ok.
std::string rom_read_message(RomRead result, const std::string& path);

}  // namespace game
